#pragma once
#include "data/rows/OstrandObject.h"

class Image;

// A club: the player's own or any other. Of another one only what its card shows is known.
class Alliance : public OstrandObject {
 public:
  static constexpr const char* ObjectType = "alliance";
  enum JoinRule { Open, WithPasscode, Closed };  // a closed one invites nobody either
  using OstrandObject::OstrandObject;

  std::string name() const;
  // What players write about a club stands as it is; what the game's own clubs say of themselves
  // has translations.
  static std::string InMyLanguage(const std::string& written);
  std::string description() const;
  int joinRules() const { return getInt("join_rules"); }
  std::string passcode() const;
  std::string descriptionPrivate() const;  // the news; "" when there are none
  int descriptionPrivateAuthor() const;
  int64_t descriptionPrivateTimestamp() const;
  bool hasUnseenNews() const;  // for the signed-in player

  int rank() const;                            // of the signed-in player; 0 for a stranger
  Held<TypeRow> rankPermissions() const;       // its row of "alliance_ranks", or none
  bool allows(std::string_view column) const;  // that row says 1
  int holdersOf(int rank) const;

  static std::string MembersText(const Value& count);  // "12/50 Members"
  std::string membersText() const { return MembersText(getRowSet("members").count()); }
  void loadAvatar(Image& image) const;

 private:
  Value ofMembers(std::string_view column) const;  // 0 when unknown

  static inline const ObjectClass<Alliance> _class;
};
