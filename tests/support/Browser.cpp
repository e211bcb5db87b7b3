/*
 * Opens a browser and steers it through one call, tell, whichever of two protocols lies behind it.
 * Chromium and WebKit are reached through a driver program over HTTP, Firefox over a socket of its
 * own. Their constructors start the programs, wait until they answer and open a session, so a
 * browser that Open returns takes commands at once. Errors from both protocols end in checked,
 * which throws.
 */
#include "support/Browser.h"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <glob.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <optional>
#include <stdexcept>
#include <thread>

#include "base/Json.h"
#include "support/Program.h"

using namespace std::chrono_literals;

static const Map phoneSize{
    {"width", 412}, {"height", 892}};  // points; other windows than Chromium's may stay wider

static std::string wanted() {
  const char* name = std::getenv("PHONE");
  return name ? name : "chromium";
}

static Value checked(const Browser::Command& command, const Value& error, const Value& result) {
  if (error.isNone()) return result;
  throw std::runtime_error("The browser refuses " + std::string(command.name) + ": " +
                           Json::Write(error).substr(0, 500));
}

// Until it answers; a busy machine takes its time.
template <class Try>
static auto insist(const std::string& what, Try attempt) {
  // The limit is looked at only after a failed attempt, so there is at least one try and none is
  // cut short.
  for (const auto hopeless = std::chrono::steady_clock::now() + 3min;;
       std::this_thread::sleep_for(100ms)) {
    if (auto result = attempt()) return *result;
    if (std::chrono::steady_clock::now() > hopeless)
      throw std::runtime_error(what + " does not start");
  }
}

namespace {
// A screen in memory, which programs started from now on draw on.
class Display {
 public:
  // Xvfb picks a free display number itself and writes it to descriptor 1, its standard output; 99
  // would become :99.
  Display() : _server("/usr/bin/Xvfb", {"-displayfd", "1", "-screen", "0", "1000x1100x24"}) {
    _server.awaitReady();
    // Overwrites a DISPLAY that is already set, so the browser started next does not open on the
    // desktop of whoever runs the tests.
    setenv("DISPLAY", (":" + _server.ready).c_str(), 1);
    setenv("LIBGL_ALWAYS_SOFTWARE", "1", 1);
    setenv("WEBKIT_DISABLE_DMABUF_RENDERER", "1", 1);
  }

 private:
  Program _server;
};

// Free, and given to nobody else as long as this lives. Who is told of it can listen there.
class Port {
 public:
  Port() {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    const int shared = 1;
    // Linux lets two sockets share a port when both set this option and neither listens yet, so
    // the driver can still bind it while this one merely holds it.
    setsockopt(_holder, SOL_SOCKET, SO_REUSEADDR, &shared, sizeof shared);
    bind(_holder, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(_holder, reinterpret_cast<sockaddr*>(&address), &size);
    number = ntohs(address.sin_port);
  }
  Port(const Port&) = delete;
  ~Port() { close(_holder); }

  int number;

 private:
  const int _holder = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

// The WebDriver protocol: JSON over HTTP, spoken by a program that comes with the browser.
class Driven : public Browser {
 public:
  Driven(const std::string& driver, const Map& wishes)
      : _driver(driver, {"--port=" + std::to_string(_port.number)}) {
    _address = "http://127.0.0.1:" + std::to_string(_port.number);
    const Map body{{"capabilities", Map{{"alwaysMatch", wishes}}}};
    // Only silence is retried. A reply with an error ends the wait, and the check below throws it.
    const Value session = insist(driver, [&] {
      const Value answer = ask("POST", "/session", body);
      return answer.isNone() ? std::nullopt : std::optional(answer);
    });
    checked({"", "", "the session"}, session["value"]["error"], {});
    // From here on paths are relative to the session. The empty path in the destructor therefore
    // means the session itself, which is deleted while the driver still runs.
    _address += "/session/" + std::string(session["value"]["sessionId"].text());
  }
  ~Driven() override { ask("DELETE", "", {}); }

  Value tell(const Command& command, const Map& parameters) override {
    const Value answer = ask(command.method, command.path, parameters);
    return checked(command, answer.isNone() ? Value("no answer") : answer["value"]["error"],
                   answer["value"]);
  }

 private:
  // libcurl may call this several times for one reply, so the bytes are appended. Returning
  // anything but count would abort the transfer.
  static size_t receive(char* bytes, size_t, size_t count, void* to) {
    static_cast<std::string*>(to)->append(bytes, count);
    return count;
  }

  // None when nobody answers.
  Value ask(const std::string& method, const std::string& path, const Value& body) {
    std::string reply;
    const std::string json = Json::Write(body);
    std::unique_ptr<CURL, void (*)(CURL*)> request(curl_easy_init(), curl_easy_cleanup);
    std::unique_ptr<curl_slist, void (*)(curl_slist*)> headers(
        curl_slist_append(nullptr, "Content-Type: application/json"), curl_slist_free_all);
    curl_easy_setopt(request.get(), CURLOPT_URL, (_address + path).c_str());
    curl_easy_setopt(request.get(), CURLOPT_CUSTOMREQUEST, method.c_str());
    curl_easy_setopt(request.get(), CURLOPT_HTTPHEADER, headers.get());
    // libcurl does not copy this text, so json has to live until the request is done.
    if (method == "POST") curl_easy_setopt(request.get(), CURLOPT_POSTFIELDS, json.c_str());
    curl_easy_setopt(request.get(), CURLOPT_WRITEFUNCTION, receive);
    curl_easy_setopt(request.get(), CURLOPT_WRITEDATA, &reply);
    curl_easy_setopt(request.get(), CURLOPT_NOPROXY, "*");
    // A status such as 404 is still CURLE_OK here, so the error in its body reaches checked.
    return curl_easy_perform(request.get()) == CURLE_OK ? Json::ReadOrNone(reply) : Value();
  }

  // The order matters: the driver's arguments need the port's number, so _port is built first.
  // Destruction runs in reverse, so the port stays held longer than _driver lives.
  const Port _port;
  Program _driver;
  std::string _address;
};

class Chromium : public Driven {
 public:
  explicit Chromium(const Files::Path& profile)
      : Driven("/usr/bin/chromedriver", wishes(profile)) {}

 private:
  static Map wishes(const Files::Path& profile) {
    // WebGL is drawn in software by SwiftShader, so no graphics card is needed.
    List arguments{
        "--headless=new",          "--user-data-dir=" + profile.string(), "--use-gl=angle",
        "--use-angle=swiftshader", "--enable-unsafe-swiftshader",         "--disable-dev-shm-usage",
        "--ignore-gpu-blocklist"};
    if (!geteuid()) arguments.push_back("--no-sandbox");  // it refuses to start as root with one
    Map metrics = phoneSize;
    metrics.set("pixelRatio", 1);
    metrics.set("touch", true);
    metrics.set("mobile", true);
    return {{"goog:chromeOptions",
             Map{{"args", arguments}, {"mobileEmulation", Map{{"deviceMetrics", metrics}}}}}};
  }
};

// Display comes first among the bases, so DISPLAY is set before the driver starts, and the screen
// goes away after it.
class WebKit : Display, public Driven {
 public:
  WebKit() : Driven("/usr/bin/WebKitWebDriver", wishes()) { tell(SetWindow, phoneSize); }

 private:
  static Map wishes() {
    glob_t found{};
    if (glob("/usr/lib/*/webkit2gtk-*/MiniBrowser", 0, nullptr, &found))
      throw std::runtime_error("No MiniBrowser");
    // Copied before globfree releases the path.
    const std::string program = found.gl_pathv[0];
    globfree(&found);
    return {{"webkitgtk:browserOptions", Map{{"binary", program}, {"args", List{"--automation"}}}}};
  }
};

// Speaks its own protocol: each message is its length, a colon and a JSON list.
class Firefox : Display, public Browser {
 public:
  explicit Firefox(const Files::Path& profile)
      : _program("/usr/bin/firefox-esr",
                 {"--marionette", "--no-remote", "--profile", prepared(profile)}) {
    // Firefox writes this file once it listens. While there is none the text is empty and gives no
    // number, so insist tries again.
    const int port = insist("Firefox", [&] {
      return Value(Files::Read(profile / "MarionetteActivePort").value_or("")).toInt();
    });
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(uint16_t(port));
    _line = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (connect(_line, reinterpret_cast<sockaddr*>(&address), sizeof address))
      throw std::runtime_error("No Firefox");
    // Left unread, it would be taken for the answer to the first command, and later answers would
    // be off by one.
    hear();  // its greeting
    tell({"", "", "WebDriver:NewSession"}, {});
    tell(SetWindow, phoneSize);
  }
  ~Firefox() override { close(_line); }

  Value tell(const Command& command, const Map& parameters) override {
    // A command is 0, a running number, a name and parameters; the answer has its error at index 2
    // and its result at 3. The numbers are not compared, as each answer is read before the next
    // command is sent.
    const std::string message = Json::Write(List{0, ++_count, command.name, parameters});
    const std::string framed = std::to_string(message.size()) + ":" + message;
    // MSG_NOSIGNAL keeps a Firefox that is gone from killing the tests with SIGPIPE; hear then
    // finds nothing to read, which becomes "no answer".
    send(_line, framed.data(), framed.size(), MSG_NOSIGNAL);
    const Value answer = hear();
    const Value result =
        checked(command, answer.isNone() ? Value("no answer") : answer.at(2), answer.at(3));
    return result["value"].isNone() ? result : result["value"];
  }

 private:
  static std::string prepared(const Files::Path& profile) {
    Files::MakeFolder(profile);
    Files::Write(
        profile / "user.js",
        "user_pref('marionette.port', 0);\n"  // any free one, which it writes into its profile
        "user_pref('webgl.force-enabled', true);\n"
        "user_pref('dom.w3c_touch_events.enabled', 1);\n"
        "user_pref('app.normandy.enabled', false);\n"
        "user_pref('network.captive-portal-service.enabled', false);\n"
        "user_pref('network.connectivity-service.enabled', false);\n"
        "user_pref('browser.safebrowsing.update.enabled', false);\n"
        "user_pref('services.settings.server', 'http://127.0.0.1:9');\n"
        "user_pref('datareporting.policy.dataSubmissionEnabled', false);\n");
    return profile;
  }

  Value hear() {
    std::string size;
    // Goes byte by byte up to the colon, so nothing of the JSON is swallowed. After 12: exactly 12
    // bytes are read, however many pieces they arrive in; an unreadable size counts as 0.
    for (char c; recv(_line, &c, 1, 0) == 1 && c != ':';) size += c;
    std::string text(size_t(Value(size).toInt().value_or(0)), '\0');
    recv(_line, text.data(), text.size(), MSG_WAITALL);
    return Json::ReadOrNone(text);
  }

  Program _program;
  int _line = -1, _count = 0;
};
}  // namespace

std::unique_ptr<Browser> Browser::Open(const Files::Path& profile) {
  std::unique_ptr<Browser> browser;
  if (wanted() == "firefox") browser = std::make_unique<Firefox>(profile);
  // The profile is not handed on, so WebKit keeps nothing in it.
  if (wanted() == "webkit") browser = std::make_unique<WebKit>();
  // An unknown name in PHONE ends here too.
  if (!browser) browser = std::make_unique<Chromium>(profile);
  browser->tell(SetPatience, {{"script", 600000}});  // milliseconds
  return browser;
}

std::string Browser::Packages() {
  if (wanted() == "firefox") return "firefox-esr xvfb";
  if (wanted() == "webkit") return "webkit2gtk-driver xvfb";
  return "chromium chromium-driver chromium-sandbox";  // in a container it can't make one itself
}
