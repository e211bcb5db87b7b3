/*
 * Turns one entry of a club's history into a line of chat markup. The entry's "body" selects a
 * sentence form from "activity_log", and its "vars" are JSON with the values to fill in. The form
 * is cut at its braces first, and the variables are filled within each piece; what comes out
 * between braces is a user id, which is looked up among the club's members. The line goes back
 * into the source as "message", behind its time.
 */
#include "social/clubs/ChickletActivityLog.h"

#include <cctype>
#include <functional>

#include "base/Json.h"
#include "core/helpers/FormatHelpers.h"
#include "data/rows/OstrandObject.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "social/chat/ChatMarkup.h"

void ChickletActivityLog::describe(Class<ChickletActivityLog>&) {}

// What is put in is not looked at again. A mark without its partner counts as outside.
static std::string replaceBetween(const std::string& text, char open, char close,
                                  const auto& inside, const auto& outside) {
  // Here done marks the end of what has been copied. For "a%b%c" the loop adds outside("a") and
  // inside("b"), and the return adds outside("c").
  std::string result;
  size_t done = 0;
  for (size_t from; (from = text.find(open, done)) != std::string::npos;) {
    const size_t to = text.find(close, from + 1);
    if (to == std::string::npos) break;
    result +=
        outside(text.substr(done, from - done)) + inside(text.substr(from + 1, to - from - 1));
    done = to + 1;
  }
  return result + outside(text.substr(done));
}

// A rank without an entry in the map, such as 1, keeps its plain name, and an unknown one gives an
// empty text.
static std::string colouredRank(const Value& id) {
  static const std::map<int, const char*> colours{{2, "#04c938"}, {3, "#f2ea00"}, {4, "#FFB3C1"}};
  auto rank = TypeSelect::Select("alliance_ranks", id);
  if (!rank) return "";
  auto colour = colours.find(rank->id());
  const std::string name = rank->getString("name");
  return colour == colours.end() ? name : ChatMarkup::Coloured(colour->second, name);
}

// The form of an entry has variables between % and members between braces: "{%by%} named the club
// \"%name%\"."
Held<TieInDataSource> ChickletActivityLog::process(Held<TieInDataSource> source) {
  const OstrandRow& entry = *source->ostrandRow();
  const Value vars = Json::ReadOrNone(entry.getString("vars"));
  auto kind = TypeSelect::Select("activity_log", entry["body"]);

  // The tests go from the special to the general: a missing variable is empty, a map holds a text
  // by language, and a name that starts with "rank" holds the id of a rank. The other values may
  // contain what players wrote, so they are escaped before they join the markup.
  auto variable = [&](const std::string& name) {
    if (vars[name].isNone()) return std::string();
    if (vars[name].isMap()) return Text::Escape(LocalizationLoader::InMyLanguage(vars[name].map()));
    return name.starts_with("rank") ? colouredRank(vars[name]) : Text::Escape(textForm(vars[name]));
  };
  auto filled = [&](const std::string& part) {
    return replaceBetween(part, '%', '%', variable, std::identity());
  };
  const std::string form = kind ? kind->getString("body") : "";
  // The first member uses this up through std::exchange. In "{%by%} removed {%who%}" a former
  // member keeps the capital letter in the first place and loses it in the second.
  bool begins = form.starts_with('{');  // the sentence, with a member
  auto member = [&](const std::string& part) -> std::string {
    const bool isFirst = std::exchange(begins, false);
    const std::string userId = filled(part);
    auto row = entry.rowSet().ostrandObject().getRowSet("members").get(userId);
    if (!row) {
      std::string former = localized(Localization::A_FORMER_MEMBER);
      // The cast is needed because std::tolower is undefined for a negative char. Only the first
      // byte changes.
      if (!isFirst) former.front() = char(std::tolower(static_cast<unsigned char>(former.front())));
      return former;
    }
    return ChatMarkup::Player(userId, Text::Escape(row->getString("name")));
  };
  // Only the braces of the form name members, not those that a player has written into a variable.
  const std::string text = replaceBetween(form, '{', '}', member, filled);
  const std::string time = "[" + FormatHelpers::getTimeStamp(entry.getDouble("time")) + "]";
  source->set("message", ChatMarkup::Coloured(ChatMarkup::OfOthers, time) + " " + text);
  return source;
}
