#pragma once
#include "data/binding/TieInDataSource.h"
#include "engine/scene/Component.h"

class TieInDispatcher;

// Shows one value of its dispatcher's data in a component beside it:
//   {"type": "TieInReceiver", "applyTo": "Text", "datasourceKey": "ends", "refreshRate": 1,
//    "postProcesses": [{"operation": "DataSourceValue", "prop1": "ends"},
//                      {"operation": "TimeUntil"}, {"operation": "TimeToHuman"}]}
// Without steps it shows the value of its key, and without a key that of its node's name. A node
// that is hidden in its template is never created, so one that "Enabled" shows and hides must be
// saved as shown.
class TieInReceiver : public Component {
  DESCRIBED(TieInReceiver, Component)
 public:
  // One step on the way from the data source to what is shown.
  struct PostProcess {
    struct Operation;
    const Operation* operation = nullptr;
    std::string prop1, prop2, prop3;
    int oper1 = 0;  // Equal, LessThan, LessThanOrEqual, GreaterThan, GreaterThanOrEqual

    std::string text() const;  // for messages
  };
  struct ApplyTo;  // where the value goes

  TieInReceiver();
  void create() override;
  void run(Held<TieInDataSource> source);
  void tick();  // applies the last source again
  void fill(Value value);
  const Held<TieInDataSource>& initialValue() const { return _initialValue; }  // the last source

 private:
  Value processed(Value value) const;

  Ref<TieInDispatcher> _dispatcher;  // when the template names none: the nearest above
  const ApplyTo* _applyTo;
  std::vector<PostProcess> _postProcesses;
  float _refreshRate = 0;
  std::string _datasourceKey;
  Timer _timer;
  Held<TieInDataSource> _initialValue;
  Subscription _dispatched, _clicked;
};
