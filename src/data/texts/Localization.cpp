/*
 * Turns an English text and its arguments into what the player reads. localized() asks
 * LocalizationLoader for a translation, which comes back already filled, and fills the English
 * text when there is none. Both ways go through Localize(), which reports unfilled places, chooses
 * singular or plural forms and then puts the arguments in, so translations follow the same rules
 * as the English. ArgumentsOf() goes the other way and reads the arguments out of a finished text,
 * and ByName() finds a fixed text by the name of its constant.
 */
#include "data/texts/Localization.h"

#include <algorithm>

#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Utf8.h"
#include "data/texts/LocalizationLoader.h"

// Tells the places of a text for which the caller has forgotten an argument.
static void tellUnfilled(std::string_view format, size_t arguments) {
  // The arguments fill the places from 0 up, so the search begins with the first number that has
  // none: with 2 arguments it looks for {2 to {9. With ten or more it looks for nothing.
  for (size_t number = arguments; number <= 9; ++number) {
    // Without the closing brace this finds "{0}" as well as "{0:letter|letters}".
    const std::string place{'{', char('0' + number)};
    if (format.find(place) != format.npos)
      Log::Error("Nothing fills " + place + "} of \"" + std::string(format) + '"');
  }
}

// Localize() reports nothing when it gets no arguments, so a text whose arguments were all
// forgotten is reported here. An empty answer from the loader counts as no translation, which
// means that an empty entry in the table also shows the English.
std::string localized(std::string_view english, const List& args) {
  if (args.empty() && english.find('{') != english.npos) tellUnfilled(english, 0);
  std::string translated = LocalizationLoader::GetLocalized(english, args);
  return translated.empty() ? Localization::Localize(english, args) : translated;
}

// Compares the argument as text: "1" is singular, while "1.0" is plural. What "0" takes depends on
// the language and is set by followLanguage() in the loader.
static bool isSingular(std::string_view count) {
  return count == "1" || (count == "0" && Numbers::Reading->noneIsOne);
}

// Puts the form that goes with its argument in place of each "{0:letter|letters}".
static std::string withForms(std::string text, const std::vector<std::string>& args) {
  // With "{0} {0:letter|letters}" and the argument "3", the first brace is passed over and the
  // second place becomes "letters", which leaves "{0} letters" for Utf8::Format to fill.
  for (size_t open = text.find('{'); open != text.npos; open = text.find('{', open + 1)) {
    size_t bar = text.find('|', open), close = text.find('}', open);
    // A plain "{0}" in front of a form closes before the bar that was found, so it is no form and
    // stays for the later filling.
    if (bar == text.npos || close == text.npos || close < bar || text[open + 2] != ':') continue;
    // A character below '0' wraps round to a huge index, so the next check turns it away together
    // with digits that have no argument. Such a place stays as it is written.
    size_t index = size_t(text[open + 1] - '0'), first = open + 3;
    if (index >= args.size()) continue;
    std::string one = text.substr(first, bar - first), many = text.substr(bar + 1, close - bar - 1);
    // The length of the text changes here, but open still marks where the chosen form starts, so
    // the search can go on right behind it.
    text.replace(open, close + 1 - open, isSingular(args[index]) ? one : many);
  }
  return text;
}

// Hebrew and Arabic letters, and hardly any others, begin with these bytes.
static bool runsLeft(char byte) { return uint8_t(byte) >= 0xD6 && uint8_t(byte) <= 0xDF; }

// The format may be English or a translation; the steps are the same for both.
std::string Localization::Localize(std::string_view format, const List& args) {
  std::vector<std::string> texts;
  // An argument that has no text becomes an empty one. Leaving it out would move the later
  // arguments into the wrong places.
  for (const Value& arg : args) texts.push_back(arg.toText().value_or(""));
  // Without any, the caller wants the text as it is written.
  if (!args.empty()) tellUnfilled(format, args.size());
  // The forms are chosen while the text is still only the format. After the filling, braces and
  // bars inside a player's name could be taken for a form.
  std::string text = Utf8::Format(withForms(std::string(format), texts), texts);
  // The name with which a sentence begins must not turn it round.
  const bool beginsWithName = format.starts_with("{0}") && format != "{0}";
  // A reader takes the direction of a line from its first strong letter, so a Hebrew name in front
  // would turn an English sentence round. The invisible left-to-right mark goes before it. A
  // format that is nothing but "{0}" is left alone and keeps the direction of its argument.
  if (beginsWithName && std::ranges::any_of(text, runsLeft)) text.insert(0, "\u200E");
  return text;
}

// Walks both texts together, cutting off what has been matched. "Sent {0} to {1}." and "Sent Gem
// to Ann." give "Gem" and "Ann". The numbers in the places are not read: the results stand in the
// order of the format, and a place used twice gives two entries.
std::optional<List> Localization::ArgumentsOf(std::string_view format, std::string_view text) {
  List arguments;
  while (true) {
    const size_t place = format.find('{');
    if (!text.starts_with(format.substr(0, place))) return {};
    // Behind the last place the rest has to be equal in full, since starts_with alone would let
    // extra text at the end pass.
    if (place == format.npos) return text == format ? std::optional(arguments) : std::nullopt;
    text.remove_prefix(place);
    format.remove_prefix(format.find('}', place) + 1);
    const std::string_view next = format.substr(0, format.find('{'));
    // An argument ends where the following fixed piece first occurs, so one that contains this
    // piece is cut short. With nothing behind the place it takes all that is left.
    const size_t end = next.empty() ? text.size() : text.find(next);
    if (end == text.npos) return {};
    arguments.push_back(text.substr(0, end));
    text.remove_prefix(end);
  }
}

// Gives the English text, which still has to go through localized(). The map is built at the first
// call, and its views and pointers refer to literals that last as long as the program. A new
// constant needs an entry here too, or its name is unknown.
const char* Localization::ByName(std::string_view name) {
  static const std::unordered_map<std::string_view, const char*> texts{
      {"DAYS", DAYS},
      {"HOURS", HOURS},
      {"MINUTES", MINUTES},
      {"SECONDS", SECONDS},
      {"YEARS", YEARS},
      {"ONLINE_NOW", ONLINE_NOW},
      {"LAST_SEEN_AGO", LAST_SEEN_AGO},
      {"CURRENT_EVENT", CURRENT_EVENT},
      {"OPT_OUT", OPT_OUT},
      {"OPT_IN", OPT_IN},
      {"OPT_OUT_CONFIRM", OPT_OUT_CONFIRM},
      {"A_FORMER_MEMBER", A_FORMER_MEMBER},
      {"KICK_PLAYER_CONFIRM", KICK_PLAYER_CONFIRM},
      {"PROMOTE_PLAYER_CONFIRM", PROMOTE_PLAYER_CONFIRM},
      {"SELF_DEMOTE_WARNING", SELF_DEMOTE_WARNING},
      {"DEMOTE_PLAYER_CONFIRM", DEMOTE_PLAYER_CONFIRM},
      {"MEMBERS_COUNT", MEMBERS_COUNT},
      {"ALLIANCE_JOIN_ERROR", ALLIANCE_JOIN_ERROR},
      {"ALLIANCE_MEMBER_JOINED", ALLIANCE_MEMBER_JOINED},
      {"PURCHASE_AMOUNT_PROMPT", PURCHASE_AMOUNT_PROMPT},
      {"PURCHASE_SUCCESS", PURCHASE_SUCCESS},
      {"PURCHASE_FAIL", PURCHASE_FAIL},
      {"MESSAGE_REPORT", MESSAGE_REPORT},
      {"MESSAGE_BLOCK", MESSAGE_BLOCK},
      {"WOULD_LIKE_TO_REPORT", WOULD_LIKE_TO_REPORT},
      {"MESSAGE_OPEN_ATTACHMENT", MESSAGE_OPEN_ATTACHMENT},
      {"MESSAGE_BLOCKED", MESSAGE_BLOCKED},
      {"UNFRIEND_CONFIRM", UNFRIEND_CONFIRM},
      {"BLOCK_CONFIRM", BLOCK_CONFIRM},
      {"FB_GIFTS_TOO_MANY", FB_GIFTS_TOO_MANY},
      {"FB_GIFTS_ERROR", FB_GIFTS_ERROR},
      {"MESSAGE_REPORTED", MESSAGE_REPORTED},
      {"DAY_COUNT", DAY_COUNT},
      {"COLLECTED", COLLECTED},
      {"YOU_GOT", YOU_GOT},
      {"FROM", FROM},
      {"TIME_AGO", TIME_AGO},
      {"ALLIANCE_LEAVE_CONFIRM", ALLIANCE_LEAVE_CONFIRM},
      {"CHANGE_NAME", CHANGE_NAME},
      {"CHANGE_PUBLIC_DESCRIPTION", CHANGE_PUBLIC_DESCRIPTION},
      {"CHANGE_PRIVATE_NEWS", CHANGE_PRIVATE_NEWS},
      {"NAME_LENGTH_MIN_MAX", NAME_LENGTH_MIN_MAX},
      {"ALLIANCE_NAME_TAKEN", ALLIANCE_NAME_TAKEN},
      {"PASSCODE_RESET_CONFIRM", PASSCODE_RESET_CONFIRM},
      {"TOTAL_EVENTS_SCORE", TOTAL_EVENTS_SCORE},
      {"ALLIANCE_FINISH_POSITION_COUNT", ALLIANCE_FINISH_POSITION_COUNT},
      {"BONUS_CODE_EXPIRED", BONUS_CODE_EXPIRED},
      {"BONUS_CODE_CLAIMED", BONUS_CODE_CLAIMED},
      {"BONUS_CODE_ACCEPTED", BONUS_CODE_ACCEPTED},
      {"BONUS_CODE_INVALID", BONUS_CODE_INVALID},
      {"BONUS_CODE_ENTER", BONUS_CODE_ENTER},
      {"SELL_ITEMS_ERROR", SELL_ITEMS_ERROR},
      {"SELL_ITEMS_SUCCESS", SELL_ITEMS_SUCCESS},
      {"SELL_AMOUNT_MAX", SELL_AMOUNT_MAX},
      {"SELL_PRICE_PER_UNIT", SELL_PRICE_PER_UNIT},
      {"SELL_ITEM_DELAY", SELL_ITEM_DELAY},
      {"SELL_RULES_FLAT_FEE", SELL_RULES_FLAT_FEE},
      {"SELL_RULES_PER_UNIT", SELL_RULES_PER_UNIT},
      {"SELL_RULES_UNIT", SELL_RULES_UNIT},
      {"SENT_GIFT_TO", SENT_GIFT_TO},
      {"GIFTS_UNAVAILABLE", GIFTS_UNAVAILABLE},
      {"FB_GIFTS_CONNECT", FB_GIFTS_CONNECT},
      {"GIFT_REQUESTS_SENT_COUNT", GIFT_REQUESTS_SENT_COUNT},
      {"FB_GIFT_REQUEST", FB_GIFT_REQUEST},
      {"SELECTED_COUNT_TOTAL", SELECTED_COUNT_TOTAL},
      {"SELECTED_COUNT", SELECTED_COUNT},
      {"OKAY", OKAY},
      {"CANCEL", CANCEL},
      {"EMAIL_INVALID", EMAIL_INVALID},
      {"SENT", SENT},
      {"REFERRAL_SHARE", REFERRAL_SHARE},
      {"REFERRAL_ASK", REFERRAL_ASK},
      {"SENT_REQUESTS_COUNT", SENT_REQUESTS_COUNT},
      {"LONGEST_LOGIN_STREAK", LONGEST_LOGIN_STREAK},
      {"PLAYER_BLOCKED", PLAYER_BLOCKED},
      {"DAILY_RESET_TIME", DAILY_RESET_TIME},
      {"REPLY", REPLY},
      {"MESSAGE_ENTER_PROMPT", MESSAGE_ENTER_PROMPT},
      {"RECIPIENT_ENTER_PROMPT", RECIPIENT_ENTER_PROMPT},
      {"MESSAGE_SENT", MESSAGE_SENT},
      {"BANNED_REASON", BANNED_REASON},
      {"BANNED_PERMANENT", BANNED_PERMANENT},
      {"BAN_TIME_REMAINING", BAN_TIME_REMAINING},
      {"SUPPORT_ISSUE_PROMPT", SUPPORT_ISSUE_PROMPT},
      {"SUPPORT_SUBJECT_INVALID", SUPPORT_SUBJECT_INVALID},
      {"SUPPORT_SENT_SUCCESS", SUPPORT_SENT_SUCCESS},
      {"USER_ID", USER_ID},
      {"VERSION", VERSION},
      {"SET_NAME", SET_NAME},
      {"LANGUAGES_NONE", LANGUAGES_NONE},
      {"CHARACTER_MIN_MAX", CHARACTER_MIN_MAX},
      {"MOBILE_BONUS_RECEIVED", MOBILE_BONUS_RECEIVED},
      {"ACTION_CANNOT_AFFORD", ACTION_CANNOT_AFFORD},
      {"ACTION_CANNOT_AFFORD_ALT", ACTION_CANNOT_AFFORD_ALT},
      {"PUZZLE_PIECE_ASK", PUZZLE_PIECE_ASK},
      {"PUZZLE_PIECE_ASK_CONFIRM", PUZZLE_PIECE_ASK_CONFIRM},
      {"PUZZLE_FINISH_RANK", PUZZLE_FINISH_RANK},
      {"ASK", ASK},
      {"CLOSE", CLOSE},
      {"SEND_PIECE_CONFIRM", SEND_PIECE_CONFIRM},
      {"SEND_PIECE_CONFIRM_TO", SEND_PIECE_CONFIRM_TO},
      {"GIFT_SENT", GIFT_SENT},
      {"SALE_HAS_EXPIRED", SALE_HAS_EXPIRED},
      {"BUY_LIMIT", BUY_LIMIT},
      {"VACANT", VACANT},
      {"SALE_DEAL", SALE_DEAL},
      {"FAVORITES_INFO", FAVORITES_INFO},
      {"FAVORITE_SLOTS_FULL", FAVORITE_SLOTS_FULL},
      {"NUM_POINTS", NUM_POINTS},
      {"PLAYED_CURRENT_BOARD", PLAYED_CURRENT_BOARD},
      {"CLUB_WORD_LENGTH", CLUB_WORD_LENGTH},
      {"VIDEO_BECAME_UNAVAILABLE", VIDEO_BECAME_UNAVAILABLE},
      {"PLAY_CLUB_WORD", PLAY_CLUB_WORD},
      {"DRAW_CLUB_TILES", DRAW_CLUB_TILES},
      {"COMPLETE_CLUB_BOARD", COMPLETE_CLUB_BOARD},
      {"CLUB_PLAYED_TOAST", CLUB_PLAYED_TOAST},
      {"WORDS_PLAYED", WORDS_PLAYED},
      {"NO_WORDS_PLAYED", NO_WORDS_PLAYED},
      {"NUM_WORDS_PLAYED", NUM_WORDS_PLAYED},
      {"POINTS_TO_TIER", POINTS_TO_TIER},
      {"FIRST_PLACE", FIRST_PLACE},
      {"PLAYED_FORMER_MEMBER", PLAYED_FORMER_MEMBER},
      {"TILE_PLAYED_WHO", TILE_PLAYED_WHO},
      {"SALE_DISCOUNT", SALE_DISCOUNT},
      {"CONNECTION_ERROR", CONNECTION_ERROR},
      {"CATEGORY_COMPLETE", CATEGORY_COMPLETE},
      {"FILTERED_NAME_WARNING", FILTERED_NAME_WARNING},
      {"PURCHASE_RESTORE", PURCHASE_RESTORE},
      {"PURCHASE_RESTORE_FAILED", PURCHASE_RESTORE_FAILED},
      {"NOTIFICATION_OFF_CONFIRM", NOTIFICATION_OFF_CONFIRM},
      {"REGISTER_FOR_PUSH_NOTIFICATIONS", REGISTER_FOR_PUSH_NOTIFICATIONS},
      {"MISSING_SALES_PACKAGES", MISSING_SALES_PACKAGES},
  };
  // find() leaves the map as it is for an unknown name; the caller has to check for nullptr.
  auto found = texts.find(name);
  return found == texts.end() ? nullptr : found->second;
}
