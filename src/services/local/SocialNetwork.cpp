/*
 * Plays a social network with sample people from a JSON file and keeps the player's part in
 * LocalStore: granted permissions, a random token and the ids of answered requests. signIn asks
 * and stores through grant(), and token() puts the session together from the store at each call,
 * so the object itself holds no state. request() goes through reply(), which tells the paths apart
 * and hands lists to page().
 */
#include "services/SocialNetwork.h"

#include <algorithm>
#include <charconv>

#include "base/Digest.h"
#include "base/Json.h"
#include "base/Log.h"
#include "base/Random.h"
#include "data/texts/Localization.h"
#include "engine/scene/App.h"
#include "engine/scene/Resources.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "server/start/Config.h"
#include "server/start/RunParameters.h"
#include "services/local/Question.h"
#include "services/local/Receipt.h"

namespace {

// A small network of sample people, from resources/services/network.json. The player is one and the
// same there at every sign-in, with one and the same token.
class LocalNetwork : public SocialNetwork {
 public:
  void start(std::function<void()> done) override { nextFrame(std::move(done)); }

  std::optional<Token> token() override {
    Value scopes = Json::ReadOrNone(LocalStore::Text(permissions));
    // Signed in means that both a list of permissions and a token are stored. An empty list is
    // enough, as after a sign-in without scopes.
    if (!scopes.isList() || LocalStore::Secret(secret).empty()) return {};
    Token token{LocalStore::Secret(secret), userId(), {}};
    for (const Value& scope : scopes.list()) token.permissions.emplace_back(scope.text());
    return token;
  }

  void signIn(const Texts& scopes, std::function<void()> answer) override {
    std::string wants;
    for (const std::string& scope : scopes) wants += (wants.empty() ? "" : ", ") + scope;
    auto allow = [this, scopes, answer] {
      // Stored before the answer, because the caller learns the outcome from token().
      grant(scopes);
      answer();
    };
    // "Not now" runs the bare answer and changes nothing, so permissions granted earlier stay.
    Question::Ask(localized("Pellorin wants to know from your social network: {0}", {wants}),
                  {{"Allow", allow}, {"Not now", answer}});
  }
  // The token itself stays in the store, which is why the next sign-in has the same one.
  void signOut() override { LocalStore::Remove(permissions); }

  // As a phone hands a web address to the app: "...?ref=7" becomes "pellorin://ref/7".
  void appLink(Address answer) override {
    std::string pairs;
    const Map query = RunParameters::ReadQuery(OpenedBy.get());
    // Each pair adds "key/value/", so ref=7 gives "ref/7/" with a slash at the end. Without pairs
    // the answer is "", for no link.
    for (auto [key, value] : query)
      pairs += std::string(key) + "/" + std::string(value.text()) + "/";
    nextFrame([answer, link = pairs.empty() ? "" : "pellorin://" + pairs] { answer(link); });
  }
  void deferredAppLink(Address answer) override {
    nextFrame([answer] { answer(""); });
  }

  void request(const std::string& path, const std::string& method,
               std::function<void(const Value&)> answer) override {
    // The reply is worked out now, with what a DELETE stores, and only handed over in the next
    // frame. Without a sign-in it is an empty value, as after a failure.
    nextFrame([answer, result = signedIn() ? reply(path, method) : Value()] { answer(result); });
  }

  void askFriends(const std::string& message, const Texts& ids, const std::string&,
                  const std::string& title, std::function<void(bool)> answer) override {
    std::string to;
    for (const std::string& id : ids) to += (to.empty() ? "" : ", ") + nameOf(id);
    // The answer tells whether it was cancelled, hence false for "Send".
    Question::Ask(localized("{0}\n{1}\nTo: {2}", {title, message, to}),
                  {{"Send", [answer] { answer(false); }}, {"Cancel", [answer] { answer(true); }}});
  }
  void share(const std::string&, const std::string& link, const std::string& name) override {
    Question::Ask(localized("Share with your friends?\n{0}\n{1}", {name, link}),
                  {{"Share"}, {"Cancel"}});
  }
  void event(const std::string& name, double, const Map&) override {
    Log::Debug("Social network: event " + name);
  }
  void pay(const std::string&, std::function<void(const Map&)> answer) override {
    // Makes the callback of a choice from the result it should report.
    auto with = [answer](Map result) { return [=] { answer(result); }; };
    // Made anew for each call, since a receipt's transaction id is good for one purchase.
    Map paid = localReceipt();
    paid.set("status", "completed");
    Question::Ask(
        localized("Pay through the social network?\nIt only pretends: no real money moves."),
        {{"Pay", with(paid)}, {"Cancel", with({{"error_code", 1}})}});
  }
  void purchase(double, const std::string& currency, const Map&) override {
    Log::Debug("Social network: purchase in " + currency);
  }
  // Looks only among the sample friends; any other id gets the fox.
  std::string picture(const std::string& id) override {
    for (const Value& person : sample()["friends"].list())
      if (person["id"] == id)
        return Config::Address("avatars/" + std::string(person["avatar"].text()) + ".png");
    return Config::Address("avatars/fox.png");
  }

 private:
  static constexpr const char *permissions = "network.permissions", *secret = "network.token",
                              *answered = "network.answered";

  // The first 12 hexadecimal digits are 48 bits, at most 281474976710655, so they fit into the 64
  // bits of stoull and give an id of decimal digits only.
  static std::string userId() {
    return std::to_string(
        std::stoull(Digest::Md5("network" + Device::Id()).substr(0, 12), nullptr, 16));
  }

  static const Value& sample() {
    // Read at the first use and kept until the program ends, so references into it stay valid.
    static const Value people =
        Json::ReadOrNone(Resources::Read("services/network.json").value_or(""));
    return people;
  }
  static std::string nameOf(const std::string& id) {
    for (const Value& person : sample()["friends"].list())
      if (person["id"] == id) return std::string(person["name"].text());
    return id;
  }

  void grant(const Texts& scopes) {
    if (LocalStore::Secret(secret).empty())
      LocalStore::SetSecret(secret, Digest::Base64(Random::Secure(32)));
    // Adds to what is granted already: "a" and then "a", "b" leaves "a", "b". After signOut() it
    // begins with none.
    Texts all = signedIn() ? token()->permissions : Texts();
    for (const std::string& scope : scopes)
      if (std::ranges::find(all, scope) == all.end()) all.push_back(scope);
    LocalStore::Set(permissions, Json::Write(List(all.begin(), all.end())));
  }

  // In "/me/friends?limit=10&after=20" the limit is "10" and after is "20". For the last parameter
  // find gives npos, and substr then takes everything up to the end.
  static std::string parameter(const std::string& path, const std::string& name) {
    size_t at = path.find(name + "=");
    if (at == path.npos) return "";
    at += name.size() + 1;
    return path.substr(at, path.find('&', at) - at);
  }

  // As the network pages its lists: the cursor is the place where the next page begins.
  static Value page(const List& all, const std::string& path) {
    size_t from = 0, limit = 25;
    for (auto [name, number] : {std::pair("after", &from), {"limit", &limit}}) {
      std::string text = parameter(path, name);
      // Leaves the number as it is when the text is empty, no number or too large, so the defaults
      // 0 and 25 hold.
      std::from_chars(text.data(), text.data() + text.size(), *number);
    }
    // A cursor past the end gives an empty page; it also keeps the subtraction below from wrapping
    // around.
    from = std::min(from, all.size());
    // With 60 entries, after=50 and limit=25 this is 50 + min(25, 10) = 60. Adding the limit first
    // could overflow with a huge one.
    size_t to = from + std::min(limit, all.size() - from);
    Map paging{{"cursors", Map{{"after", std::to_string(to)}}}};
    // Only a page with more behind it has "next"; the cursor is there on the last one too.
    if (to < all.size()) paging.set("next", "more");
    return Map{{"data", List(all.begin() + long(from), all.begin() + long(to))},
               {"paging", paging}};
  }

  static List open() {  // the requests of friends that are not answered yet
    List done = Json::ReadOrNone(LocalStore::Text(answered)).list(), left;
    for (const Value& request : sample()["requests"].list())
      if (std::ranges::find(done, request["id"]) == done.end()) left.push_back(request);
    return left;
  }

  static Value reply(const std::string& path, const std::string& method) {
    std::string place = path.substr(0, path.find('?'));
    // Any DELETE counts as answering a request. Its id is what follows the last slash, and open()
    // leaves it out from then on.
    if (method == "DELETE") {
      List done = Json::ReadOrNone(LocalStore::Text(answered)).list();
      done.push_back(place.substr(place.rfind('/') + 1));
      LocalStore::Set(answered, Json::Write(done));
      return Map{{"success", true}};
    }
    const List& friends = sample()["friends"].list();
    if (place == "/me/friends") return page(friends, path);
    if (place == "/me/apprequests") return page(open(), path);
    // Asks about one person: the page holds that friend, or nothing if the id is not among them.
    if (place.starts_with("/me/friends/")) {
      List found;
      for (const Value& person : friends)
        if (person["id"] == place.substr(std::string("/me/friends/").size()))
          found.push_back(person);
      // The empty path has no parameters, so the page begins at 0 with the default limit.
      return page(found, "");
    }
    // An unknown path gives no value, which callers take as a failed request.
    if (place != "/me") return {};
    Map me = sample()["me"].map();
    // Replaces whatever id the sample has, so that it agrees with the one in token().
    me.set("id", userId());
    return me;
  }
};

}  // namespace

std::shared_ptr<SocialNetwork> SocialNetwork::Local() { return std::make_shared<LocalNetwork>(); }
