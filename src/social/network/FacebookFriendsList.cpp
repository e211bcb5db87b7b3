/*
 * Asks the social network for the player's friends and pending requests, and turns its pages into
 * flat entries. FacebookFriendsList is built on FacebookHelpers::GetFriendsList, which collects
 * all pages through gatherPages and adds the picture and the installed flag. Results come through
 * callbacks, some of which run before the call returns. A request that fails looks like an empty
 * or shorter list, not like an error.
 */
#include "social/network/FacebookFriendsList.h"

#include <algorithm>

#include "core/assets/ImageHelpers.h"
#include "server/sign_in/Authentications.h"
#include "server/sign_in/PublishingEngine.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"

// The entries of all pages from this one on; a page that fails ends the list.
static void gatherPages(const std::string& list, FacebookHelpers::Answer answer, List gathered = {},
                        const std::string& after = "") {
  // The first page is "/me/friends?limit=500"; with the cursor "abc", the next one is the same
  // with "&after=abc" at its end.
  const std::string path = list + "?limit=500" + (after.empty() ? "" : "&after=" + after);
  Services::Get<SocialNetwork>().request(path, "GET", [=](const Value& page) mutable {
    for (const Value& entry : page["data"].list()) gathered.push_back(entry);
    const std::string cursor(page["paging"]["cursors"]["after"].text());
    // Any one of these ends the list: no data, no next page or no cursor. Without the cursor test,
    // the first page would be asked for again and again.
    if (page["data"].isNone() || page["paging"]["next"].isNone() || cursor.empty())
      return answer(gathered);
    gatherPages(list, answer, std::move(gathered), cursor);
  });
}

FacebookFriendsList::FacebookFriendsList(ListType listType,
                                         std::function<void(const std::vector<Friend>&)> ready) {
  auto named = [ready](const List& entries) {
    std::vector<Friend> friends;
    for (const Value& entry : entries) {
      const std::string name(entry["name"].text()), id = entry["id"].toText().value_or("");
      // Entries without a name or a usable id are left out.
      if (name.empty() || id.empty() || id == "0") continue;
      friends.push_back(
          {name, id, std::string(entry["picture"].text()), Friend::InstallStatus::Installed});
    }
    ready(friends);
  };
  if (listType == ListType::Invitable)
    named({});
  else
    FacebookHelpers::GetFriendsList(ListType::Installed, named);
}

bool FacebookFriendsList::HasFriendlistPermissions() {
  auto token = Services::Get<SocialNetwork>().token();
  // Without a token there is no sign-in, and so no permission.
  return token && std::ranges::count(token->permissions, "user_friends") > 0;
}

void FacebookFriendsList::RequestFriendListPermissions(Action afterLogin) {
  Services::Get<SocialNetwork>().signIn({"user_friends", "public_profile"}, std::move(afterLogin));
}

void FacebookHelpers::IsFriendsWithMe(const User& user, std::function<void(bool)> callback) {
  const std::string id = textForm(user.val("fb_id"));
  // Without a connection or a linked id the answer is no, given at once and without a request.
  if (!PublishingEngine::AuthenticationFacebook::Connected || id.empty() || id == "0")
    return callback(false);
  Services::Get<SocialNetwork>().request("/me/friends/" + id, "GET", [callback](const Value& page) {
    // The network lists the user here only if he is a friend, so an empty list means no; so does a
    // failed request.
    callback(!page["data"].list().empty());
  });
}

void FacebookHelpers::GetFriendsList(ListType listType, Answer callback) {
  if (listType == ListType::All) {
    // One list after the other: the installed friends come first in the result, and the callback
    // runs once, when both are there.
    return GetFriendsList(ListType::Installed, [callback](List all) {
      GetFriendsList(ListType::Invitable, [callback, all](const List& others) mutable {
        all.insert(all.end(), others.begin(), others.end());
        callback(all);
      });
    });
  }
  const bool installed = listType == ListType::Installed;
  gatherPages(
      installed ? "/me/friends" : "/me/invitable_friends", [callback, installed](List entries) {
        for (Value& entry : entries) {
          // An invitable friend brings the address of his picture along, nested in the entry; for
          // an installed one it is made from his id.
          const Value picture = installed
                                    ? Value(ImageHelpers::FacebookProfilePic(textForm(entry["id"])))
                                    : entry["picture"]["data"]["url"];
          entry.editMap().set("picture", picture);
          entry.editMap().set("installed", int(installed));
        }
        callback(entries);
      });
}

void FacebookHelpers::GetPendingRequests(Answer callback) {
  Services::Get<SocialNetwork>().request(
      "/me/apprequests?limit=100", "GET", [callback](const Value& page) {
        List requests;
        for (const Value& entry : page["data"].list()) {
          // A copy of the whole entry, so its own fields stay beside the flat ones that are added
          // for display.
          Map request = entry.map();
          request.set("send_name", entry["from"]["name"]);
          request.set("recipient_name", entry["to"]["name"]);
          request.set("sender_facebook_id", entry["from"]["id"]);
          request.set("picture", ImageHelpers::FacebookProfilePic(textForm(entry["from"]["id"])));
          requests.push_back(std::move(request));
        }
        callback(requests);
      });
}

void FacebookHelpers::DeleteRequest(const std::string& id) {
  // The answer is ignored, so a caller does not learn whether the request was deleted.
  Services::Get<SocialNetwork>().request("/" + id, "DELETE", [](const Value&) {});
}
