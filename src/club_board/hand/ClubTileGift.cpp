/*
 * Carries the gift of a tile from the question to its result. Offer asks for consent, then for a
 * friend, and passes the choice to SendGift, which removes the tile, asks the server and acts on
 * the reply. The reply checks its reference to the board, which may be gone by then.
 */
#include "club_board/hand/ClubTileGift.h"

#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubTile.h"
#include "club_board/hand/ClubDropTarget.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"
#include "server/socket/SocketManager.h"
#include "server/transport/ServerRequest.h"
#include "social/card/ModalGiftQuickPick.h"
#include "social/clubs/Alliance.h"
#include "social/friends/ModalFriends.h"
#include "social/people/Refusal.h"

static void giftWasSent(const User& who) {
  // The first check keeps two players without a club from counting as members of the same one.
  const bool sameClub = Game::Me->alliance() && who.alliance() == Game::Me->alliance();
  AnalyticsWrapper::Custom("club_tile_gifted", {{"is_club_member", sameClub}});
  SocketManager::P2PSendMessage(who.id(), "GIFT");
}

static void tellOfGift(Ref<ClubBoard> board, const User& who) {
  auto message = ModalMessage::Make(localized("Successfully gifted to {0}", {who.name()}));
  if (board) message->onClose.listen(board.get(), [board] { board->clubBoardGift->doGift(); });
}

void ClubTileGift::SendGift(Ref<ClubBoard> board, ClubTile& tile, Held<User> who) {
  // Read first, since the tile is gone after deleteTile.
  const std::string letterId = std::to_string(tile.letterId);
  tile.deleteTile();
  auto answered = [board, who](const Held<ServerRequest>& reply) {
    if (!toldOfRefusal(reply, whyGiftsStay())) {
      giftWasSent(*who);
      showOutcome(*reply, [board, who] { tellOfGift(board, *who); });
    } else if (board) {
      // The tile was removed before the reply, so the hand is compared with the rows again, and a
      // unit that is still there gets a new tile.
      board->slots->addNewTiles();  // the tile comes back, if there is one
    }
  };
  ServerBase::GiftingSendAmount(ModalGiftQuickPick::LetterTile,
                                ConversionHelpers::ToInt32(who->id()), 1, answered, letterId);
  SoundPlayer::PlaySound("sfxGiftClubTile");
}

void ClubTileGift::Offer(ClubBoard& board, ClubTile& tile) {
  // Both questions end here: a person sends the gift, and null returns the tile, as when the first
  // question is declined.
  const std::function<void(Held<User>)> chosen = later(&tile, [&board, &tile](Held<User> who) {
    if (who)
      SendGift(board, tile, who);
    else
      tile.sendHome();
  });
  ModalConfirm::Make(
      localized("Are you sure you want to gift your {0} tile?", {tile.letter}), {},
      [chosen] { ModalFriends::Make(ModalFriends::Mode::Select, chosen); },
      [chosen] { chosen(nullptr); });
}
