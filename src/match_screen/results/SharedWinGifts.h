#pragma once
#include <functional>

#include "core/lists/MonoChicklet.h"
#include "data/Forward.h"
#include "data/rows/Held.h"

class Group;
class Image;
class MonoTray;

// A gift that fills up with won matches, one heart each. It goes by itself unless it is complete
// and can be opened.
class SharedWinGifts : public Component {
  DESCRIBED(SharedWinGifts, Component)
 public:
  // For a row of the player's "win_gifts". The callback runs when the view has gone, after the
  // reveal if there is one.
  static Ref<SharedWinGifts> Make(Held<OstrandRow> winGift, std::function<void()> callback);
  void tapOpen();
  void start() override;

 private:
  void opened(bool granted);
  void cleanUp();

  Ref<Group> _buttonOpen;
  Ref<MonoTray> _grid;
  Ref<Node> _spot, _confetti;
  Held<OstrandRow> _winGift;
  Held<TypeRow> _type;
  std::function<void()> _callback;
};

// One of its hearts.
class ChickletWinGifts : public MonoChicklet {
  DESCRIBED(ChickletWinGifts, MonoChicklet)
 public:
  void becomeChecked();
  void create() override;

 private:
  struct StateUnchecked : MonoState {};
  struct StateChecked : MonoState {};

  Ref<Image> _heart;
};
