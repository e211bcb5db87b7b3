#pragma once
#include "base/Value.h"
#include "core/dialogs/MonoModal.h"
#include "main_screen/events/EventSync.h"

class Button;
class MonoTray;
class Text;
struct TierReport;

// The player's tier in today's tournament, and the leaders of today and of the days before.
class ModalDailyTournament : public MonoModal {
  DESCRIBED(ModalDailyTournament, MonoModal)
 public:
  static Ref<ModalDailyTournament> Make();
  void tapLeft();  // the day before
  void tapRight();
  void tapViewTier();
  void frame() override;

 private:
  struct StateLoading : MonoState {};
  struct StateLoaded : MonoState {};

  void make();
  void showTier(const TierReport& report);
  void loadLeaders(int offset);
  void showLeaders(const Map& list);

  Ref<MonoTray> _grid;
  Ref<Button> _buttonLeft, _buttonRight;
  Ref<Text> _text;
  Ref<Node> _iconPoints;
  int _offset = 0;  // days back
  Held<EventSync::Event> _today;
};
