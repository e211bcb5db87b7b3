#pragma once
#include <deque>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "data/Held.h"
#include "engine/scene/Event.h"
#include "engine/values/Global.h"

// One command on its way to the game server, and then its reply. Nobody makes one directly: see ServerBase and Server.
// One queued request is under way at a time; those that wait meanwhile travel together.
class ServerRequest : public Object, public std::enable_shared_from_this<ServerRequest> {
 public:
  using Callback = std::function<void(const Held<ServerRequest>& request)>;
  using Files = std::vector<std::pair<std::string, std::string>>;  // name and bytes

  enum class SendBehaviour { InQueue, Immediate };
  enum class Batchability { AutoDetect, DoNotBatch, Batchable };

  struct Options {
    std::string endpoint;  // "": that of the commands
    bool process = true;   // whether the reply may change rows and tables
    bool sendOstrandEvents = true;
    SendBehaviour sendBehaviour = SendBehaviour::InQueue;
    Batchability batchability = Batchability::AutoDetect;
    Files files;
  };

  // Sends it. By the time of the callback the reply's rows are in place, unless they are held (ProcessResponsesPause).
  // Failures are retried, at last by the player; only a reply that stops the game runs no callback.
  static Held<ServerRequest> Send(std::string method, Callback callback, Map fields, Options options);

  // 1: success; negative: a refusal with a meaning of that command; 0: no readable reply.
  int code() const;
  const Map& parsed() const { return _parsed; }
  void setParsed(Map reply) { _parsed = std::move(reply); }
  const std::string& raw() const { return _raw; }
  const std::string& rawUrl() const { return _rawUrl; }
  const std::string& method() const { return _method; }
  const Map& data() const { return _data; }
  int runCount() const { return _runCount; }  // attempts so far

  // Holds back what replies do to rows and tables, to show a result before the data changes. Ends with the first call
  // of what it gives back, or by itself after so many seconds (0: never). Callbacks run all the same.
  static std::function<void()> ProcessResponsesPause(float autoRelease);
  static bool ProcessResponsesPaused() { return _ProcessResponsesPause > 0; }

  static bool QueueIsEmpty() { return Queue->empty(); }  // a request under way does not count

  static inline Global<Event<>> OnOldVersion;
  static inline Global<Event<const std::string& /*reason*/, int64_t /*banTime*/>> OnUserBanned;  // -1: for ever
  static inline Global<Event<std::function<void()> /*retry*/>> OnSocketError;
  static inline Global<Event<int>> OnActiveRequestCountChanged;

  // Eight digits over all fields but "sig".
  static std::string MakeSig(const Map& fields);

 private:
  friend class BatchServerRequest;

  static void RunNext();
  static void EndBatchRequest();
  static void ActiveRequestsIncrement();
  static void ActiveRequestsDescrement();
  static void DispatchSocketError(std::function<void()> retry, int runCount);
  static bool Stops(const Map& reply);  // raises OnOldVersion or OnUserBanned
  static void ProcessResponse(const Map& reply);
  static void ProcessResponsesResume();
  static void writeEnvelope(Map& fields, const std::string& method);

  void run();
  void done(const std::string& answer);
  void read(const std::string& answer);
  void finish();
  void addRecords();

  static inline Global<std::deque<Held<ServerRequest>>> Queue;
  static inline Global<bool> Busy{false};
  static inline Global<int> _ActiveRequests{0};
  static inline Global<int> _ProcessResponsesPause{0};
  static inline Global<std::deque<Map>> _ProcessReponsesQueue;

  std::string _method, _raw, _rawUrl;
  Callback _callback;
  Map _data, _parsed;
  Options _options;
  List _records, _stats;  // of the client's event log, until they have arrived
  int _runCount = 0;
};
