/*
 * Lists the gift requests that wait for the player, accepts them one by one or all together, and
 * sends gift requests to friends. Make() opens the dialog and load() waits for two answers, the
 * requests and the ids to leave out, before it is ready. An accepted row reports its sender to the
 * dialog, which collects the ids and sends to them in close(). Both ways of sending go through
 * sendBatch(), whose OnGiftsSent event makes the badge count again.
 */
#include "social/network/ModalFacebookGifts.h"

#include <algorithm>

#include "base/Dates.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/FormatHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/lists/MonoTray.h"
#include "data/binding/TieInDataSource.h"
#include "data/expressions/MLDisplay.h"
#include "data/tables/TypeRow.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"
#include "server/sign_in/Authentications.h"
#include "server/sign_in/PublishingEngine.h"
#include "server/start/Config.h"
#include "server/transport/ServerRequest.h"
#include "social/card/ModalPlayerCard.h"
#include "social/network/FacebookFriendsList.h"
#include "social/network/ModalFacebookFriendSelect.h"
#include "social/people/ShowCount.h"

// The network keeps it with a request.
static constexpr const char* giftMarker = R"({"type":"gift"})";

// The data must equal the marker exactly; the same JSON with other spacing is not taken for a
// gift.
static bool isGiftRequest(const Value& request) { return request["data"].text() == giftMarker; }

// True from an age of 604800 seconds on. A creation time that can't be parsed counts as 0, the
// start of Unix time, and so as stale.
static bool isStaleRequest(const Value& request) {
  constexpr double week = 7 * 86400;
  return FormatHelpers::UnixSystemTime() -
             Dates::Parse(request["created_time"].text()).value_or(0) >=
         week;
}

void ModalFacebookGifts::describe(Class<ModalFacebookGifts>& c) {
  using T = ModalFacebookGifts;
  c.field("_tray", &T::_tray)
      .field("_acceptAllbutton", &T::_acceptAllbutton)
      .field("_counter", &T::_counter);
  c.operation("tapAsk", &T::tapAsk)
      .operation("tapAcceptAll", &T::tapAcceptAll)
      .states<StateLoading, StateReady>();
}

// --- Opening ---

bool ModalFacebookGifts::GiftsEnabled() { return SettingHelpers::settingInt("fb_gifts", 1) == 1; }

void ModalFacebookGifts::HasPendingGift(std::function<void(bool)> callback) {
  // The callback runs in either case, here before the method returns and otherwise when the
  // requests arrive.
  if (!PublishingEngine::AuthenticationFacebook::Connected) return callback(false);
  FacebookHelpers::GetPendingRequests([callback](const List& requests) {
    callback(std::ranges::any_of(
        requests, [](const Value& r) { return isGiftRequest(r) && !isStaleRequest(r); }));
  });
}

Ref<ModalFacebookGifts> ModalFacebookGifts::Make(bool openFriendSelectToo,
                                                 Action completeCallback) {
  if (!GiftsEnabled()) {
    ModalMessage::Sorry(localized(Localization::GIFTS_UNAVAILABLE));
    return nullptr;
  }
  if (!PublishingEngine::AuthenticationFacebook::Connected) {
    ModalConfirm::Make(localized(Localization::FB_GIFTS_CONNECT), {},
                       [] { PublishingEngine::FacebookConnect("contextMain"); });
    return nullptr;
  }
  auto dialog = openDialog<ModalFacebookGifts>("modal/modalFacebookGifts");
  // An empty callback becomes one that does nothing, because close() sends the return gifts only
  // if _completeCallback is set, and sendBatch() calls it without a check.
  dialog->_completeCallback = completeCallback ? std::move(completeCallback) : Action([] {});
  dialog->load(openFriendSelectToo);
  return dialog;
}

// Ready once both answers are there: the gifts, and who must not be asked.
void ModalFacebookGifts::load(bool openFriendSelectToo) {
  toState<StateLoading>();
  auto counter = Scene::First<FacebookGiftCounter>();
  // Shows the last count of the scene's badge, or 0 where the scene has none.
  showCount(*_counter, counter ? counter->lastCount() : 0);
  // Both answers share the one counter through the pointer, so their order doesn't matter: the
  // first takes it from 2 to 1 and returns, the second reaches 0 and goes on.
  auto answered = [this, openFriendSelectToo, missing = std::make_shared<int>(2)] {
    if (--*missing) return;
    toState<StateReady>();
    _acceptAllbutton->show(_tray->chicklets().count() > 0);
    if (openFriendSelectToo) tapAsk();
  };
  FacebookHelpers::GetPendingRequests(later(this, [this, answered](const List& requests) {
    // The rows must be there before answered(), which decides by their number whether the button
    // for accepting all is shown.
    list(requests);
    answered();
  }));
  fetchExcludes(answered);
}

void ModalFacebookGifts::list(const List& requests) {
  for (const Value& request : requests) {
    // Stale requests of any kind are deleted, and so are gifts without a sender. A fresh request
    // that isn't a gift is left alone and gets no row.
    if (isStaleRequest(request) || (isGiftRequest(request) && request["from"].isNone())) {
      FacebookHelpers::DeleteRequest(textForm(request["id"]));
    } else if (isGiftRequest(request)) {
      auto source = std::make_shared<TieInDataSource>(request.map());
      source->set("text", localized("{0} send you a gift!", {textForm(request["send_name"])}));
      _tray->addDefaultChicklet(source);
    }
  }
}

void ModalFacebookGifts::fetchExcludes(Action then) {
  ServerBase::FacebookGiftExclude(later(this, [this, then](const auto& reply) {
    // Emptied first, as load() and each tapAsk() fetch the ids anew and would otherwise add them
    // twice.
    _excludes.clear();
    for (const Value& id : reply->field("who").list()) _excludes.push_back(textForm(id));
    then();
  }));
}

// --- Accepting ---

void ModalFacebookGifts::addIdToGiftReturn(const std::string& facebookId) {
  // A sender is noted once, however many gifts came from them, and not at all while the id is
  // among the excluded.
  if (std::ranges::count(_excludes, facebookId) ||
      std::ranges::count(_acceptedGiftsIds, facebookId))
    return;
  _acceptedGiftsIds.push_back(facebookId);
}

// The list follows the answers down.
void ModalFacebookGifts::tapAcceptAll() {
  const auto gifts = _tray->chicklets().allBelow<ChickletFacebookGifts>();
  _acceptAllbutton->hide();
  // Input is blocked until the last answer. With no gifts no answer would come to release it, so
  // it stays on.
  node().need<Group>().interactable = gifts.empty();
  _acceptIndex = 0;
  // Counts answers, not particular rows: with 3 gifts the answers scroll to 0, 1 and 2, and the
  // third makes the index 3 and gives input back. This relies on tapAccept() calling back once for
  // each row, also for one that has nothing to accept.
  const Action accepted = later(this, [this, all = int(gifts.size())] {
    _tray->scrollToChicklet(_acceptIndex);
    if (++_acceptIndex == all) node().need<Group>().interactable = true;
  });
  for (ChickletFacebookGifts* gift : gifts) gift->tapAccept(accepted);
}

// --- Sending ---

void ModalFacebookGifts::tapAsk() {
  _counter->hide();
  node().need<Group>().interactable = false;
  // Fetched again so that the selection leaves out whoever was added since the dialog opened.
  // Input is off meanwhile, which keeps a second tap from opening a second selection.
  fetchExcludes([this] {
    node().need<Group>().interactable = true;
    ModalFacebookFriendSelect::Make(sendBatch(), FacebookFriendsList::ListType::All, _excludes);
  });
}

// The returned function holds its own copy of the complete callback and a reference to the dialog
// that is tested before use, since answers can arrive after the dialog has closed.
std::function<void(const ModalFacebookGifts::Ids&)> ModalFacebookGifts::sendBatch() {
  auto chunkSent = [dialog = Ref(this)](const Ids& chunk) {
    ServerBase::FacebookGiftSent{chunk};
    // Adds the friends just asked to the local list too, so addIdToGiftReturn() skips them without
    // another fetch.
    if (dialog) dialog->_excludes.insert(dialog->_excludes.end(), chunk.begin(), chunk.end());
  };
  auto allSent = [complete = _completeCallback](int sent) {
    // Zero means an empty list or a cancel at the first chunk. There is then no message to wait
    // for, so the complete callback runs here instead of when the message closes.
    if (sent == 0) return complete();
    auto message = ModalMessage::Make(localized(Localization::GIFT_REQUESTS_SENT_COUNT, {sent}));
    message->onClose.listen(nullptr, complete);
    OnGiftsSent();
  };
  return [chunkSent, allSent](const Ids& who) {
    ModalFacebookFriendSelect::ChunkAndSend(
        who, localized(Localization::FB_GIFT_REQUEST, {Config::AppName}), giftMarker, "", allSent,
        0, chunkSent);
  };
}

void ModalFacebookGifts::close() {
  // A second call would send the return gifts again.
  if (closing()) return;
  MonoModal::close();
  // With no accepted gifts the list is empty, and ChunkAndSend() leads straight to the complete
  // callback.
  if (_completeCallback) sendBatch()(_acceptedGiftsIds);
}

// --- One gift ---

void ChickletFacebookGifts::describe(Class<ChickletFacebookGifts>& c) {
  using T = ChickletFacebookGifts;
  c.field("_failedText", &T::_failedText)
      .operation("tapAcceptNC", &T::tapAcceptNC)
      .operation("tapName", &T::tapName);
  c.states<StateAccept, StateAccepting, StateAccepted, StateFailed>();
}

Held<TieInDataSource> ChickletFacebookGifts::process(Held<TieInDataSource> source) {
  fbId = source->getString("sender_facebook_id");
  // Back to the first state with each new data, so that a row doesn't keep the outcome of the gift
  // it showed before.
  toState<StateAccept>();
  return source;
}

void ChickletFacebookGifts::tapName() { ModalPlayerCard::Make(fbId, true); }

// Only the app can tell the network that a request has been answered.
void ChickletFacebookGifts::tapAccept(Action callback) {
  // The callback must run here too, or tapAcceptAll() would wait for this row forever.
  if (!state<StateAccept>()) return callback();
  toState<StateAccepting>();
  const std::string id = lastDataSource()->getString("id");
  // The id and the callback are captured by value, so the request is deleted and the caller told
  // even when the row is gone by the time of the reply.
  ServerBase::FacebookGiftAccept(id,
                                 [row = Ref(this), id, callback](const Held<ServerRequest>& reply) {
                                   // With another code the request stays on the network and can be
                                   // listed again.
                                   if (reply->code() == 1) FacebookHelpers::DeleteRequest(id);
                                   if (row) row->answered(reply->code(), reply->field("reward_id"));
                                   callback();
                                 });
}

void ChickletFacebookGifts::answered(int code, const Value& rewardId) {
  constexpr int tooMany = -5;
  node().above<ModalFacebookGifts>()->addIdToGiftReturn(fbId);
  if (code != 1) {
    _failedText->setText(localized(code == tooMany ? Localization::FB_GIFTS_TOO_MANY
                                                   : Localization::FB_GIFTS_ERROR));
    toState<StateFailed>();
    return;
  }
  const auto payout = TypeSelect::Select("facebook_gifts", rewardId)->getOML("payout");
  // The state is entered first, because the payout goes to the dispatcher of that state.
  toState<StateAccepted>()->stateDispatcher()->dispatch(
      std::make_shared<TieInDataSource>(Map{{"payout", payout}}));
  const Value first = payout->asArray().at(0);
  AnalyticsWrapper::ItemAcquired(AnalyticsWrapper::AcquisitionType::Soft, "facebook_gifts",
                                 first["target"].toFloat().value_or(0), textForm(first["rowKey"]));
  // Once the items have their places.
  nextFrame(later(this, [this] { node().below<MLDisplay>()->aToB(); }));
}

// --- The badge ---

void FacebookGiftCounter::describe(Class<FacebookGiftCounter>& c) {
  c.field("_counter", &FacebookGiftCounter::_counter);
}

void FacebookGiftCounter::create() {
  _counter->hide();
  if (!PublishingEngine::AuthenticationFacebook::Connected || !ModalFacebookGifts::GiftsEnabled())
    return;
  // Listens before the counts are fetched. Forgetting the number of excluded friends makes
  // recount() ask the server again, while the number of friends is kept.
  ModalFacebookGifts::OnGiftsSent->listen(this, [this] {
    _Exludes = std::nullopt;
    recount();
  });
  if (_FriendCount.get()) return recount();
  FacebookFriendsList(FacebookFriendsList::ListType::Installed,
                      later(this, [this](const auto& friends) {
                        _FriendCount = int(friends.size());
                        recount();
                      }));
}

// The number of friends and of those already asked are each fetched once in a run.
void FacebookGiftCounter::recount() {
  // With both numbers known, 12 friends of whom 5 are excluded give 7. Otherwise the reply stores
  // the missing number and calls this method again, which then ends here.
  if (_Exludes.get()) {
    _lastCount = _FriendCount.get().value_or(0) - *_Exludes.get();
    return showCount(*_counter, _lastCount);
  }
  ServerBase::FacebookGiftExclude(later(this, [this](const auto& reply) {
    _Exludes = int(reply->field("who").list().size());
    recount();
  }));
}
