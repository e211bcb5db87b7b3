/*
 * Splits the server's reply into tiers ahead of the player, around the player and behind, and
 * answers lookups in them. Parsing ends with the constructor; the queries afterwards only read the
 * vectors. The pointers they return lead into those vectors, so they last no longer than the
 * report itself.
 */
#include "economy/tournaments/TierReport.h"

#include <algorithm>

#include "data/tables/TypeSelect.h"
#include "server/commands/ServerBase.h"

static std::vector<TierReport::Tier> knownTiers(const Value& entries) {
  std::vector<TierReport::Tier> tiers;
  for (const Value& entry : entries.list()) {
    auto whole = [&](const char* key) { return entry[key].toInt().value_or(0); };
    // An entry whose id has no row is dropped here, which is why find and isIn can use row without
    // checking it.
    if (auto row = TypeSelect::Select("tiered_rewards", whole("id"))) {
      tiers.push_back({row, whole("enter_score"), whole("exit_score"), whole("needed"),
                       entry["progress"].toFloat().value_or(0), entry["friends"].list()});
    }
  }
  return tiers;
}

void TierReport::Ask(bool withFriends, std::function<void(const TierReport&)> callback) {
  ServerBase::EventTierInfoByType(DailyTournament, withFriends,
                                  [callback](const Held<ServerRequest>& reply) {
                                    // The report is a temporary that ends with this call, so a
                                    // callback that needs it later must keep a copy.
                                    callback(TierReport(reply->field("result")));
                                  });
}

TierReport::TierReport(const Value& report)
    : ahead(knownTiers(report["tiers"]["ahead"])),
      in(knownTiers(report["tiers"]["in"])),
      behind(knownTiers(report["tiers"]["behind"])),
      score(report["status"]["score"].toInt().value_or(0)),
      told(!report["tiers"].isNone()) {}

const TierReport::Tier* TierReport::mine() const {
  return in.empty() ? nullptr : &*std::ranges::max_element(in, {}, &Tier::enterScore);
}

const TierReport::Tier* TierReport::find(int id) const {
  for (const auto* tiers : {&behind, &in, &ahead})
    for (const Tier& tier : *tiers)
      if (tier.row->id() == id) return &tier;
  return nullptr;
}

bool TierReport::isIn(int id) const {
  return std::ranges::any_of(in, [id](const Tier& tier) { return tier.row->id() == id; });
}
