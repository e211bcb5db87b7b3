#include "economy/packs/ModalPackOpen.h"

#include "core/canvas/CameraFinder.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SceneHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Layout.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"
#include "social/people/Refusal.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/Spell.h"

void ModalPackOpen::describe(Class<ModalPackOpen>& c) {
  c.field("grid", &ModalPackOpen::_grid).operation("tapMe", &ModalPackOpen::tapMe);
  c.operation("tapSkip", &ModalPackOpen::tapSkip).operation("tapClaim", &ModalPackOpen::tapClaim);
  c.states<StateLoading, StateSkippable, StateSkipping, StateDone, StateClosing>();
}

Ref<ModalPackOpen> ModalPackOpen::Make(int packTypeId) {
  auto dialog = openDialog<ModalPackOpen>("modal/modalPackOpen");
  dialog->make(packTypeId);
  return dialog;
}

void ModalPackOpen::make(int packTypeId) {
  toState<StateLoading>();
  auto opened = later(this, [this](const Held<ServerRequest>& reply) { afterOpen(reply); });
  if (packTypeId == Everything)
    Server::SpellConvertAll{opened};
  else
    Server::SpellPackConvert(packTypeId, opened);
}

// --- The deal ---

// The card is larger than in a match; what moves is the node around it.
static Ref<Node> dealtCard(Spell& spell) {
  Node& holder = Node::Make("card");
  Node& card = SharedSpell::Make(spell)->node();
  card.setParent(&holder);
  card.setPosition({});
  card.setScale(1.8f);
  holder.setLayer(CameraFinder::OverlayLayer);
  holder.setPosition({-8, 8, 0});
  holder.setAngles({0, -180, 0});
  return holder;
}

static Action cardSound(const char* name) {
  return [name] { SoundPlayer::PlaySound(name); };
}

// Face down onto the pile, which grows upwards.
static Sequence pileUp(const Ref<Node>& card, float place) {
  return Sequence()
      .wait(place * 0.1f)
      .call(cardSound("sfxCardPileUp"))
      .append(Tween::MoveX(card, 0, 0.3f).ease(Ease::OutCirc))
      .join(Tween::MoveY(card, place * 0.1f - 4.5f, 0.3f).ease(Ease::InCirc))
      .join(Tween::MoveZ(card, 4, 0.3f))
      .join(Tween::Turn(card, {-90, -180, 0}, 0.3f).ease(Ease::Linear));
}

// From the pile to its place in the row, face up.
static Sequence slam(const Ref<Node>& card, float x) {
  return Sequence()
      .append(Tween::MoveY(card, 3, 0.2f))
      .call(cardSound("sfxCardSlam"))
      .call(later(card.get(), [card] { card->toLast(); }))  // over those before it
      .append(Tween::Turn(card, {}, 0.2f))
      .join(Tween::MoveZ(card, -1, 0.2f))
      .join(Tween::MoveX(card, x, 0.2f))
      .wait(0.1f)
      .append(Tween::MoveZ(card, 0, 0.2f))
      .join(Tween::Turn(card, {0, -25, 0}, 0.2f));
}

// All at once, back into the middle.
static Sequence meet(const Ref<Node>& card) {
  return Sequence()
      .append(Tween::MoveX(card, 0, 0.2f))
      .join(Tween::Scale(card, 1.5f, 0.2f))
      .join(Tween::Turn(card, {}, 0.2f))
      .wait(0.1f);
}

void ModalPackOpen::afterOpen(const Held<ServerRequest>& reply) {
  const bool openedElsewhere = Game::Me->getRowSet("spell_packs").sum("amount") <= 0;
  if (toldOfRefusal(reply, openedElsewhere)) return close();
  toState<StateSkippable>();
  CameraFinder::Overlay()->orthographic = false;  // or the pile would be seen from its edge
  Sequence deal;
  for (const Value& drop : reply->field("drops").list()) {
    if (!TypeSelect::Select("spells", drop)) continue;
    auto spell = std::make_shared<Spell>(drop.toInt().value_or(0), nullptr);
    const Ref<Node> view = dealtCard(*spell);
    deal.join(pileUp(view, float(_cards.size())));
    // The top of the pile comes first.
    _cards.insert(_cards.begin(), {drop.toInt().value_or(0), spell, view});
  }
  deal.wait(0.5f);
  const float step = _cards.size() > 1 ? 6 / float(_cards.size() - 1) : 0;
  for (size_t i = 0; i < _cards.size(); ++i)
    deal.append(slam(_cards[i].view, -3 + step * float(i)));
  Sequence together;
  for (const Card& card : _cards) together.join(meet(card.view));
  _master = deal.wait(0.5f).append(together).call(later(this, [this] { doneAnimation(); }));
  SoundPlayer::PlaySound("sfxCardMeet");
}

// The cards on the table shrink onto a sheet, which grows behind them with a list of the same
// spells.
void ModalPackOpen::doneAnimation() {
  constexpr float change = 0.25f;  // seconds
  constexpr size_t cardsInARow = 4;
  constexpr Vector sheetOfOneRow{960, 440};
  toState<StateDone>();
  SceneHelpers::IgnoreTouches(node());
  _grid->node().show();
  Tween::Scale(_grid->node(), 0, change).from().ease(Ease::OutBack);
  if (!_cards.empty() && _cards.size() <= cardsInARow) _grid->node().setSize(sheetOfOneRow);
  for (const Card& card : _cards)
    _grid->addDefaultChicklet(
        std::make_shared<TieInDataSource>(TypeSelect::Select("spells", card.spellType)));
  for (const Card& card : _cards) Tween::Scale(card.view, 0, change).ease(Ease::InQuad);
  after(change, [this] { clearTable(); });
  SoundPlayer::PlaySound("sfxCardDisperse");
  const Ref<Grid> layout = _grid->chicklets().need<Grid>();
  // Two rows fill the sheet. Of more, the third one peeks out, or nobody would look for it.
  if (_cards.size() > 2 * cardsInARow) layout->setCell({layout->cell().x, 290});
  auto spread = [layout](Vector gaps) { layout->setSpacing(gaps); };
  Tween::Number(layout->spacing(), Vector{0, 64}, 0.5f, spread).on(layout);
}

void ModalPackOpen::clearTable() {
  for (const Card& card : _cards) destroy(card.view);
  if (Ref<Camera> overlay = CameraFinder::Overlay()) overlay->orthographic = true;
}

// The cards lie before every dialog. So they wait, unseen, while another one is open over this.
void ModalPackOpen::frame() {
  MonoModal::frame();
  const bool onTop = OpenModals().back() == this;
  for (const Card& card : _cards)
    if (card.view) card.view->show(onTop);
  onTop ? _master.play() : _master.pause();
}

void ModalPackOpen::destroyed() {
  _master.stop();
  clearTable();
  MonoModal::destroyed();
}

// --- Taps ---

void ModalPackOpen::tapMe() {
  if (state<StateDone>())
    tapClaim();
  else
    tapSkip();
}

void ModalPackOpen::tapSkip() {
  if (state<StateSkippable>()) toState<StateSkipping>();
}

void ModalPackOpen::tapClaim() {
  if (state<StateDone>()) toState<StateClosing>();
}

void ModalPackOpen::StateClosing::enter(const Map&) {
  for (Node* item : m()->_grid->chicklets().children())
    Tween::Scale(item, 0, 0.15f).ease(Ease::InBack);
  Tween::Scale(m()->_grid->node(), 0, 0.15f).ease(Ease::InBack);
  m()->after(0.2f, [dialog = m()] { dialog->close(); });
}
