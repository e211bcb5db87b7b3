#include "backend/gate/Keys.h"

#include <openssl/sha.h>

#include <algorithm>
#include <stdexcept>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Json.h"
#include "base/Random.h"

namespace backend {
namespace {
constexpr const char *File = "server.json", *Spare = "server.json.spare";

struct Made {
  std::string_view name;
  size_t length;
};
constexpr std::string_view Letters = "abcdefghijklmnopqrstuvwxyz";
constexpr Made Secrets[] = {
    {"signSuffix", 6}, {"signPrefix", 3}, {"deviceSalt1", 10}, {"deviceSalt2", 4}};

// The clients' order of field names: "_" before digits before letters, and letters without case
// unless that ties.
std::pair<int, int> rankOf(char c) {
  auto byte = static_cast<unsigned char>(c);
  if (c == '_') return {1, 0};
  if (std::isdigit(byte)) return {2, byte};
  if (std::isalpha(byte)) return {3, std::tolower(byte)};
  return {0, byte};
}

bool before(std::string_view a, std::string_view b) {
  auto [x, y] = std::ranges::mismatch(a, b, {}, rankOf, rankOf);
  if (x != a.end() && y != b.end()) return rankOf(*x) < rankOf(*y);
  if (a.size() != b.size()) return a.size() < b.size();
  auto [p, q] = std::ranges::mismatch(a, b);
  return p != a.end() && std::islower(static_cast<unsigned char>(*p));
}
}  // namespace

Keys::Keys() {
  // Guests are known by what their devices make of these secrets, so a damaged file would part them
  // from all they have.
  for (auto file : {File, Spare}) {
    if (_values.empty())
      _values = Json::ReadOrNone(Files::Read(Files::Data() / file).value_or("")).map();
  }
  for (auto& made : Secrets) {
    if (_values[made.name].text().empty())
      _values.set(made.name, Secret::Make(made.length, Letters));
  }
}

int Keys::lastPort() const {
  std::string address = endpoint();
  return address.empty() ? 0 : std::atoi(address.c_str() + address.rfind(':') + 1);
}

void Keys::publish(const std::string& address) {
  _values.set("endpoint", address + "/");
  _values.set("socket", "ws" + address.substr(4) + "/socket");
  for (auto file : {File, Spare}) {
    if (!Files::Write(Files::Data() / file, Json::Write(_values), Files::Access::UserAlone))
      throw std::runtime_error("Clients cannot learn how to reach this server");
  }
}

std::string Keys::signature(const Map& fields) const {
  std::vector<std::string_view> names;
  const std::string suffix = text("signSuffix");
  size_t length = suffix.size();
  for (auto [name, value] : fields) {
    if (name == "sig") continue;
    names.push_back(name);
    length += name.size() + value.text().size();
  }
  std::ranges::sort(names, before);
  std::string all;
  all.reserve(length);  // it may be megabytes
  for (auto name : names) all.append(name).append(fields[name].text());
  return Digest::Md5(text("signPrefix") + Digest::Md5(all.append(suffix))).substr(0, 8);
}

std::string Secret::Make(size_t length, std::string_view letters) {
  std::string made;
  while (made.size() < length) {
    auto byte = static_cast<unsigned char>(Random::Secure(1)[0]);
    if (byte < 256 / letters.size() * letters.size())
      made += letters[byte % letters.size()];  // all equally likely
  }
  return made;
}

std::string Secret::Hash(std::string_view secret) {
  unsigned char digest[SHA256_DIGEST_LENGTH];
  SHA256(reinterpret_cast<const unsigned char*>(secret.data()), secret.size(), digest);
  return Digest::Base64({reinterpret_cast<const char*>(digest), sizeof digest});
}
}  // namespace backend
