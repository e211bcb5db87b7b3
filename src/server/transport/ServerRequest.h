#pragma once
#include <deque>
#include <functional>
#include <string>

#include "base/Event.h"
#include "base/Global.h"
#include "data/rows/Held.h"
#include "server/transport/IServerRequest.h"

// One command on its way to the game server, and then its reply. The classes in ServerBase and
// Server make them. One queued request is under way at a time; those that wait meanwhile travel
// together.
class ServerRequest : public IServerRequest {
 public:
  using Callback = std::function<void(const Held<ServerRequest>& request)>;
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

  // Sends it; the fields are texts. The callback runs once, when the reply has changed the rows,
  // unless that is held back (ProcessResponsesPause). It never runs when the reply stops the game
  // for an old version, and after a ban only when that is over.
  static Held<ServerRequest> Send(std::string method, Callback callback, Map fields,
                                  Options options);

  // 1: success; negative: a refusal with a meaning of that command; 0: no readable reply.
  int code() const { return parsed()["code"].toInt().value_or(0); }
  // Not without a readable reply, nor when the server could not look at it, for want of a session.
  bool judged() const { return code() != 0 && code() > -100; }
  const Map& parsed() const { return _parsed; }
  // What the command puts into every reply when it succeeds: the log tells one without it.
  const Value& field(std::string_view name) const;
  void setParsed(Map reply) { _parsed = std::move(reply); }
  const std::string& raw() const { return _raw; }
  const std::string& rawUrl() const { return _rawUrl; }
  const std::string& method() const { return _method; }
  const Map& data() const { return _data; }
  // What comes of any other command never covers a match.
  bool givenInMatch() const { return _givenInMatch; }

  // Holds back what replies do to rows and tables, to show a result before the data changes. Ends
  // with the first call of what it gives back, or by itself after so many seconds (0: never).
  // Callbacks run all the same.
  static std::function<void()> ProcessResponsesPause(float autoRelease);
  static bool ProcessResponsesPaused() { return _ProcessResponsesPause > 0; }
  // Runs the action once all replies so far have changed the rows: at once, unless they are held
  // back.
  static void AfterProcessing(std::function<void()> action);

  static bool QueueIsEmpty() { return Queue->empty(); }  // a request under way does not count

  static inline Global<Event<>> OnOldVersion;
  // What the server refuses to a banned player waits. -1: for ever.
  static inline Global<Event<const std::string& /*reason*/, int64_t /*until*/>> OnUserBanned;
  // Sends the first of it again: either the player is still banned, or all goes on.
  static void AskWhetherStillBanned();
  static inline Global<Event<>> OnBanEnded;
  static inline Global<Event<std::function<void()> /*retry*/>> OnSocketError;
  static inline Global<Event<int>> OnActiveRequestCountChanged;

  static std::string MakeSig(const Map& fields);  // eight digits over all fields but "sig"

  void run() override;

 private:
  friend class BatchServerRequest;

  bool isQueued() const { return _options.sendBehaviour == SendBehaviour::InQueue; }
  bool isBatchable() const { return _options.batchability == Batchability::Batchable; }
  bool mayTravelWithOthers() const;
  bool mayJoin(const ServerRequest& earlier) const;
  void addRecords();
  void done(const std::string& answer) override;
  void reportUnreadable() const;
  void callBack();
  // When the session has run out on the server, the player signs in again, unseen, and the command
  // is repeated. False: it is something else, or that did not help.
  bool signInAgain(int code, std::function<void()> repeat);

  static void RunNext();
  static void EndQueued();
  static void SetActiveRequests(int count);
  void writeEnvelope(Map& fields, const std::string& method) const;
  static Value Read(const std::string& answer);  // a map, or none with a log line
  // False when the reply stops the game.
  static bool TakeEffect(IServerRequest& request, const Map& reply, bool mayProcess);
  static void EndBan();
  static void ProcessResponsesResume();

  static inline Global<std::deque<Held<ServerRequest>>> Queue;
  static inline Global<bool> Busy{false};  // stays set after a reply that stops the game
  static inline Global<int> _ActiveRequests{0}, _ProcessResponsesPause{0};
  static inline Global<bool> _Banned{false};
  static inline Global<std::deque<Held<IServerRequest>>> _RefusedByBan;
  // What is held back.
  static inline Global<std::deque<std::function<void()>>> _ProcessReponsesQueue;

  std::string _method, _raw, _rawUrl;
  // Of the player who gave the command: another may have signed in when its turn comes.
  std::string _session;
  std::string _player;  // his id
  bool _signedInAgain = false, _givenInMatch = false;
  Callback _callback;
  Map _data, _parsed;
  Options _options;
  List _records, _stats;  // of the client's event log
};
