/*
 * Declares the card that shows a club by its id, with a loading state until the server has
 * answered, and the chicklet for its members.
 */
#pragma once
#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"
#include "social/clubs/Alliance.h"

class Alliance;
class MonoTray;
class SharedItemSwapper;

// What anybody may know of a club.
class ModalAllianceCard : public MonoModal {
  DESCRIBED(ModalAllianceCard, MonoModal)
 public:
  static Ref<ModalAllianceCard> Make(const std::string& clubId);
  void make(const std::string& clubId);
  const Held<Alliance>& alliance() const { return _club; }
  void tapBadge(int id);  // a row of "club_rewards"

 private:
  class StateLoading : public MonoState {};
  class StateLoaded : public MonoState {};

  // Runs once per reply; showStats() adds to the tray without clearing it.
  void show(const Value& standing);
  void showStats();

  // Set in make(), before the request whose answer reads it.
  Held<Alliance> _club;
  Ref<MonoTray> _statsTray, _membersTray, _trophyGrid;
  // Shown when the player's own club is there to compare.
  Ref<Node> _them;
  Ref<SharedItemSwapper> _avatarAlliance;
};

// A member on that card.
class ChickletAllianceQuickView : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletAllianceQuickView, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapMe();
};
