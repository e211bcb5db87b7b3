#pragma once

#include <functional>
#include <vector>

#include "core/root/User.h"

// The player's friends on the social network.
class FacebookFriendsList {
 public:
  enum class ListType { All, Invitable, Installed };
  struct Friend {
    enum class InstallStatus { NotInstalled, Installed };

    Map asDictionary() const { return {{"name", name}, {"id", id}, {"picture", picture}}; }

    std::string name, id, picture;
    InstallStatus installStatus;
  };

  // Answers once. The network names only those who play, so there is nobody invitable.
  FacebookFriendsList(ListType listType, std::function<void(const std::vector<Friend>&)> ready);

  static bool HasFriendlistPermissions();
  static void RequestFriendListPermissions(Action afterLogin);
};

// What else is asked of the social network. Lists are of maps, ready to be shown.
class FacebookHelpers {
 public:
  using ListType = FacebookFriendsList::ListType;
  using Answer = std::function<void(const List& entries)>;

  static void IsFriendsWithMe(const User& user, std::function<void(bool)> callback);
  static void GetFriendsList(ListType listType, Answer callback);
  static void GetPendingRequests(Answer callback);
  static void DeleteRequest(const std::string& id);
};
