/*
 * Takes the source its dispatcher hands over, turns it into one value and gives that value to its
 * node or a component on it. Without steps the value is read from the source by key; with steps
 * the result of one is the input of the next. Two tables hold the possible steps and targets, and
 * the conversions let templates pick entries by name or number. Helpers reject unfit values by
 * throwing: a failing step is logged and skipped, a failing target is logged and the dispatcher
 * goes on. An optional timer repeats the whole way from the stored source.
 */
#include "data/binding/TieInReceiver.h"

#include "base/Functions.h"
#include "base/Log.h"
#include "base/Nearest.h"
#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/helpers/FormatHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/MLDisplay.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "engine/ui/Toggle.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/counters/Teletype.h"
#include "server/transport/ServerTime.h"

using PostProcess = TieInReceiver::PostProcess;

// The position is what oper1 holds and what compare switches on, so the order here and there must
// stay the same: "LessThan" is 1, "GreaterThan" is 3.
static const char* const operators[] = {"Equal", "LessThan", "LessThanOrEqual", "GreaterThan",
                                        "GreaterThanOrEqual"};

// What a value is for a step or a component; anything else ends that step with a message.
template <class T>
static T as(const Value& value) {
  if (value.isNone()) throw std::runtime_error("No value");
  auto converted = value.to<T>();
  if (!converted)
    throw std::runtime_error("\"" + textForm(value) + "\" is no " + Convert<T>::name());
  return *converted;
}
// Unlike as, this doesn't throw: a text that is no number counts as 0, so MultiplyBy with the
// factor "x" gives 0.
static float number(const std::string& text) { return Value(text).toFloat().value_or(0); }

static bool compare(int a, int oper, int b) {
  switch (oper) {
    case 0:
      return a == b;
    case 1:
      return a < b;
    case 2:
      return a <= b;
    case 3:
      return a > b;
    default:
      return a >= b;
  }
}

// What no source can be built over passes through unchanged.
static Value toDataSource(const Value& value) {
  auto source = TieInDataSource::Over(value);
  return source ? Value(source) : value;
}

// What code hands over names all that its views show, be it empty; a name that is missing is
// misspelt.
static Value columnOf(const TieInDataSource& source, const std::string& key, const Node& where) {
  // Only data from a map are checked, and values laid over the map count as present. The warning
  // comes on each read, so also on each refresh.
  if (source.dictionary() && !source.hasColumn(key)) {
    Log::Warning("The data of " + where.path() + " have no \"" + key +
                 "\"; nearest: " + nearestTo(key, *source.dictionary()));
  }
  return source.getObject(key);
}

struct PostProcess::Operation {
  const char* name;
  Value (*run)(const Value& value, const PostProcess& step, const TieInReceiver& receiver);
};

using Step = const PostProcess&;
using Receiver = const TieInReceiver&;
using In = const Value&;
// Templates may name them by number: new ones come at the end.
static const PostProcess::Operation operations[] = {
    {"DataSourceValue",
     [](In v, Step s, Receiver r) {
       // Needs a data source as input, so it stands first or after a step that yields one, such as
       // ConvertToDataSource.
       return columnOf(*as<Held<TieInDataSource>>(v), s.prop1, r.node());
     }},
    {"Wrap", [](In v, Step s, Receiver) { return Value(s.prop1 + as<std::string>(v) + s.prop2); }},
    {"OstrandObjectToRowSet",
     [](In v, Step s, Receiver) { return Value((*as<Held<OstrandObject>>(v))[s.prop1]); }},
    {"RowSetCount",
     [](In v, Step, Receiver) { return Value(int(as<Held<OstrandRowSet>>(v)->count())); }},
    {"RowSetSum", [](In v, Step, Receiver) { return v; }},
    {"GetRowFromKey",
     [](In v, Step s, Receiver) {
       return Value(Game::Me->getRowSet(s.prop1).get(as<std::string>(v)));
     }},
    {"RowValue",
     [](In v, Step s, Receiver) {
       // No as here: something that is no row reads as "0" instead of failing the step, so number
       // steps after it still work.
       auto row = std::dynamic_pointer_cast<OstrandRow>(v.object());
       return Value(row ? row->getString(s.prop1) : "0");
     }},
    {"InvertBool", [](In v, Step, Receiver) { return Value(!as<bool>(v)); }},
    {"RowSetToRow",
     [](In v, Step s, Receiver) { return Value(as<Held<OstrandRowSet>>(v)->get(s.prop1)); }},
    {"GameDotMe", [](In, Step, Receiver) { return Value(Game::Me.get()); }},
    {"GetOstrandObject",
     [](In v, Step s, Receiver) {
       return Value(OstrandAuthorityServer::Singleton().get(as<std::string>(v), s.prop1));
     }},
    {"TypeSelect", [](In v, Step s, Receiver) { return Value(TypeSelect::Select(s.prop1, v)); }},
    {"TypeRowValue",
     [](In v, Step s, Receiver) { return Value(as<Held<TypeRow>>(v)->getString(s.prop1)); }},
    {"RunFunction",
     [](In v, Step s, Receiver r) {
       // The value names the function, but the argument comes from the source handed to run, not
       // from the steps before. It is read with getFloat, which doesn't see values laid over the
       // data.
       return Value(
           Functions::run(as<std::string>(v), double(r.initialValue()->getFloat(s.prop1))));
     }},
    {"TimeUntil", [](In v, Step, Receiver) { return Value(as<int64_t>(v) - ServerTime::Now()); }},
    {"TimeSince", [](In v, Step, Receiver) { return Value(ServerTime::Now() - as<int64_t>(v)); }},
    {"TimeToHuman", [](In v, Step, Receiver) { return Value(FormatHelpers::TimeToHuman(v, 2)); }},
    {"BoolConditional",
     [](In v, Step s, Receiver) { return Value(as<bool>(v) ? s.prop1 : s.prop2); }},
    {"IntConditional",
     [](In v, Step s, Receiver) {
       // The cast turns a negative number into a huge one, so one test catches both ends. With an
       // unknown operator the value passes unchanged.
       if (size_t(s.oper1) >= std::size(operators)) return v;
       // With oper1 3, prop1 "0", prop2 "yes" and prop3 "no", a value of 5 gives "yes" and 0 gives
       // "no".
       return Value(compare(as<int>(v), s.oper1, as<int>(s.prop1)) ? s.prop2 : s.prop3);
     }},
    {"MultiplyBy", [](In v, Step s, Receiver) { return Value(as<float>(v) * number(s.prop1)); }},
    {"ConvertToFloat", [](In v, Step, Receiver) { return Value(as<float>(v)); }},
    {"ConvertToDataSource", [](In v, Step, Receiver) { return toDataSource(v); }},
    {"ConvertToColor",
     [](In v, Step, Receiver) {
       return v.colour() ? v : Value(ConversionHelpers::stringToColor(as<std::string>(v)));
     }},
    {"ConvertToTypeRow", [](In v, Step, Receiver) { return v; }},
    {"ConvertToInt", [](In v, Step, Receiver) { return Value(as<int>(as<std::string>(v))); }},
    {"ConvertToString", [](In v, Step, Receiver) { return Value(as<std::string>(v)); }},
    {"ConvertToBool",
     [](In v, Step, Receiver) {
       std::string text = as<std::string>(v);
       // Only these three texts are false; "FALSE" and "no" are true.
       return Value(text != "0" && text != "false" && text != "False");
     }},
    {"Localize",
     [](In v, Step s, Receiver) { return Value(localized(s.prop1, {as<std::string>(v)})); }},
};

std::string PostProcess::text() const {
  std::string oper =
      size_t(oper1) < std::size(operators) ? operators[oper1] : std::to_string(oper1);
  return std::string(operation->name) + " (" + prop1 + " " + prop2 + " " + prop3 + " " + oper + ")";
}

// --- Where a value goes ---

template <class T>
static T& beside(const TieInReceiver& receiver) {
  // Searches this node only. During a fill the exception ends there in a log entry, and the value
  // is not shown.
  if (T* part = receiver.node().get<T>()) return *part;
  throw std::runtime_error("No " + Convert<T>::name() + " beside the TieInReceiver of " +
                           receiver.node().path());
}

static void showText(const Value& value, TieInReceiver& receiver) {
  beside<Text>(receiver).setText(textForm(value));
}

static void showColour(const Value& value, TieInReceiver& receiver) {
  beside<Graphic>(receiver).setColour(as<Colour>(value));
}

static void showPicture(const Value& value, TieInReceiver& receiver) {
  Image& image = beside<Image>(receiver);
  // A ready sprite is used directly, other values as text that names the picture. An empty text
  // leaves the picture that was there.
  if (value.sprite())
    image.setSprite(value.sprite());
  else if (std::string source = textForm(value); !source.empty())
    ImageHelpers::SetContent(image, source);
}

static void showNode(const Value& value, TieInReceiver& receiver) {
  auto shown = value.toBool();
  if (!shown)
    Log::Error("COULD NOT CONVERT " + textForm(value) + " BOOLEAN For " + receiver.node().name);
  receiver.node().show(shown.value_or(false));
}

static void showChild(const Value& value, TieInReceiver& receiver) {
  // The old children go even if nothing can be made from the value. With a refresh rate the child
  // is rebuilt on each tick.
  for (Node* child : receiver.node().children()) destroy(child);
  if (auto made = FactoryHelpers::create(textForm(value))) made->setParent(&receiver.node());
}

static void fillTray(const Value& value, TieInReceiver& receiver) {
  MonoTray& tray = beside<MonoTray>(receiver);
  // Cleared before the value is looked at, so one that is no row set, table or list leaves the
  // tray empty when as throws.
  tray.clear();
  if (auto rows = std::dynamic_pointer_cast<OstrandRowSet>(value.object()))
    tray.fillWith(rows->toList());
  else if (auto table = std::dynamic_pointer_cast<TypeTable>(value.object()))
    tray.fillWith(table->toList());
  else
    tray.fillWith(as<List>(value));
}

static void showExpression(const Value& value, TieInReceiver& receiver) {
  Held<OstrandML> expression = std::dynamic_pointer_cast<OstrandML>(value.object());
  beside<MLDisplay>(receiver).show(expression ? expression : OstrandML::Make(value));
}

static void swap(const Value& value, TieInReceiver& receiver) {
  // Unlike with beside, a missing component is no error here. A value that is no list of texts
  // becomes a list of one.
  if (auto* swapper = receiver.node().get<SharedItemSwapper>())
    swapper->run(value.to<std::vector<std::string>>().value_or(std::vector{textForm(value)}));
}

// One entry of the target table. listenToButton is a member because it sets the receiver's private
// _clicked, which a free function couldn't reach.
struct TieInReceiver::ApplyTo {
  const char* name;
  void (*run)(const Value& value, TieInReceiver& receiver);

  // A new listener ends the one before, so that a tap acts once however often the data came.
  static void listenToButton(const Value& value, TieInReceiver& receiver) {
    receiver._clicked = beside<Button>(receiver).clicked.add(&receiver, as<Action>(value));
  }
};

// Templates may give the position instead of the name, so new entries belong at the end. The first
// one is what a receiver uses when its template names none.
static const TieInReceiver::ApplyTo targets[] = {
    {"Text", showText},
    {"TextColor", showColour},
    {"ImageSource", showPicture},
    {"ImageFill", [](const Value& v, TieInReceiver& r) { beside<Image>(r).setFill(as<float>(v)); }},
    {"ImageColor", showColour},
    {"ImageURL", showPicture},
    {"Enabled", showNode},
    {"ButtonCallback", TieInReceiver::ApplyTo::listenToButton},
    {"ButtonInteractable",
     [](const Value& v, TieInReceiver& r) { beside<Control>(r).setInteractable(as<bool>(v)); }},
    {"GroupAlpha", [](const Value& v, TieInReceiver& r) { beside<Group>(r).alpha = as<float>(v); }},
    {"TrayFill", fillTray},
    {"Teletype", [](const Value& v, TieInReceiver& r) { beside<Teletype>(r).play(textForm(v)); }},
    {"RichText", showText},
    {"TemplateChild", showChild},
    {"Toggle", [](const Value& v, TieInReceiver& r) { beside<Toggle>(r).setOn(as<bool>(v)); }},
    {"PolishingTextTween",
     [](const Value& v, TieInReceiver& r) {
       beside<PolishingTextTween>(r).setValue(as<float>(v));
     }},
    {"MLDisplay", showExpression},
    {"Swapper", swap},
};

// By name or by number.
template <class Entry, size_t count>
static std::optional<const Entry*> entry(const Entry (&table)[count], const Value& wanted) {
  // Text is compared with names only, so "2" as text finds nothing, while the number 2 finds
  // "ImageSource" among the targets.
  for (size_t i = 0; i < count; ++i)
    if (wanted.isText() ? wanted.text() == table[i].name : wanted.toInt() == int(i))
      return &table[i];
  return {};
}

template <>
struct Convert<const TieInReceiver::ApplyTo*> {
  static std::string name() { return "TieInReceiver.ApplyTo"; }
  static std::optional<const TieInReceiver::ApplyTo*> from(const Value& value) {
    return entry(targets, value);
  }
  static Value to(const TieInReceiver::ApplyTo* target) { return target->name; }
};

template <>
struct Convert<PostProcess> {
  static std::string name() { return "TieInReceiver.PostProcess"; }
  static std::optional<PostProcess> from(const Value& value) {
    auto operation = entry(operations, value["operation"]);
    const Value& oper = value["oper1"];
    auto known = std::find(std::begin(operators), std::end(operators), oper.text());
    // An unknown step or operator name rejects the whole step. An operator given as a number isn't
    // checked here, so code that uses oper1 has to check its range; a missing one becomes 0,
    // Equal.
    if (!operation || (oper.isText() && known == std::end(operators))) return {};
    return PostProcess{*operation, textForm(value["prop1"]), textForm(value["prop2"]),
                       textForm(value["prop3"]),
                       oper.isText() ? int(known - operators) : oper.toInt().value_or(0)};
  }
  static Value to(const PostProcess& step) { return step.text(); }
};

void TieInReceiver::describe(Class<TieInReceiver>& c) {
  c.field("dispatcher", &TieInReceiver::_dispatcher).field("applyTo", &TieInReceiver::_applyTo);
  c.field("postProcesses", &TieInReceiver::_postProcesses)
      .field("refreshRate", &TieInReceiver::_refreshRate);
  c.field("datasourceKey", &TieInReceiver::_datasourceKey);
}

TieInReceiver::TieInReceiver() : _applyTo(targets) {}

void TieInReceiver::create() {
  if (!_dispatcher) _dispatcher = node().above<TieInDispatcher>();
  // registerTarget calls back at once when the dispatcher has data already, so run may happen
  // before create returns.
  if (_dispatcher)
    _dispatched = _dispatcher->registerTarget(
        this, [this](Held<TieInDataSource> source) { run(std::move(source)); });
  else
    Log::Warning("No TieInDispatcher above the TieInReceiver of " + node().path());
}

void TieInReceiver::run(Held<TieInDataSource> source) {
  // Ends the timer of the source before, so that at most one runs however often data arrive.
  _timer.cancel();
  if (_refreshRate > 0) _timer = every(_refreshRate, [this] { tick(); });
  // Stored before the first tick, as tick and RunFunction read it from here.
  _initialValue = std::move(source);
  tick();
}

// Starts again from the source, not from the last result, so the steps see changed rows and the
// time that has passed.
void TieInReceiver::tick() { fill(_initialValue); }

void TieInReceiver::fill(Value value) {
  if (value.isNone()) Log::Error("NULL value initial input for Tie In Custom");
  try {
    // Steps run even for none, since one like GameDotMe needs no input. Without steps the value
    // must be a data source.
    if (!_postProcesses.empty())
      value = processed(std::move(value));
    else if (!value.isNone())
      value = columnOf(*as<Held<TieInDataSource>>(value),
                       _datasourceKey.empty() ? node().name : _datasourceKey, node());
    // None isn't passed on, so the component keeps what it showed.
    if (!value.isNone()) _applyTo->run(value, *this);
  } catch (const std::exception& error) {
    Log::Exception(node().path() + ": " + error.what());
  }
}

Value TieInReceiver::processed(Value value) const {
  for (const PostProcess& step : _postProcesses) {
    try {
      // When a step throws, the assignment doesn't happen and the next step gets the value from
      // before it. With "ends" at 1000 and the server's time at 940, TimeUntil gives 60 to
      // TimeToHuman; were "ends" the text "soon", TimeUntil would fail and TimeToHuman would get
      // "soon".
      value = step.operation->run(value, step, *this);
    } catch (const std::exception& error) {
      Log::Error("Failed to executed custom tie in: " + node().name + " " + step.text() + " " +
                 error.what());
    }
  }
  return value;
}
