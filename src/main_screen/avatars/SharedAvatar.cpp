/*
 * Draws one user's picture, trophy count and league frame, and keeps them in step with the user's
 * row. make() binds the user and draws everything; after that the row's updates redraw what
 * differs from the _known values, which the draw methods record. The picture and trophies go out
 * through the dispatcher, while the frame and mask are set directly. Size matters too, so fit()
 * runs again on start and on each resize.
 */
#include "main_screen/avatars/SharedAvatar.h"

#include "base/Numbers.h"
#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeRow.h"
#include "economy/leagues/ModalLeagueInfo.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"
#include "social/card/ModalPlayerCard.h"

void SharedAvatar::describe(Class<SharedAvatar>& c) {
  c.field("_trophyText", &SharedAvatar::_trophyText).field("_trophy", &SharedAvatar::_trophy);
  c.field("_trophyArea", &SharedAvatar::_trophyArea)
      .field("_frameImage", &SharedAvatar::_frameImage);
  c.field("_mask", &SharedAvatar::_mask).field("_masks", &SharedAvatar::_masks);
  c.field("_showsTrophies", &SharedAvatar::_showsTrophies).operation("make", &SharedAvatar::make);
  c.operation("tapMe", &SharedAvatar::tapMe).operation("tapTrophy", &SharedAvatar::tapTrophy);
}

Ref<SharedAvatar> SharedAvatar::Make(const std::string& userId) {
  return FactoryHelpers::create<SharedAvatar>("shared/sharedAvatar")->make(userId);
}

Ref<SharedAvatar> SharedAvatar::make(const std::string& userId) {
  _userId = userId;
  _user = OstrandAuthorityServer::Singleton().get<User>(userId);
  // The row may change in other columns as well, so the values last drawn are compared first.
  _updated = _user->getRowSet("users").onUpdate.add(this, [this](OstrandRow&) {
    if (ImageHelpers::imageURL(_user.get()) != _knownImg ||
        _user->getInt("trophies") != _knownTrophies)
      drawPlayer();
    if (_user->getInt("elo_tier") != _knownTier) drawFrame();
  });
  drawPlayer();
  fit();
  return this;
}

// An id that is no number counts as 0, and so, like zero or a negative id, is not a player.
bool SharedAvatar::isPlayer() const { return Value(_userId).toLong().value_or(0) > 0; }
bool SharedAvatar::isLarge() const { return node().width() >= 200; }

void SharedAvatar::drawPlayer() {
  _knownImg = ImageHelpers::imageURL(_user.get());
  _knownTrophies = _user->getInt("trophies");
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"image", _knownImg}, {"trophies", Numbers::Grouped(_knownTrophies)}}));
}

// A large avatar takes the finer drawing of its frame, where there is one.
void SharedAvatar::drawFrame() {
  // Noted before the early return, so a tier without a league is not tried again at each row
  // update.
  _knownTier = _user->getInt("elo_tier");
  auto league = _user->eloTier();
  if (!_frameImage || !league) return;
  const std::string frame = league->getString("sprite"), finer = frame + "_large";
  ImageHelpers::SetImage(*_frameImage, isLarge() && Resources::Get<Sprite>(finer) ? finer : frame);
  // A negative mask turns into a huge size_t and fails the bound; the previous mask then stays.
  if (size_t mask = size_t(league->getInt("mask")); mask < _masks.size())
    _mask->setMask(_masks[mask]);
}

// Whenever its size changes.
void SharedAvatar::fit() {
  constexpr float drawnFor = 320;  // the width that the measures of the trophies suit
  // start() or a resize may come before make(), which calls fit() itself.
  if (!_user) return;
  _trophyArea->show(_showsTrophies && isPlayer() && isLarge());
  // At a width of 200 the scale is 200 / 320 = 0.625.
  _trophyArea->setScale(node().width() / drawnFor);
  drawFrame();
}

void SharedAvatar::disableTrophyDisplay() {
  // Without the flag, the next fit() could show the area again.
  _showsTrophies = false;
  _trophyArea->hide();
}

void SharedAvatar::tapMe() {
  if (isPlayer()) ModalPlayerCard::Make(_userId, false);
}

void SharedAvatar::tapTrophy() { ModalLeagueInfo::Make(_user); }
