#pragma once

#include <functional>
#include <vector>

#include "core/dialogs/MonoModal.h"
#include "core/root/User.h"
#include "data/Forward.h"
#include "social/clubs/Alliance.h"

class MonoTray;
class Text;

// Friends, club members and friends of the network in one list: to look after, or to choose from.
class ModalFriends : public MonoModal {
  DESCRIBED(ModalFriends, MonoModal)
 public:
  enum class Mode { Explore, Select, MultiSelect };
  using Users = std::vector<Held<User>>;

  // One line of a list of friends.
  struct FriendRecord {
    enum class Source { FriendList, Alliance, Facebook };

    FriendRecord(std::string userId, Source source, Mode mode, bool preSelect = false);
    Map toDictionary() const;

    std::string userId, name, state;
    Source source;
    Mode mode;
    bool isRequest, isRecent, preSelect;
  };
  // Requests first and blocked players last; then those who are there, then by name.
  static std::vector<FriendRecord> InOrder(std::vector<FriendRecord> records);
  static void Fill(MonoTray& tray, const std::vector<FriendRecord>& records);

  // selectCallback runs once, with none when nobody was chosen. The maximum is only shown.
  static Ref<ModalFriends> Make(Mode mode, std::function<void(Held<User>)> selectCallback = {},
                                int multiSelectMax = -1,
                                std::function<void(const Users&)> multiSelectCallback = {},
                                Users multiPreSelect = {});

  void wasSelected(Held<User> user);
  bool multiSelect(const Held<User>& user);  // whether he is selected now
  bool isSelected(const Held<User>& user) const;
  void tapContinue();
  void close() override { wasSelected(nullptr); }

 private:
  void gotFriends(const List& networkFriends);
  void showSelection();

  Ref<MonoTray> _tray;
  Ref<Node> _buttonContinue;
  Ref<Text> _selectedInfo;
  Mode _mode = Mode::Explore;
  std::function<void(Held<User>)> _selectCallback;
  std::function<void(const Users&)> _multiSelectCallback;
  int _multiSelectMax = -1;
  Users _multiSelected;
};
