#pragma once
#include <string>

#include "engine/scene/Component.h"

// Puts the translation of its key into the text beside it. Without one the text is translated like
// all those that templates hold.
class LocalizationTemplate : public Component {
  DESCRIBED(LocalizationTemplate, Component)
 public:
  enum class Exportability { Export, Exclude, AutoDetect };

  // Says the fixed texts of a view that was just made in the player's language, but those that
  // exclude it.
  static void Translate(Node& made);

  void create() override;
  // For tools: takes key and id from the list of exported texts, when that knows this node of that
  // template.
  bool findTypeMatch(const std::string& root);

 private:
  std::string _typeKey, _hash;  // in table "localizations"; the hash makes a key unique
  int _typeId = 0;
  Exportability _exportability = Exportability::AutoDetect;  // Exclude: never translated
};
