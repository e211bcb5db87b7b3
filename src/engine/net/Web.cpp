#include "engine/net/Web.h"

#include <curl/curl.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <thread>

#include "base/Event.h"
#include "base/Log.h"

struct WebRequest::Transfer {
  explicit Transfer(const std::string& address) : handle(curl_easy_init(), curl_easy_cleanup) {
    curl_easy_setopt(handle.get(), CURLOPT_URL, address.c_str());
  }

  std::unique_ptr<CURL, void (*)(CURL*)> handle;
  std::unique_ptr<curl_mime, void (*)(curl_mime*)> form{nullptr, curl_mime_free};
  std::unique_ptr<curl_slist, void (*)(curl_slist*)> headers{nullptr, curl_slist_free_all};
  size_t mostBytes = 0;
  char error[CURL_ERROR_SIZE] = "";
  std::string refusal;  // why we ended it ourselves
  WebReply reply;
  bool isAnswered = false;  // from the start, without the network

  std::atomic<float> progress = 0;
  std::atomic<bool> isAbandoned = false;
  WebRequest* request = nullptr;  // only the main thread may look at it
  bool isFinished = false;        // likewise
};

using Transfer = WebRequest::Transfer;
using Transfers = std::vector<std::shared_ptr<Transfer>>;

namespace {
// The thread on which everything is transferred. Others hand in and take out under the lock.
class Worker {
 public:
  static Worker& Instance() {
    if (!_instance) _instance = new Worker;
    return *_instance;
  }
  static bool Exists() { return _instance; }

  void add(std::shared_ptr<Transfer> transfer) {
    {
      std::lock_guard hold(_lock);
      _new.push_back(std::move(transfer));
    }
    wake();
  }

  void wake() { curl_multi_wakeup(_multi); }

  void addFinished(std::shared_ptr<Transfer> transfer) {
    std::lock_guard hold(_lock);
    _finished.push_back(std::move(transfer));
  }

  Transfers takeFinished() {
    std::lock_guard hold(_lock);
    return std::exchange(_finished, {});
  }

 private:
  Worker() {
    curl_global_init(CURL_GLOBAL_DEFAULT);
    _multi = curl_multi_init();
    curl_multi_setopt(_multi, CURLMOPT_MAX_HOST_CONNECTIONS, 8L);
    std::thread([this] {
      while (true) step();
    }).detach();
  }

  void step() {
    {
      std::lock_guard hold(_lock);
      for (auto& transfer : _new) {
        curl_multi_add_handle(_multi, transfer->handle.get());
        _running.push_back(std::move(transfer));
      }
      _new.clear();
    }
    int count = 0;
    curl_multi_perform(_multi, &count);
    while (CURLMsg* message = curl_multi_info_read(_multi, &count)) {
      if (message->msg == CURLMSG_DONE) finish(message->easy_handle, message->data.result);
    }
    curl_multi_poll(_multi, nullptr, 0, 1000, nullptr);
  }

  void finish(CURL* handle, CURLcode result) {
    curl_multi_remove_handle(_multi, handle);
    auto isThis = [&](const auto& transfer) { return transfer->handle.get() == handle; };
    auto place = std::ranges::find_if(_running, isThis);
    std::shared_ptr<Transfer> transfer = std::move(*place);
    _running.erase(place);

    WebReply& reply = transfer->reply;
    long status = 0;
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
    reply.status = int(status);
    if (!transfer->refusal.empty()) {
      reply.error = transfer->refusal;
      const char* address = "";
      curl_easy_getinfo(handle, CURLINFO_EFFECTIVE_URL, &address);
      std::string_view place = address;  // what is asked there may be secret
      Log::Warning(reply.error + ": " + std::string(place.substr(0, place.find('?'))));
    } else if (result != CURLE_OK) {
      reply.error = *transfer->error ? transfer->error : curl_easy_strerror(result);
    } else if (status >= 400) {
      reply.error = "HTTP status " + std::to_string(status);
    }
    reply.ok = reply.error.empty();
    addFinished(std::move(transfer));
  }

  static inline Worker* _instance = nullptr;  // never destroyed, since the thread never ends
  CURLM* _multi;
  std::mutex _lock;
  Transfers _new, _finished;
  Transfers _running;  // only the thread may look at it
};
}  // namespace

static size_t receive(char* bytes, size_t, size_t count, void* to) {
  auto& transfer = *static_cast<Transfer*>(to);
  if (transfer.reply.bytes.size() + count > transfer.mostBytes) {
    transfer.refusal = "The answer is larger than " + std::to_string(transfer.mostBytes) + " bytes";
    return 0;
  }
  transfer.reply.bytes.append(bytes, count);
  return count;
}

// The library calls it again and again; anything but 0 ends the transfer.
static int follow(void* of, curl_off_t total, curl_off_t now, curl_off_t, curl_off_t) {
  auto& transfer = *static_cast<Transfer*>(of);
  if (total > 0) transfer.progress = float(now) / float(total);
  return transfer.isAbandoned;
}

// What is not encrypted stays on this machine, also after redirects.
static int mayAsk(void* of, char* remoteIp, char*, int, int) {
  auto& transfer = *static_cast<Transfer*>(of);
  char* scheme = nullptr;
  curl_easy_getinfo(transfer.handle.get(), CURLINFO_SCHEME, &scheme);
  std::string_view ip = remoteIp;
  bool isHere = ip.starts_with("127.") || ip == "::1" || ip.starts_with("::ffff:127.");
  if (isHere || !scheme || !curl_strequal(scheme, "http")) return CURL_PREREQFUNC_OK;
  transfer.refusal = "Only https may leave this machine";
  return CURL_PREREQFUNC_ABORT;
}

Web::Request Web::start(std::shared_ptr<Transfer> transfer, Done done) {
  CURL* handle = transfer->handle.get();
  Limits limits = Most;
  transfer->mostBytes = limits.bytes;
  curl_easy_setopt(handle, CURLOPT_ERRORBUFFER, transfer->error);
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, receive);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, transfer.get());
  curl_easy_setopt(handle, CURLOPT_NOPROGRESS, 0L);
  curl_easy_setopt(handle, CURLOPT_XFERINFOFUNCTION, follow);
  curl_easy_setopt(handle, CURLOPT_XFERINFODATA, transfer.get());
  curl_easy_setopt(handle, CURLOPT_PREREQFUNCTION, mayAsk);
  curl_easy_setopt(handle, CURLOPT_PREREQDATA, transfer.get());
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "https,http,file");
  curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, "https,http");
  curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
  curl_easy_setopt(handle, CURLOPT_MAXREDIRS, 5L);
  curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT, long(limits.connect));
  curl_easy_setopt(handle, CURLOPT_LOW_SPEED_LIMIT, 1L);
  curl_easy_setopt(handle, CURLOPT_LOW_SPEED_TIME, long(limits.silence));
  curl_easy_setopt(handle, CURLOPT_ACCEPT_ENCODING, "");
  curl_easy_setopt(handle, CURLOPT_NOPROXY, "localhost,127.0.0.1,::1");
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);

  auto request = std::make_shared<WebRequest>();
  transfer->request = request.get();
  request->_transfer = transfer;
  request->_done = std::move(done);
  if (transfer->isAnswered)
    Worker::Instance().addFinished(std::move(transfer));
  else
    Worker::Instance().add(std::move(transfer));
  return request;
}

Web::Request Web::Get(const std::string& address, Done done) {
  auto transfer = std::make_shared<Transfer>(address);
  if (*Source && !address.starts_with("file:")) {
    transfer->reply = Source(address);
    transfer->isAnswered = true;
  }
  return start(std::move(transfer), std::move(done));
}

Web::Request Web::Post(const std::string& address, const Fields& fields, const Fields& files,
                       Done done, const Fields& headers) {
  auto transfer = std::make_shared<Transfer>(address);
  CURL* handle = transfer->handle.get();
  for (auto& [name, value] : headers)
    transfer->headers.reset(
        curl_slist_append(transfer->headers.release(), (name + ": " + value).c_str()));
  curl_easy_setopt(handle, CURLOPT_HTTPHEADER, transfer->headers.get());
  // When a connection that was used before breaks, the library sends the form again without asking.
  curl_easy_setopt(handle, CURLOPT_FRESH_CONNECT, 1L);
  if (files.empty()) {
    const std::string body = Encoded(fields);
    curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body.size()));
    curl_easy_setopt(handle, CURLOPT_COPYPOSTFIELDS, body.c_str());
    return start(std::move(transfer), std::move(done));
  }
  transfer->form.reset(curl_mime_init(handle));
  auto add = [&](const Fields& parts, bool areFiles) {
    for (auto& [name, bytes] : parts) {
      curl_mimepart* part = curl_mime_addpart(transfer->form.get());
      curl_mime_name(part, name.c_str());
      curl_mime_data(part, bytes.data(), bytes.size());
      if (areFiles) curl_mime_filename(part, name.c_str());
    }
  };
  add(fields, false);
  add(files, true);
  curl_easy_setopt(handle, CURLOPT_MIMEPOST, transfer->form.get());
  return start(std::move(transfer), std::move(done));
}

void Web::Deliver() {
  if (!Worker::Exists()) return;
  for (auto& transfer : Worker::Instance().takeFinished()) {
    if (!transfer->request) continue;
    transfer->isFinished = true;
    auto done = std::move(transfer->request->_done);  // it may drop the request
    try {
      if (done) done(transfer->reply);
    } catch (...) {
      logCaught();
    }
  }
}

WebRequest::~WebRequest() {
  _transfer->request = nullptr;
  if (_transfer->isFinished) return;
  _transfer->isAbandoned = true;
  Worker::Instance().wake();
}

bool WebRequest::finished() const { return _transfer->isFinished; }
float WebRequest::progress() const {
  return _transfer->isFinished ? 1 : _transfer->progress.load();
}
