#include "match_screen/results/SharedWinGifts.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalMessage.h"
#include "core/lists/MonoTray.h"
#include "data/rows/OstrandRow.h"
#include "data/tables/TypeRow.h"
#include "data/texts/Localization.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "presentation/motion/CutOut.h"
#include "server/commands/Server.h"

void SharedWinGifts::describe(Class<SharedWinGifts>& c) {
  using T = SharedWinGifts;
  c.field("_buttonOpen", &T::_buttonOpen).field("_grid", &T::_grid).field("_spot", &T::_spot);
  c.field("_confetti", &T::_confetti).operation("tapOpen", &T::tapOpen);
}

Ref<SharedWinGifts> SharedWinGifts::Make(Held<OstrandRow> winGift, std::function<void()> callback) {
  auto view = FactoryHelpers::create<SharedWinGifts>("shared/sharedWinGifts");
  view->_type = winGift->type();
  view->_winGift = std::move(winGift);
  view->_callback = std::move(callback);
  TransformExtensions::SetCanvasLayer(view->node(), CanvasManager::Layer::Modal);
  return view;
}

// The gift comes, then its empty hearts, then one after the other is filled for each win.
void SharedWinGifts::start() {
  if (!_type) return cleanUp();
  Tween::Fade(node().get<Group>(), 0, 0.25f).from();
  const int needed = _type->getInt("wins"), won = _winGift->getInt("wins");
  Ref<Node> model = CutOut::Place(_type->getString("model"), *_spot);
  CutOut::TurnForEver(model, 3);

  Sequence s;
  s.append(Tween::Scale(model, 1, 0.5f).ease(Ease::OutBack));
  std::vector<Ref<ChickletWinGifts>> hearts;
  for (int i = 0; i < needed; ++i) {
    hearts.push_back(_grid->addDefaultChicklet()->get<ChickletWinGifts>());
    s.append(Tween::Fade(hearts.back()->node().get<Group>(), 1, 0.1f));
  }
  hearts.resize(size_t(std::clamp(won, 0, std::max(0, needed))));
  for (const auto& heart : hearts)
    s.call(later(this, [heart] { heart->becomeChecked(); })).wait(0.5f);
  s.wait(1);

  if (won < needed) {
    s.wait(1).append(Tween::Scale(node(), 0, 0.1f)).then(later(this, [this] { cleanUp(); }));
    return;
  }
  s.append(Tween::Fade(_grid->node().get<Group>(), 0, 0.25f)).call(later(this, [this] {
    _buttonOpen->touchable = true;
    _confetti->show();
  }));
  s.append(Tween::Fade(_buttonOpen, 1, 0.25f));
}

void SharedWinGifts::tapOpen() {
  _buttonOpen->interactable = false;
  Server::WingiftOpen(_winGift->getInt("id"),
                      later(this, [this](const auto& reply) { opened(reply->code() == 1); }));
}

// However the server has answered, the results go on.
void SharedWinGifts::opened(bool granted) {
  destroy(node());
  if (granted)
    ModalItemsReceived::Make(_type->getOML("payout"), _callback);
  else
    ModalMessage::Sorry(
        localized("The gift would not open.\nIt will be here after your next match."))
        ->onClose.listen(nullptr, _callback);
}

void SharedWinGifts::cleanUp() {
  destroy(node());
  _callback();
}

void ChickletWinGifts::describe(Class<ChickletWinGifts>& c) {
  c.field("_heart", &ChickletWinGifts::_heart).states<StateUnchecked, StateChecked>();
}

void ChickletWinGifts::create() { toState<StateUnchecked>(); }

void ChickletWinGifts::becomeChecked() {
  toState<StateChecked>();
  Tween::Fade(_heart, 0, 0.25f).from();
}
