// Finding, founding, joining and leaving a club, and what its members write on it.
#include <algorithm>

#include "backend/Commands.h"
#include "backend/events/Standings.h"
#include "backend/people/Bond.h"
#include "backend/people/Club.h"
#include "backend/people/Inbox.h"
#include "backend/people/Spelling.h"
#include "backend/store/Ledger.h"
#include "backend/store/Samples.h"
#include "base/Json.h"
#include "base/Utf8.h"

namespace backend {
namespace {
// Founding and editing report the same finding about profane texts under different codes, so the
// two must not be swapped between foundClub and updateClub.
constexpr int ClubNameTaken = -2, EditProfane = -5, ClubFull = -7, FoundingProfane = -8;

// --- Looking at clubs ---

// Who has been put out meanwhile learns it here.
int syncClub(Call& call) {
  // Shown before the club is looked up: a player without one still gets this row, whose "alliance"
  // is what welcome() goes by.
  call.rows.show(call.mine("users"));
  call.rows.show(call.mine("personal"));  // it names the match that he may have begun elsewhere
  if (auto club = Club::Of(call)) club->showToMember();
  // Every arrival on the main screen asks this. So it also brings what another device of the player
  // may have earned, renewed or used up, before this one offers it again. What missions and
  // achievements count from comes before the counts, or they would seem to be fulfilled.
  for (const char* set :
       {"achievements", "missions", "ostrand_ml_relative", "stats", "currencies", "spells",
        "spell_packs", "letter_tiles", "collections", "collection_groups", "collection_pieces",
        "ad_placements", "sale_packages"})
    call.rows.showAll(player(call.user), set);
  // Not every letter is announced. Those that were read may be many.
  for (Row* letter : call.rows.all(player(call.user), "messages"))
    if (!letter->whole("read_time")) call.rows.show(*letter);
  return Done;
}

// A passcode is told only to someone who has searched for that very passcode.
int searchClubs(Call& call) {
  const std::string query = Utf8::Trim(call.text("query"));
  // A query that is some club's passcode replaces the search by name altogether, so the list then
  // holds that one club. Otherwise the id is 0 and the query is searched for as usual.
  const int64_t unlocked = Club::WithThePasscode(call.world, query);
  List results;
  for (int64_t id : unlocked ? std::vector{unlocked} : Club::Search(call.world, query)) {
    // value() throws when there is no club, so both ways of searching must yield only ids that
    // Find can load.
    const Club club = Club::Find(call.world, call.rows, id).value();
    Row& record = club.record();
    call.rows.show(record);
    Map entry{{"id", id},
              {"name", record["name"]},
              {"description", record["description"]},
              {"members", club.size()}};
    if (unlocked) entry.set("passcode", club.personal()["passcode"]);
    results.push_back(std::move(entry));
  }
  call.reply.set("results", std::move(results));
  return Done;
}

int viewClub(Call& call) {
  auto club = Club::Find(call.world, call.rows, call.whole("allianceId"));
  if (!club) return Refused;
  club->settleEvents();
  club->showCard();
  if (auto own = Club::Of(call))
    call.rows.showAll(own->owner(), "stats");  // the card compares them
  if (auto event = LiveEvent::Current(call.world.tables, LiveEvent::ClubBoard, call.now)) {
    // The place is looked up by score and not by club, so clubs with equal scores are told the
    // same one. Without an event the reply has no "rank" at all.
    const Standings standings(call.world, *event);
    const int64_t score = standings.scoreOf(club->id());
    call.reply.set("rank", Map{{"rank", standings.rankOf(score)}, {"score", score}});
  }
  return Done;
}

// --- Texts ---

bool fitsSetting(Call& call, const std::string& text, std::string_view longest) {
  // A limit that is absent or no number counts as 0, and then only an empty text fits.
  return int64_t(Utf8::Length(text)) <= call.world.tables.setting(longest).toLong().value_or(0);
}

bool isClubName(Call& call, const std::string& name) {
  const int64_t shortest = call.world.tables.setting("alliance_name_min").toLong().value_or(0);
  // The minimum is measured on what Spelling::Visible leaves of the name, the maximum on the name
  // as written. With a minimum of 0 the max() still demands 1, so a name of which nothing is
  // visible is turned down.
  return int64_t(Utf8::Length(Spelling::Visible(name))) >= std::max<int64_t>(1, shortest) &&
         fitsSetting(call, name, "alliance_name_max");
}

// Founding and editing share these checks and differ only in the field that carries the news. The
// texts are trimmed before anything is measured or compared, and callers should store these copies
// rather than the raw fields.
struct ClubTexts {
  ClubTexts(Call& call, std::string_view newsField)
      : name(Utf8::Trim(call.text("name"))),
        description(Utf8::Trim(call.text("description"))),
        news(Utf8::Trim(call.text(newsField))),
        fit(isClubName(call, name) && fitsSetting(call, description, "alliance_desc_public_max") &&
            fitsSetting(call, news, "alliance_desc_private_max")),
        profane(call.world.profanity.in(name + " " + description + " " + news) ||
                Spelling::Misleads(name)) {}

  // The order matters: members are initialized as they are declared, and fit and profane are
  // computed from the three texts, which must exist by then.
  const std::string name, description, news;
  const bool fit, profane;
};

// The author's own "alliance_news_seen" gets the same time as the news, so what he has just
// written is not newer than what he has seen.
void pinNews(Call& call, Club& club, const std::string& news) {
  club.personal().set("description_private", news).set("description_private_author", call.user);
  club.personal().set("description_private_timestamp", call.now);
  call.mine("personal").set("alliance_news_seen", call.now);
}

// --- Coming and going ---

int foundClub(Call& call) {
  const ClubTexts texts(call, "news");
  if (Club::Of(call) || !texts.fit) return Refused;
  if (texts.profane) return FoundingProfane;
  auto club = Club::Found(call.world, call.rows, texts.name, call.user);
  if (!club) return ClubNameTaken;
  if (!Ledger(call).charge(call.world.tables.setting("alliance_create_cost_ml"))) return Refused;
  club->record().set("description", texts.description);
  club->setJoinRule(call.whole("joinRules"));
  // Without this test a club founded with no news would still name an author and a time for it.
  if (!texts.news.empty()) pinNews(call, *club, texts.news);
  club->showToMember();
  return Done;
}

// The one way in for joining, invitations and computer players. The user need not be the caller:
// inviteToClub passes the guest. Whoever has a club already is refused before room is considered,
// which keeps a player in one club at a time.
int welcome(Call& call, Club& club, int64_t user) {
  if (call.rows.row(player(user), "users").whole("alliance")) return Refused;
  if (club.full()) return ClubFull;
  club.admit(user);
  club.log(Club::Entry::Joined, {{"user", user}});
  club.showToMember();
  return Done;
}

int joinClub(Call& call) {
  auto club = Club::Find(call.world, call.rows, call.whole("allianceId"));
  if (!club) return Refused;
  const bool open = club->record().whole("join_rules") == Club::Open;
  // It is not enough that the passcode fits some club: it must lead to the one asked for. An
  // unknown passcode gives 0, which matches no club, since "allianceId" starts at 1.
  if (!open && Club::WithThePasscode(call.world, call.text("passcode")) != club->id())
    return Refused;
  return welcome(call, *club, call.user);
}

int leaveClub(Call& call) {
  // Comes before the early return, so that a player who was put out already is shown his row too,
  // and not merely told that it is done.
  call.rows.show(call.mine("users"));
  auto club = Club::Of(call);
  if (!club) return Done;  // put out a moment before
  club->log(Club::Entry::Left, {{"user", call.user}});
  club->dismiss(call.user);
  return Done;
}

// --- Invitations. The letter is the key: it opens a club with a passcode too, once. ---

int64_t invitingClub(const Row& message) {
  // Yields 0 for a letter of another kind and for one already used. So a used invitation neither
  // opens the club again nor keeps the same host from sending a new one, say after the guest has
  // left.
  const Value metadata = Json::ReadOrNone(message.text("metadata"));
  const bool good = metadata["type"] == "allianceInvite" && !message.whole("used");
  return good ? metadata["allianceId"].toLong().value_or(0) : 0;
}

int inviteToClub(Call& call) {
  constexpr int64_t invitation = 3;  // of "message_templates"
  auto club = Club::Of(call);
  const int64_t guest = call.whole("whoId");
  const Bond bond = bondBetween(call.rows, call.user, guest);
  // The test for membership also stops a player from inviting himself, for he is in the club.
  if (!club || club->record().whole("join_rules") == Club::Closed || club->member(guest).exists())
    return Refused;
  if (!call.rows.row(player(guest), "users").exists() || bond == Bond::Blocked) return Refused;
  if (Samples::IsInhabitant(guest)) {  // he comes if he is free, and never says no
    // The code that welcome() returns is dropped on purpose of the rule above: if he has a club,
    // or this one is full, nobody joins and the host is still told Done.
    welcome(call, *club, guest);
    return Done;
  }

  // Asking twice leaves one letter. Only an unused invitation to this club from the same host
  // counts; one from another member does not stand in for it.
  for (const Row* message : call.rows.all(player(guest), "messages")) {
    if (invitingClub(*message) == club->id() && message->whole("sender") == call.user) return Done;
  }
  // Limits apply to strangers alone. The inbox is looked at first, so an invitation that fails
  // there never gets as far as keepsPace().
  if (bond == Bond::Strangers &&
      (Inbox::IsFullOfStrangers(call.rows, guest) || !call.keepsPace("invitation", 20, 30)))
    return Refused;
  const Value &host = call.mine("users")["name"], &name = club->record()["name"];
  // What is set here is read back later: invitingClub() needs "type" and "allianceId",
  // acceptInvitation() needs "sender". Renaming a key on one side only would make the letters
  // useless.
  Inbox::Deliver(call.rows, guest, invitation, {{"name", host}, {"club", name}})
      .set("sender", call.user)
      .set("sender_name", host)
      .set("metadata",
           Json::Write(Map{
               {"type", "allianceInvite"}, {"allianceId", club->id()}, {"allianceName", name}}));
  return Done;
}

int acceptInvitation(Call& call) {
  Row& message = call.mine("messages", std::to_string(call.whole("messageId")));
  auto club = Club::Find(call.world, call.rows, invitingClub(message));
  if (!club || club->record().whole("join_rules") == Club::Closed) return Refused;
  // An invitation lasts no longer than its sender's membership: once he has left or been put out,
  // his letters open nothing.
  if (!club->member(message.whole("sender")).exists()) return Refused;
  message.set("used", 1);
  return welcome(call, *club, call.user);
}

// --- Edits ---

// Writes the change into the club's history, if the player's rank allows it.
bool claimEdit(Call& call, Club& club, std::string_view right, Club::Entry entry, Map vars = {}) {
  // The right is the name of a column in the player's rank and must be 1. As success writes to the
  // history, callers should ask only when there is a change to make.
  if (club.rankOf(call.user)[right] != 1) return false;
  vars.set("by", call.user);
  club.log(entry, vars);
  return true;
}

// All four come with every edit. Only what differs needs a right.
int updateClub(Call& call) {
  // A member who may edit only the news sends the old name along, which equals the stored one and
  // so needs no right. The checks for length and profanity, however, cover all the texts, changed
  // or not.
  const ClubTexts texts(call, "descriptionPrivate");
  auto club = Club::Of(call);
  if (!club || !texts.fit) return Refused;
  if (texts.profane) return EditProfane;
  if (texts.name != club->record().text("name")) {
    if (!claimEdit(call, *club, "edit_name", Club::Entry::Renamed, {{"name", texts.name}}))
      return Refused;
    if (!club->rename(texts.name)) return ClubNameTaken;
  }
  if (texts.description != club->record().text("description")) {
    if (!claimEdit(call, *club, "edit_description", Club::Entry::Description)) return Refused;
    club->record().set("description", texts.description);
  }
  if (texts.news != club->personal().text("description_private")) {
    if (!claimEdit(call, *club, "edit_news", Club::Entry::News)) return Refused;
    pinNews(call, *club, texts.news);
  }
  if (call.whole("joinRules") != club->record().whole("join_rules")) {
    if (!claimEdit(call, *club, "edit_join_rules", Club::Entry::JoinRules)) return Refused;
    club->setJoinRule(call.whole("joinRules"));
  }
  // Answers as a plain sync does, so the editor's screen gets the club with its changes.
  return syncClub(call);
}

int resetPasscode(Call& call) {
  auto club = Club::Of(call);
  if (!club || !claimEdit(call, *club, "reset_passcode", Club::Entry::Passcode)) return Refused;
  club->renewPasscode();
  return syncClub(call);
}

int chooseEmblem(Call& call) {
  auto club = Club::Of(call);
  const int64_t emblem = call.whole("allianceAvatarType");
  // An unknown emblem has to be refused before claimEdit(), which would otherwise note a change in
  // the history.
  if (!club || call.world.tables.row("alliance_avatars", emblem).empty()) return Refused;
  if (!claimEdit(call, *club, "edit_avatar", Club::Entry::Avatar)) return Refused;
  // This column holds either the number of an emblem, written as text, or the path that
  // uploadEmblem() stores. Readers have to tell the two apart.
  club->record().set("image", std::to_string(emblem));
  return syncClub(call);
}

int uploadEmblem(Call& call) {
  auto club = Club::Of(call);
  if (!club || !claimEdit(call, *club, "edit_avatar", Club::Entry::Avatar)) return Refused;
  auto path = call.keepPicture("club" + std::to_string(club->id()), club->record().text("image"));
  if (!path) return Refused;
  club->record().set("image", *path);
  return syncClub(call);
}

// Touches only the player's own row and nothing of the club, which is why it does not ask whether
// he has one.
int noteForClub(Call& call, std::string_view column, int64_t value) {
  call.mine("personal").set(column, value);
  return Done;
}

// Founding and editing share these fields. Their fixed bounds stand beside the limits from the
// settings, which ClubTexts applies.
constexpr Field clubName = line("name", 100), clubDescription = text("description", 1000);
constexpr Field joinRule = whole("joinRules", Club::Open, Club::Closed);

const Commands clubs{
    {"AllianceSync", {}, syncClub, Command::Look},
    {"AllianceCheckUpdate", {}, syncClub, Command::Look},
    {"AllianceSearch", {line("query", 100)}, searchClubs},
    {"AllianceQuickView", {whole("allianceId", 1)}, viewClub, Command::Look},
    {"AllianceCreate", {clubName, clubDescription, text("news", 1000), joinRule}, foundClub},
    {"AllianceJoin", {whole("allianceId", 1), line("passcode", 100)}, joinClub},
    {"AllianceLeave", {}, leaveClub},
    {"AllianceInvite", {whole("whoId", 1)}, inviteToClub},
    {"AllianceInviteAccept", {whole("messageId", 1)}, acceptInvitation},
    {"AllianceUpdateInfo",
     {clubName, clubDescription, text("descriptionPrivate", 1000), joinRule},
     updateClub},
    {"AlliancePasscodeReset", {}, resetPasscode},
    {"AllianceAvatarSet", {whole("allianceAvatarType", 1)}, chooseEmblem},
    {"AllianceAvatarUpload", {}, uploadEmblem},
    {"AllianceSeenNews",
     {},
     [](Call& call) { return noteForClub(call, "alliance_news_seen", call.now); }},
    {"ClubReset", {}, [](Call& call) { return noteForClub(call, "club_board_seen", 0); }},
};
}  // namespace
}  // namespace backend
