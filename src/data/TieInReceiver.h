#pragma once
#include "data/TieInDataSource.h"
#include "engine/scene/Component.h"

class TieInDispatcher;

// Shows one value of its dispatcher's data in a component of its own node.
class TieInReceiver : public Component {
  DESCRIBED(TieInReceiver, Component)
 public:
  enum class ApplyTo {
    Text,
    TextColor,
    ImageSource,
    ImageFill,
    ImageColor,
    ImageURL,
    Enabled,
    ButtonCallback,
    ButtonInteractable,
    GroupAlpha,
    TrayFill,
    Teletype,
    RichText,
    TemplateChild,
    Toggle,
    PolishingTextTween,
    MLDisplay,
    Swapper
  };

  // One step on the way from the data source to what is shown.
  struct PostProcess {
    enum class Operation {
      DataSourceValue,
      Wrap,
      OstrandObjectToRowSet,
      RowSetCount,
      RowSetSum,
      GetRowFromKey,
      RowValue,
      InvertBool,
      RowSetToRow,
      GameDotMe,
      GetOstrandObject,
      TypeSelect,
      TypeRowValue,
      RunFunction,
      TimeUntil,
      TimeSince,
      TimeToHuman,
      BoolConditional,
      IntConditional,
      MultiplyBy,
      ConvertToFloat,
      ConvertToDataSource,
      ConvertToColor,
      ConvertToTypeRow,
      ConvertToInt,
      ConvertToString,
      ConvertToBool
    };
    enum class Operator { Equal, LessThan, LessThanOrEqual, GreaterThan, GreaterThanOrEqual };

    Operation operation = Operation::DataSourceValue;
    std::string prop1, prop2, prop3;
    Operator oper1 = Operator::Equal;

    Value run(const Value& value, const TieInReceiver& receiver) const;  // throws when the value is of the wrong kind
    std::string text() const;
  };

  void create() override;
  void run(Held<TieInDataSource> source);
  void tick();  // applies the last source again
  void fill(const Value& value);
  ApplyTo applyTo() const { return _applyTo; }
  const Held<TieInDataSource>& initialValue() const { return _initialValue; }

 private:
  void apply(const Value& value);

  Ref<TieInDispatcher> _dispatcher;  // when the template names none: the nearest above
  ApplyTo _applyTo = ApplyTo::Text;
  std::vector<PostProcess> _postProcesses;
  float _refreshRate = 0;
  std::string _datasourceKey;
  Timer _timer;
  Held<TieInDataSource> _initialValue;
  Subscription _dispatched, _clicked;
};
