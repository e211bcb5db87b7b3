#pragma once

#include <set>
#include <vector>

#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"
#include "engine/scene/Component.h"

class MonoTray;

// The player's letters, the newest first. To open it is to have read them.
class ModalMessages : public MonoModal {
  DESCRIBED(ModalMessages, MonoModal)
 public:
  static constexpr int AllFolders = -1;

  static Ref<ModalMessages> Make();  // in place of one that is open
  // A letter has just arrived, so that a finger on its way would meet another one than it meant.
  bool hasJustMoved() const;

 private:
  struct StateLoading : MonoState {};
  struct StateLoaded : MonoState {};

  void show();
  std::vector<Held<TieInDataSource>> arrivals();

  Ref<MonoTray> tray;
  std::set<int> _listed;  // ids
  double _movedAt = -1;
};

// The badge with the number of unread letters.
class MessageCounter : public Component {
  DESCRIBED(MessageCounter, Component)
 public:
  void create() override;

 private:
  void recount();

  Ref<Node> _counter;
  std::vector<int> _folders{ModalMessages::AllFolders};
};
