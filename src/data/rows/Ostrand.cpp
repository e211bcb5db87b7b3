/*
 * Keeps at most one authority for each type in a list that fills on demand. GetAuthority()
 * searches it before making a new one, and pausing or quitting flushes just those already made, so
 * that no authority comes into being only to be flushed.
 */
#include "data/rows/Ostrand.h"

#include "data/authorities/OstrandAuthorityDevice.h"
#include "data/authorities/OstrandAuthorityServer.h"

namespace Tarnwell::Ostrand {

static Global<std::vector<std::pair<Ostrand::AuthorityType, std::shared_ptr<OstrandAuthority>>>>
    authorities;

OstrandAuthority& Ostrand::GetAuthority(AuthorityType type) {
  for (auto& [known, authority] : *authorities)
    if (known == type) return *authority;
  std::shared_ptr<OstrandAuthority> made;
  if (type == AuthorityType::Server)
    made = std::make_shared<OstrandAuthorityServer>();
  else
    made = std::make_shared<OstrandAuthorityDevice>();
  authorities->emplace_back(type, made);
  // The list holds pointers, so this reference stays good when the list grows and moves its
  // entries.
  return *made;
}

bool Ostrand::UsesAuthority(AuthorityType type) {
  return std::any_of(authorities->begin(), authorities->end(),
                     [&](const auto& known) { return known.first == type; });
}

void Ostrand::Paused() {
  for (auto& [type, authority] : *authorities) authority->flush();
}

void Ostrand::Quitting() { Paused(); }

}  // namespace Tarnwell::Ostrand
