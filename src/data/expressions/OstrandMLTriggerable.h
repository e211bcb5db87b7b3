#pragma once
#include "data/expressions/OstrandML.h"
#include "engine/scene/Component.h"

class Template;

// Makes a view for each row of a design table as soon as the row's condition is met, once per row
// and player.
class OstrandMLTriggerable : public Component {
  DESCRIBED(OstrandMLTriggerable, Component)
 public:
  // A component of the template.
  class IOstrandMLTriggerable {
   public:
    virtual ~IOstrandMLTriggerable() = default;
    virtual void make(Held<TypeRow> typeRow) = 0;
  };

  void create() override;
  bool alreadyTriggered(int id) const;
  void trigger(const Held<TypeRow>& typeRow);

 private:
  Held<OstrandRow> mark(int id) const;

  std::string _typeTableName, _ostrandMLColumn;
  std::string _rowSetName;  // of the player: one row per design row, "triggered" 1 once it was
  float _checkFrequency = 0;
  std::shared_ptr<Template> _template;
  std::vector<std::pair<Held<OstrandML>, Subscription>> _listeners;
};
