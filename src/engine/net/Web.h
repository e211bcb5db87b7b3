#pragma once
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/Global.h"

struct WebReply {
  // False without a connection, after a broken transfer and for every status from 400 on.
  bool ok = false;
  int status = 0;  // of HTTP; 0 when no answer came
  std::string error, bytes;

  const std::string& text() const { return bytes; }
};

// A transfer that is under way. Dropping it abandons the transfer, and its callback never comes.
class WebRequest {
 public:
  ~WebRequest();
  bool finished() const;
  float progress() const;  // 0 to 1

  struct Transfer;

 private:
  friend class Web;
  std::shared_ptr<Transfer> _transfer;
  std::function<void(const WebReply&)> _done;
};

// Requests over https, to this machine also over http, and for file://. Several run at once, on a
// thread of their own.
class Web {
 public:
  using Done = std::function<void(const WebReply&)>;
  using Request = std::shared_ptr<WebRequest>;
  // Name and value or bytes, in the order to send.
  using Fields = std::vector<std::pair<std::string, std::string>>;

  struct Limits {
    int connect = 10, silence = 60;  // seconds
    size_t bytes = 64 << 20;
  };
  static inline Global<Limits> Most;
  // When set, it answers every Get in the network's place.
  static inline Global<std::function<WebReply(const std::string& address)>> Source;

  [[nodiscard]] static Request Get(const std::string& address, Done done);
  // URL-encoded; multipart when there are files.
  [[nodiscard]] static Request Post(const std::string& address, const Fields& fields,
                                    const Fields& files, Done done, const Fields& headers = {});

  // As forms and the ends of addresses have them: "title=R%26B&points=31".
  static std::string Encoded(const Fields& fields);

  // Runs the callbacks of what has finished. The app calls it at the beginning of a frame.
  static void Deliver();

 private:
  static Request start(std::shared_ptr<WebRequest::Transfer> transfer, Done done);
};
