#pragma once
#include "server/transport/ServerRequest.h"

// Several requests that travel together. Each gets its own part of the reply; what changes rows and
// tables comes once for all of them. A repeated attempt sends the very same form.
class BatchServerRequest : public IServerRequest {
 public:
  void add(const Held<ServerRequest>& request);  // throws after the first run()
  void run() override;

 private:
  void done(const std::string& answer) override;

  std::vector<Held<ServerRequest>> _batch;
  Map _data;
};
