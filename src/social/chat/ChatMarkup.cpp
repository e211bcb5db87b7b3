/*
 * Turns a chat message into a line of rich text and reads piece links back from it. Line cuts,
 * translates and escapes the message and makes the writer's label a link to his id; in messages of
 * others, puzzleMatch also links the pieces found in spares. PieceOf takes apart what puzzleMatch
 * has joined, so the two must agree on the form of the link.
 */
#include "social/chat/ChatMarkup.h"

#include <cctype>

#include "base/Numbers.h"
#include "base/Utf8.h"
#include "core/helpers/FormatHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/ui/Text.h"

static std::string linked(const std::string& id, const std::string& text) {
  return "<link=\"" + id + "\">" + text + "</link>";
}

// A piece is named by its column, a letter, and its row: "A1" to "C3".
static int upperLetter(char c) { return std::toupper(static_cast<unsigned char>(c)); }
// Counts along the rows of three from 0: A1 is 0, B2 is 1 + 3 * 1 = 4, and C3 is 8. Small letters
// give the same numbers.
static int pieceIndex(char letter, char digit) {
  return upperLetter(letter) - 'A' + 3 * (digit - '1');
}

static bool namesPiece(char letter, char digit, char lastLetter, char firstDigit, char lastDigit) {
  const int column = upperLetter(letter);
  return column >= 'A' && column <= lastLetter && digit >= firstDigit && digit <= lastDigit;
}

std::string ChatMarkup::Coloured(const std::string& colour, const std::string& text) {
  return "<color=" + colour + ">" + text + "</color>";
}

std::string ChatMarkup::Player(const std::string& userId, const std::string& label) {
  return Coloured(userId == Game::Me->id() ? OfMe : OfOthers, linked(userId, label));
}

// What the devices of a club tell each other is in English, so that every reader gets it in his own
// language.
static std::string translated(const std::string& news) {
  for (const char* format :
       {Localization::ALLIANCE_MEMBER_JOINED, Localization::PUZZLE_FINISH_RANK}) {
    // Gives the arguments if the news fits this format; the first format that fits is used, and
    // news that fits none stays as it came.
    auto arguments = Localization::ArgumentsOf(format, news);
    if (!arguments) continue;
    for (size_t i = 1; i < arguments->size(); ++i)  // behind the player's name
      if (auto number = (*arguments)[i].toLong()) (*arguments)[i] = Numbers::Grouped(*number);
    return localized(format, *arguments);
  }
  return news;
}

// What a member's device asks for him comes in English, too.
static std::string withOwnWords(const std::string& message) {
  constexpr std::string_view ask = Localization::PUZZLE_PIECE_ASK;
  return message.starts_with(ask) ? localized(ask) + message.substr(ask.size()) : message;
}

std::string ChatMarkup::Line(const SocketManager::Quote& quote, const std::set<int>& spares) {
  constexpr size_t longestName = 32, longestMessage = 500;
  const std::string writer = std::to_string(quote.info["user_id"].toLong().value_or(0));
  // The cut comes before escaping and before any tags are added, so the limit can't split one of
  // them.
  const std::string message = Utf8::Cut(quote.message(), longestMessage);
  if (quote.messageType() == SocketManager::MessageType::System) {
    const std::string news = Text::Escape(translated(message));
    // A writer of 0, which also stands in for a missing id, has no card to open, so such news gets
    // no link.
    return Coloured("#FFFF00", writer == "0" ? news : linked(writer, news)) + " ";
  }

  const std::string said = withOwnWords(message);
  const bool developer = quote.info["flags"].toInt().value_or(0) & 1;
  const std::string label = std::string(developer ? "<sprite=tarnwellLogo> " : "") + "[" +
                            FormatHelpers::getTimeStamp(double(quote.time())) + "][" +
                            Text::Escape(Utf8::Cut(quote.from(), longestName)) + "]";
  // puzzleMatch escapes the text itself, piece by piece, so it must be given the raw message.
  // One's own messages get no piece links.
  return Player(writer, label) + " " +
         (writer == Game::Me->id() ? Text::Escape(said) : puzzleMatch(said, writer, spares));
}

// A name counts only between spaces and the like: "b2", but not "ab2".
std::string ChatMarkup::puzzleMatch(const std::string& message, const std::string& writer,
                                    const std::set<int>& spares) {
  // For a name at the very start, at - 1 wraps round to the largest size_t; that lies past the end
  // and so reads as a space.
  auto joins = [&](size_t at, char bracket) {
    const char c = at < message.size() ? message[at] : ' ';
    return std::isalnum(static_cast<unsigned char>(c)) || c == '"' || c == bracket;
  };
  std::string result;
  size_t done = 0;
  for (size_t at = 0; at + 1 < message.size(); ++at) {
    if (!namesPiece(message[at], message[at + 1], 'C', '1', '3')) continue;
    // Before the first letter there is nothing to join.
    if (joins(at - 1, '>') || joins(at + 2, '<')) continue;
    if (!spares.contains(pieceIndex(message[at], message[at + 1]))) continue;
    const std::string name = message.substr(at, 2);
    // done marks the end of what has been copied. In "need b2 now" with 4 in spares, "need " is
    // escaped and added, then the link, and " now" follows after the loop.
    result += Text::Escape(message.substr(done, at - done));
    result += Coloured("#00ba2b", linked(name + "|" + writer, "<u>" + name + "</u>"));
    done = at + 2;
  }
  return result + Text::Escape(message.substr(done));
}

// "b2|77": player 77 has asked for B2.
std::optional<ChatMarkup::PieceLink> ChatMarkup::PieceOf(const std::string& linkId) {
  // The length is tested first, as the next tests read the first three characters. A plain user id
  // fails here and gives no piece.
  if (linkId.size() < 3 || linkId[2] != '|' || !namesPiece(linkId[0], linkId[1], 'E', '0', '4'))
    return {};
  return PieceLink{pieceIndex(linkId[0], linkId[1]), linkId.substr(3)};
}
