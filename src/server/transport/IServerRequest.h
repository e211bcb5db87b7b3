#pragma once
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/Ref.h"
#include "base/Value.h"

// What goes to the game server as one form: a single request or several together. An attempt that
// fails is repeated in the next frame, then after 1 and 4 seconds; from then on the player decides
// (ServerRequest::OnSocketError).
class IServerRequest : public Object, public std::enable_shared_from_this<IServerRequest> {
 public:
  using Files = std::vector<std::pair<std::string, std::string>>;  // name and bytes

  int runCount() const { return _runCount; }  // attempts so far
  virtual void run() = 0;                     // makes another one
  void startOver() { _runCount = 0; }         // as if it had never been sent
  double took() const;                        // seconds since the attempt that has been answered

 protected:
  void post(const std::string& url, const Map& form, const Files& files = {});
  virtual void done(const std::string& answer) = 0;

  int _runCount = 0;

 private:
  void socketError();

  double _postedAt = 0;  // Clock::real
  std::string _id;       // by which the server tells another attempt from another request
};
