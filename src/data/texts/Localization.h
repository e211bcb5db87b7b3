/*
 * Holds the fixed English texts of the interface as constants and declares the calls that
 * translate and fill them. The English wording is also the key under which a translation is looked
 * up, so changing a letter, space or mark here loses the translation until the key in the table
 * changes with it. A constant goes to localized() to be shown in the player's language, or to
 * Localize() to be filled as it stands, with the arguments in the order of the place numbers. A
 * name that arrives as data goes through ByName() first.
 */
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "base/Value.h"

// A text of the game in the player's language, its places {0}, {1} ... filled: every text that the
// code shows goes through here, written in English, and backend/data/texts/ has its translation.
// Without one it stays English.
// "{0} {0:letter|letters}" takes the form that goes with argument 0. Say it when it is shown: the
// language may change.
std::string localized(std::string_view english, const List& args = {});

// The fixed texts of the interface, in English. Localize() fills the places {0}, {1} ...
class Localization {
 public:
  // A text that lacks an argument comes back unfilled.
  static std::string Localize(std::string_view format, const List& args);
  // What stands in the places of a text that was made from this format; none for any other text.
  // The places have to be in order, with something between them.
  static std::optional<List> ArgumentsOf(std::string_view format, std::string_view text);
  // The name is that of the constant, in the same capitals, and the answer is its English text.
  // Unknown names give nullptr, which must not be passed on as a text.
  static const char* ByName(std::string_view name);  // "OKAY"; none for an unknown name

  // The bare words for units of time have no place for a number; the caller puts the two together.
  static constexpr const char* DAYS = "days";
  static constexpr const char* HOURS = "hours";
  static constexpr const char* MINUTES = "minutes";
  static constexpr const char* SECONDS = "seconds";
  static constexpr const char* YEARS = "years";
  static constexpr const char* ONLINE_NOW = "Online Now!";
  // The argument is a whole span of time with its unit, such as "3 days", because the text names
  // no unit.
  static constexpr const char* LAST_SEEN_AGO = "Last Seen {0} Ago";
  static constexpr const char* CURRENT_EVENT = "Current Event";
  static constexpr const char* OPT_OUT = "Opt Out";
  static constexpr const char* OPT_IN = "Opt In";
  // Neighbouring literals are joined into one text with nothing between them, so the space at the
  // end of a piece is what keeps the words apart.
  static constexpr const char* OPT_OUT_CONFIRM =
      "Are you sure you want to opt out of the Terms of Service? This will prevent you from "
      "accessing this game.";
  static constexpr const char* A_FORMER_MEMBER = "A former member";
  // One argument fills both places, so the name is given once. ArgumentsOf() would give it back
  // twice, once for each place.
  static constexpr const char* KICK_PLAYER_CONFIRM =
      "Do you want to remove {0} from the club?\n\n{0} loses the rank, and the share of this "
      "week's prize.";
  static constexpr const char* PROMOTE_PLAYER_CONFIRM =
      "Are you sure you want to promote player {0}?";
  // Here the argument is the rank that gets lost, not a player as in the texts beside it.
  static constexpr const char* SELF_DEMOTE_WARNING =
      "WARNING!! This will cause you to lose the rank of {0}!";
  static constexpr const char* DEMOTE_PLAYER_CONFIRM =
      "Are you sure you want to demote player {0}?";
  // First the number there is, then the most there can be: "3" and "50" give "3/50 Members".
  static constexpr const char* MEMBERS_COUNT = "{0}/{1} Members";
  static constexpr const char* ALLIANCE_JOIN_ERROR =
      "Unable to join this club, please try another one.";
  static constexpr const char* ALLIANCE_MEMBER_JOINED = "{0} has joined the club!";
  static constexpr const char* PURCHASE_AMOUNT_PROMPT =
      "Please enter the number of this item you want to buy";
  // The amount comes first, then the item. Only a space parts them, so ArgumentsOf() needs an
  // amount without spaces: "3 Power Ups" is read as "3" and "Power Ups".
  static constexpr const char* PURCHASE_SUCCESS = "You were able to buy {0} {1}.";
  static constexpr const char* PURCHASE_FAIL =
      "There was an issue trying to complete this purchase.";
  static constexpr const char* MESSAGE_REPORT = "Would like to report this message?";
  static constexpr const char* MESSAGE_BLOCK =
      "Would you like to block this user from sending further any messages?";
  static constexpr const char* WOULD_LIKE_TO_REPORT = "MESSAGE_BLOCK_AND_REPORT";
  static constexpr const char* MESSAGE_OPEN_ATTACHMENT = "You should open the attachment first!";
  static constexpr const char* MESSAGE_BLOCKED = "This sender has been blocked.";
  static constexpr const char* UNFRIEND_CONFIRM = "Are you sure you want to unfriend {0}?";
  // As in KICK_PLAYER_CONFIRM, one name fills both places.
  static constexpr const char* BLOCK_CONFIRM =
      "Do you want to block {0}?\n\nNothing that {0} writes will reach you any more.";
  static constexpr const char* FB_GIFTS_TOO_MANY = "Too many gifts from this friend today.";
  static constexpr const char* FB_GIFTS_ERROR = "Something went wrong! Try again later.";
  static constexpr const char* MESSAGE_REPORTED = "Message has been reported.";
  static constexpr const char* DAY_COUNT = "Day {0}";
  static constexpr const char* COLLECTED = "You Collected {0}";
  // There is no place here, so whatever was received is shown beside the text and not inside it.
  static constexpr const char* YOU_GOT = "You got";
  // Nothing but the argument. Localize() adds no direction mark to this format, and ArgumentsOf()
  // matches any text with it.
  static constexpr const char* FROM = "{0}";
  // Like LAST_SEEN_AGO, this wants a span that already names its unit.
  static constexpr const char* TIME_AGO = "{0} Ago";
  static constexpr const char* ALLIANCE_LEAVE_CONFIRM =
      "Do you want to leave your club?\n\nYou lose your rank, and your share of this week's prize.";
  static constexpr const char* CHANGE_NAME = "Change Name";
  static constexpr const char* CHANGE_PUBLIC_DESCRIPTION = "Change Description";
  static constexpr const char* CHANGE_PRIVATE_NEWS = "Change News";
  // The lower limit goes first, then the upper one.
  static constexpr const char* NAME_LENGTH_MIN_MAX =
      "Please enter a name between {0} and {1} characters";
  static constexpr const char* ALLIANCE_NAME_TAKEN = "This club name has already been taken!";
  static constexpr const char* PASSCODE_RESET_CONFIRM = "Reset passcode?";
  static constexpr const char* TOTAL_EVENTS_SCORE = "Total Events Score";
  // The player, the position and the number of times, in this order. The last two are parted by a
  // single space, so a position with a space in it would be read back wrongly by ArgumentsOf().
  static constexpr const char* ALLIANCE_FINISH_POSITION_COUNT =
      "{0} has finished in {1} {2} times.";
  static constexpr const char* BONUS_CODE_EXPIRED = "Bonus code has expired.";
  static constexpr const char* BONUS_CODE_CLAIMED = "You have already claimed this code";
  static constexpr const char* BONUS_CODE_ACCEPTED = "Code Accepted!";
  static constexpr const char* BONUS_CODE_INVALID = "Invalid bonus code.";
  static constexpr const char* BONUS_CODE_ENTER = "Please enter a code.";
  static constexpr const char* SELL_ITEMS_ERROR = "Could not sell these items, please try again.";
  static constexpr const char* SELL_ITEMS_SUCCESS = "It's will appear on the market soon!";
  // The argument is the largest amount that is allowed. The colon belongs to the text and to its
  // key.
  static constexpr const char* SELL_AMOUNT_MAX = "Sell Amount (Max {0}):";
  // Here the argument is a lower limit, unlike in SELL_AMOUNT_MAX.
  static constexpr const char* SELL_PRICE_PER_UNIT = "Sell Price (Per Unit, Min {0}):";
  // The argument is a span of time together with its unit.
  static constexpr const char* SELL_ITEM_DELAY =
      "It will take up to {0} for items to appear on the market";
  static constexpr const char* SELL_RULES_FLAT_FEE = "Flat Fee";
  static constexpr const char* SELL_RULES_PER_UNIT = "Per Unit";
  static constexpr const char* SELL_RULES_UNIT = "Unit";
  // The gift first, then the one who gets it; GIFT_SENT keeps the same order.
  static constexpr const char* SENT_GIFT_TO = "Sent {0} to {1}.";
  static constexpr const char* GIFTS_UNAVAILABLE =
      "Gifts are not available, please try again later.";
  static constexpr const char* FB_GIFTS_CONNECT =
      "You must be connected to Facebook to send and receive gifts, connect now?";
  static constexpr const char* GIFT_REQUESTS_SENT_COUNT = "{0} Gift Requests Sent!";
  static constexpr const char* FB_GIFT_REQUEST = "Help me out with a free gift in {0}!";
  // How many are selected, then out of how many. SELECTED_COUNT is for lists without a total and
  // takes one argument.
  static constexpr const char* SELECTED_COUNT_TOTAL = "Selected: {0}/{1}";
  static constexpr const char* SELECTED_COUNT = "{0} selected";
  static constexpr const char* OKAY = "Okay";
  static constexpr const char* CANCEL = "Cancel";
  static constexpr const char* EMAIL_INVALID = "Please enter a valid email";
  static constexpr const char* SENT = "Sent!";
  // Two arguments with just a space between them; ArgumentsOf() would end the first one at its
  // first space.
  static constexpr const char* REFERRAL_SHARE = "Play with me! Try {0} {1}";
  static constexpr const char* REFERRAL_ASK = "Come and play {0} with me!";
  static constexpr const char* SENT_REQUESTS_COUNT = "Sent {0} requests";
  static constexpr const char* LONGEST_LOGIN_STREAK = "Login Streak (Days)";
  static constexpr const char* PLAYER_BLOCKED = "Player has been blocked";
  static constexpr const char* DAILY_RESET_TIME = "Daily Reset In: {0}";
  // Each use puts one more "RE: " in front. ArgumentsOf() takes off one: "RE: RE: Hello" gives
  // "RE: Hello".
  static constexpr const char* REPLY = "RE: {0}";
  static constexpr const char* MESSAGE_ENTER_PROMPT = "Please enter a message!";
  static constexpr const char* RECIPIENT_ENTER_PROMPT = "Please select a recipient.";
  static constexpr const char* MESSAGE_SENT = "Message Sent!";
  // The reason is put in as it comes and is not translated on the way, so it has to be in the
  // player's language already.
  static constexpr const char* BANNED_REASON = "You have been banned for: {0}";
  static constexpr const char* BANNED_PERMANENT = "You have been permanently banned.";
  // The time is appended by the caller. The space at the end parts the two and is also part of the
  // key, so a key without it would not be found.
  static constexpr const char* BAN_TIME_REMAINING = "Your ban will be lifted in: ";
  static constexpr const char* SUPPORT_ISSUE_PROMPT = "Please select an issue type.";
  // The least length of the subject comes first, then that of the message. The wording
  // "character(s)" fits any number, so no plural form is needed.
  static constexpr const char* SUPPORT_SUBJECT_INVALID =
      "Your subject should contains at least {0} character(s) and message should contain at least "
      "{1} character(s).";
  static constexpr const char* SUPPORT_SENT_SUCCESS = "Sent!\n\nWe'll get back to you soon!";
  static constexpr const char* USER_ID = "User ID: {0}";
  // Three arguments, which ArgumentsOf() can read back as long as none of the first two contains a
  // dot: "Version: 1.2.3" gives "1", "2" and "3".
  static constexpr const char* VERSION = "Version: {0}.{1}.{2}";
  static constexpr const char* SET_NAME = "Set Name";
  static constexpr const char* LANGUAGES_NONE = "More languages coming soon!";
  // The lower limit, then the upper one, as in NAME_LENGTH_MIN_MAX, but worded for any text and
  // not just a name.
  static constexpr const char* CHARACTER_MIN_MAX =
      "This text must be between {0} and {1} characters.";
  static constexpr const char* MOBILE_BONUS_RECEIVED = "Mobile bonus received!";
  static constexpr const char* ACTION_CANNOT_AFFORD = "You cannot afford this action.";
  // The argument names what the player can pay with instead. ACTION_CANNOT_AFFORD is the text for
  // when there is no such offer.
  static constexpr const char* ACTION_CANNOT_AFFORD_ALT =
      "You cannot afford this action, would you like to complete this action using {0}?";
  static constexpr const char* PUZZLE_PIECE_ASK = "I need these puzzle pieces!";
  static constexpr const char* PUZZLE_PIECE_ASK_CONFIRM =
      "Ask your club for missing puzzle pieces?";
  // Four arguments: the player, the rank, the points and the days. The plus sign is in the text,
  // so the points come without one.
  static constexpr const char* PUZZLE_FINISH_RANK =
      "{0} finished the puzzle ranked {1}. +{2} Club Points for a {3} day streak!";
  static constexpr const char* ASK = "Ask";
  static constexpr const char* CLOSE = "Close";
  static constexpr const char* SEND_PIECE_CONFIRM = "Send this piece to a friend?";
  static constexpr const char* SEND_PIECE_CONFIRM_TO = "Send this piece to {0}?";
  static constexpr const char* GIFT_SENT = "{0} sent to {1}.";
  static constexpr const char* SALE_HAS_EXPIRED = "This sale has expired, sorry.";
  static constexpr const char* BUY_LIMIT = "You've reached the buy limit for this sale!";
  static constexpr const char* VACANT = "No leader";
  static constexpr const char* SALE_DEAL = "Deal {0}/{1}";
  // The pieces form one sentence, and the breaks between them do not show.
  static constexpr const char* FAVORITES_INFO =
      "Favorited spells are more likely to be dealt to your hand during a match. You can pick up "
      "to {0} favorited "
      "spells.";
  // Takes the same limit as FAVORITES_INFO.
  static constexpr const char* FAVORITE_SLOTS_FULL =
      "Too many favorites! You can pick up to {0} favorited spells.";
  static constexpr const char* NUM_POINTS = "{0} Points";
  static constexpr const char* PLAYED_CURRENT_BOARD = "{0} has played on the current club board.";
  // The argument is the shortest length that is allowed.
  static constexpr const char* CLUB_WORD_LENGTH =
      "Words played on Club Boards must be at least {0} letters long.";
  static constexpr const char* VIDEO_BECAME_UNAVAILABLE = "This video is no longer available";
  // The plus sign behind the place means "or more", so "5" reads as "5+ letter word".
  static constexpr const char* PLAY_CLUB_WORD = "Earn coins by playing a {0}+ letter word";
  static constexpr const char* DRAW_CLUB_TILES = "Start by drawing {0} Club Tiles.";
  // The argument is the number of points the club earns, not the number of tiles.
  static constexpr const char* COMPLETE_CLUB_BOARD =
      "Complete a Club Board by playing the maximum number of Club Tiles for your board. "
      "Completing a board gives your "
      "club a fresh board to play on and earns your club {0} Club Points";
  // The backslashes are only for C++. The text, and so the key of its translation, has plain
  // quotation marks around the word.
  static constexpr const char* CLUB_PLAYED_TOAST = "{0} played \"{1}\"";
  static constexpr const char* WORDS_PLAYED = "{0} Words";
  static constexpr const char* NO_WORDS_PLAYED = "No Words Played";
  static constexpr const char* NUM_WORDS_PLAYED = "{0} Words Played";
  static constexpr const char* POINTS_TO_TIER = "{0} to {1}";
  static constexpr const char* FIRST_PLACE = "In 1st Place";
  static constexpr const char* PLAYED_FORMER_MEMBER =
      "This tile was played by a former club member.";
  static constexpr const char* TILE_PLAYED_WHO = "This tile was played by {0}";
  // The percent sign is an ordinary character here and has no meaning for the filling, so the
  // argument is the bare number.
  static constexpr const char* SALE_DISCOUNT = "%{0} OFF";
  static constexpr const char* CONNECTION_ERROR =
      "Could not connect to the server. Check you internet connection and retry.";
  static constexpr const char* CATEGORY_COMPLETE = "Category Complete!";
  static constexpr const char* FILTERED_NAME_WARNING =
      "The text provided cannot be accepted because it contains profanities.";
  static constexpr const char* PURCHASE_RESTORE = "Your purchase has been successfully restored.";
  static constexpr const char* PURCHASE_RESTORE_FAILED =
      "We could not restore any purchases at this time.";
  static constexpr const char* NOTIFICATION_OFF_CONFIRM =
      "By turning off notifications you will not receive FREE Power Ups, are you sure?";
  static constexpr const char* REGISTER_FOR_PUSH_NOTIFICATIONS =
      "Register for push notifications and you will receive an instant bonus plus a bonus every "
      "day!";
  static constexpr const char* MISSING_SALES_PACKAGES =
      "We have provided you with your sales package! Claim it now!";
};
