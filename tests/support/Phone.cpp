#include "support/Phone.h"

#include <curl/curl.h>
#include <unistd.h>

#include <thread>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Json.h"

using namespace std::chrono_literals;

// The WebDriver protocol: JSON over HTTP.
Phone::Phone(const Files::Path& profile) : _driver("/usr/bin/chromedriver", {"--port=0"}) {
  constexpr std::string_view before = "successfully on port ";
  while (_driver.runs() && _driver.ready.find(before) == std::string::npos) _driver.awaitReady();
  const size_t port = _driver.ready.find(before);
  if (port == std::string::npos) throw std::runtime_error("No chromedriver");
  _address = "http://127.0.0.1:" + std::to_string(std::atoi(&_driver.ready[port + before.size()]));

  List arguments{"--headless=new",          "--user-data-dir=" + profile.string(), "--use-gl=angle",
                 "--use-angle=swiftshader", "--enable-unsafe-swiftshader",         "--disable-dev-shm-usage",
                 "--ignore-gpu-blocklist"};
  if (!geteuid()) arguments.push_back("--no-sandbox");  // it refuses to start as root with one
  const Map metrics{{"width", 412}, {"height", 892}, {"pixelRatio", 1}, {"touch", true}, {"mobile", true}};
  const Map patience{{"script", 600000}};  // milliseconds
  const Map options{{"args", arguments}, {"mobileEmulation", Map{{"deviceMetrics", metrics}}}};
  const Value session =
      drive("POST", "/session",
            Map{{"capabilities", Map{{"alwaysMatch", Map{{"goog:chromeOptions", options}, {"timeouts", patience}}}}}});
  _address += "/session/" + std::string(session["sessionId"].text());
}

Phone::~Phone() {
  try {
    drive("DELETE", "");
  } catch (const std::exception&) {
    // It has gone already.
  }
}

static size_t receive(char* bytes, size_t, size_t count, void* to) {
  static_cast<std::string*>(to)->append(bytes, count);
  return count;
}

Value Phone::drive(const std::string& method, const std::string& path, const Value& body) {
  std::string reply;
  const std::string json = Json::Write(body);
  std::unique_ptr<CURL, void (*)(CURL*)> request(curl_easy_init(), curl_easy_cleanup);
  std::unique_ptr<curl_slist, void (*)(curl_slist*)> headers(
      curl_slist_append(nullptr, "Content-Type: application/json"), curl_slist_free_all);
  curl_easy_setopt(request.get(), CURLOPT_URL, (_address + path).c_str());
  curl_easy_setopt(request.get(), CURLOPT_CUSTOMREQUEST, method.c_str());
  curl_easy_setopt(request.get(), CURLOPT_HTTPHEADER, headers.get());
  if (method == "POST") curl_easy_setopt(request.get(), CURLOPT_POSTFIELDS, json.c_str());
  curl_easy_setopt(request.get(), CURLOPT_WRITEFUNCTION, receive);
  curl_easy_setopt(request.get(), CURLOPT_WRITEDATA, &reply);
  curl_easy_setopt(request.get(), CURLOPT_NOPROXY, "*");
  const CURLcode result = curl_easy_perform(request.get());
  const Value answer = Json::Read(reply).value_or(Value());
  if (result != CURLE_OK || answer["value"]["error"].isText())
    throw std::runtime_error("The browser refuses " + path + " " + json.substr(0, 200) + ": " + reply.substr(0, 500));
  return answer["value"];
}

void Phone::open(const std::string& address) { drive("POST", "/url", Map{{"url", address}}); }

Value Phone::run(const std::string& script) {
  return drive("POST", "/execute/sync", Map{{"script", script}, {"args", List()}});
}

void Phone::picture(const std::string& name) {
  const std::string png = Digest::FromBase64(drive("GET", "/screenshot").text()).value_or("");
  Files::Write(Files::App() / "build/pictures" / name, png);
}

Value Phone::ask(const std::string& question) {
  const std::string script = "if (!window.Module || !Module.runs) return null; const answer = " + question +
                             ", text = UTF8ToString(answer); _free(answer); return text;";
  return Json::Read(run(script).text()).value_or(Value());
}

std::optional<Vector> Phone::placeOf(const std::string& path) {
  const Value place = ask("_webPlaceOf(web.text('" + path + "'))");
  if (place.size() != 2) return {};
  return Vector{place.at(0).toFloat().value_or(0), place.at(1).toFloat().value_or(0)};
}

void Phone::drag(Vector from, Vector to) {
  auto move = [](Vector at, int milliseconds) {
    return Map{{"type", "pointerMove"}, {"duration", milliseconds}, {"x", int(at.x)}, {"y", int(at.y)}};
  };
  auto pause = [](int milliseconds) { return Map{{"type", "pause"}, {"duration", milliseconds}}; };
  const List steps{move(from, 0), Map{{"type", "pointerDown"}, {"button", 0}},
                   pause(60),     move(to, from == to ? 0 : 300),
                   pause(60),     Map{{"type", "pointerUp"}, {"button", 0}}};
  const Map finger{
      {"type", "pointer"}, {"id", "finger"}, {"parameters", Map{{"pointerType", "touch"}}}, {"actions", steps}};
  drive("POST", "/actions", Map{{"actions", List{finger}}});
}

void Phone::type(const std::string& text) {
  List steps;
  for (char letter : text)
    for (const char* kind : {"keyDown", "keyUp"})
      steps.push_back(Map{{"type", kind}, {"value", std::string(1, letter)}});
  drive("POST", "/actions", Map{{"actions", List{Map{{"type", "key"}, {"id", "keys"}, {"actions", steps}}}}});
}

void Phone::await(const std::string& what, const std::function<bool()>& done) {
  const auto hopeless = std::chrono::steady_clock::now() + 10min;
  while (!done()) {
    if (std::chrono::steady_clock::now() > hopeless) {
      picture("phone_gave_up.png");
      throw std::runtime_error("Waited in vain for " + what + "; see build/pictures/phone_gave_up.png");
    }
    std::this_thread::sleep_for(100ms);
  }
}

// On a busy machine much time may pass between two of them.
void Phone::passFrames() {
  const std::string script =
      "const done = arguments[0]; let count = 6; (function next() { count-- ? requestAnimationFrame(next) : done(); "
      "})()";
  drive("POST", "/execute/async", Map{{"script", script}, {"args", List()}});
}

void Phone::touch(const std::string& path) {
  std::optional<Vector> before, now;
  await(path, [&] {
    passFrames();
    before = std::exchange(now, placeOf(path));
    return now && before && distance(*now, *before) < 1;
  });
  tap(*now);
}

void Phone::lay(const Value& drags) {
  for (const Value& each : drags.list()) {
    auto number = [&](size_t i) { return each.at(i).toFloat().value_or(0); };
    drag({number(0), number(1)}, {number(2), number(3)});
    std::this_thread::sleep_for(300ms);
  }
}

void Phone::layBestWord() {
  Value before, drags;
  do {  // until all tiles have come to rest
    before = std::exchange(drags, {});
    run("_webSuggest()");
    await("a move", [&] { return (drags = ask("_webSuggested()")).isList(); });
    passFrames();
  } while (!(drags == before));
  lay(drags);
  passFrames();
  if (auto submit = placeOf("submitArea/submit")) tap(*submit);
}
