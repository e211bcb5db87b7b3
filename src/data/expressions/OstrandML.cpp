/*
 * Evaluates expressions given as lists of JSON tokens against the rows of a subject. An expression
 * node passes questions and payments on to its tokens, which read their rows anew at each call and
 * share the node's context: subject, variables, multiplier, rounding and event frequency. Once
 * activateEvents() has run, a changed row makes its token tell its own listeners and then those of
 * the node. With a frequency above 0 the token then drops its row listeners and looks at its
 * progress by timer until that stays the same. dispose() ends this for good.
 */
#include "data/expressions/OstrandML.h"

#include "base/Functions.h"
#include "base/Json.h"
#include "base/Log.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/ClassInfo.h"
#include "engine/scene/Timer.h"
#include "server/transport/ServerTime.h"

Held<OstrandML> OstrandML::Make(const Value& ml, int funcLevel, Held<OstrandObject> who,
                                List vars) {
  if (!who) who = Game::PreferredMe();
  auto node = std::make_shared<OstrandMLNode>(funcLevel, std::move(who), std::move(vars));
  Value tokens = ml.isText() ? Json::ReadOrNone(ml.text()) : ml;
  // The tokens come after the node is made, because they are given a reference to it as their
  // parent.
  node->addTokens(tokens.list());
  return node;
}

// With a beginning of 100, a goal of 50 more and a progress of 120 this is 20 / 50 = 0.4, while
// progressPercent() gives 120 / 150 = 0.8.
float OstrandML::progressPercentHuman() const {
  const double whole = targetHuman();
  return whole == 0 ? 1 : float(progressHuman() / whole);
}

float OstrandML::progressPercent() const {
  const float whole = float(target());
  return whole == 0 ? 1 : std::clamp(float(progress()) / whole, 0.0f, 1.0f);
}

// Only where both are a single cell can that be told; else the player may try.
bool OstrandML::wouldBeResolvedBy(const OstrandML& other) const {
  if (canAfford() || tokens().size() != 1 || other.tokens().size() != 1) return true;
  auto* mine = dynamic_cast<const OstrandMLLeafCell*>(tokens()[0].get());
  auto* theirs = dynamic_cast<const OstrandMLLeafCell*>(other.tokens()[0].get());
  if (!mine || !theirs) return true;
  // With 25 of 40 there, 15 more of the same cell are enough and 10 are not. Different cells count
  // as a yes.
  bool sameCell = mine->rowKey() == theirs->rowKey() && mine->rowSet() == theirs->rowSet() &&
                  mine->column() == theirs->column();
  return !sameCell || target() <= progress() + other.target();
}

void OstrandML::activateEvents(float eventFrequency) {
  // A second call changes nothing, not even the frequency.
  if (_events) return;
  _events = true;
  setEventFrequency(eventFrequency);
  addEventListeners();
}

void OstrandML::sendProgress() {
  auto kept = shared_from_this();  // a listener may let go of the expression
  if (!_disposed) onProgress(*this);
}

void OstrandML::dispose() {
  _disposed = true;
  removeEventListeners();
}

// --- A whole expression ---

OstrandMLNode::OstrandMLNode(int funcLevel, Held<OstrandObject> who, List vars)
    : _context(std::make_shared<Context>(Context{funcLevel, std::move(who), std::move(vars)})) {}

void OstrandMLNode::addTokens(const List& tokens) {
  for (const Value& token : tokens)
    if (auto leaf = OstrandMLLeaf::Make(token.map(), *this, _context)) _tokens.push_back(leaf);
}

bool OstrandMLNode::canAfford() const {
  return std::all_of(_tokens.begin(), _tokens.end(),
                     [](const auto& token) { return token->canAfford(); });
}

// A plain sum over unlike things: 30 of 40 coins and 2 of 1 keys make 32 of 41. A surplus in one
// token hides a lack in another here, which is why canAfford() asks them one by one.
double OstrandMLNode::progress() const {
  double sum = 0;
  for (const auto& token : _tokens) sum += token->progress();
  return sum;
}

double OstrandMLNode::target() const {
  double sum = 0;
  for (const auto& token : _tokens) sum += token->target();
  return sum;
}

double OstrandMLNode::relativeOffset() const {
  double sum = 0;
  for (const auto& token : _tokens) sum += token->relativeOffset();
  return sum;
}

// These walk a copy of the tokens: whoever hears of a changed row may drop the expression, or add
// to it.
void OstrandMLNode::pay() {
  for (const auto& token : tokens()) token->pay();
}

void OstrandMLNode::charge() {
  for (const auto& token : tokens()) token->charge();
}

void OstrandMLNode::merge(const OstrandML& with) {
  auto kept = shared_from_this();
  auto* leaf = dynamic_cast<const OstrandMLLeaf*>(&with);
  if (!leaf) {
    for (const auto& token : with.tokens()) merge(*token);
    return;
  }
  // A copy, because a later merge writes a new target into the token's data, and the other
  // expression must not see that.
  auto own = leaf->copy();
  for (const auto& token : tokens())
    if (token->isSimilarTo(*own)) return token->merge(*own);
  _tokens.push_back(own);
  // activateEvents() has already run for this expression and would do nothing now, so a token that
  // comes late is started by itself.
  if (_events && !_disposed) own->activateEvents(eventFrequency());
}

Value OstrandMLNode::asArray() const {
  List list;
  for (const auto& token : _tokens) list.push_back(token->asArray());
  return list;
}

void OstrandMLNode::dispose() {
  OstrandML::dispose();
  // The tokens need their own mark as well: a pause timer that is still running checks the token's
  // _disposed and would otherwise put the listeners back.
  for (const auto& token : _tokens) token->dispose();
}

void OstrandMLNode::addEventListeners() {
  for (const auto& token : _tokens) token->addEventListeners();
}

void OstrandMLNode::removeEventListeners() {
  for (const auto& token : _tokens) token->removeEventListeners();
}

// --- Tokens ---

OstrandMLLeaf::OstrandMLLeaf(Map data, Ref<OstrandMLNode> parent,
                             std::shared_ptr<OstrandMLNode::Context> context)
    : _data(std::move(data)), _parent(std::move(parent)), _context(std::move(context)) {}

Held<OstrandMLLeaf> OstrandMLLeaf::Make(const Map& data, Ref<OstrandMLNode> parent,
                                        std::shared_ptr<OstrandMLNode::Context> context) {
  std::string_view type = data["type"].text();
  if (type == "cell") return std::make_shared<OstrandMLLeafCell>(data, parent, context);
  if (type == "rowSet") return std::make_shared<OstrandMLLeafRowSet>(data, parent, context);
  if (type == "method") return std::make_shared<OstrandMLLeafMethod>(data, parent, context);
  if (type == "row") return std::make_shared<OstrandMLLeafRow>(data, parent, context);
  Log::Error("Invalid Token Type: " + textForm(data["type"]));
  return nullptr;
}

std::string OstrandMLLeaf::typeValue(std::string_view column) const {
  auto row = TypeSelect::Select(_data["rowSet"].text(), getSpecial(_data["rowKey"]));
  return row ? row->getString(column) : "";
}

Held<OstrandRow> OstrandMLLeaf::rowOf(std::string_view rowSet, const std::string& key) const {
  if (!who()) return nullptr;
  auto rows = (*who())[rowSet];
  // Even a mere look at the progress makes the row, so there is one to listen to before the
  // subject has anything in it.
  return rows ? rows->getOrCreate(key) : nullptr;
}

// The value of "relative" is a key in the subject's row set "ostrand_ml_relative", whose "value"
// is the number the goal counts from. A token without it counts from 0.
Held<OstrandRow> OstrandMLLeaf::baseline() const {
  const Value* relative = _data.find("relative");
  return relative ? rowOf("ostrand_ml_relative", textForm(*relative)) : nullptr;
}

double OstrandMLLeaf::relativeOffset() const {
  auto row = baseline();
  return row ? row->getDouble("value") : 0;
}

static double rounded(double number, OstrandML::Rounding rounding) {
  switch (rounding) {
    case OstrandML::Rounding::Near:
      return std::nearbyint(number);  // halves to even
    case OstrandML::Rounding::Floor:
      return std::floor(number);
    case OstrandML::Rounding::Ceil:
      return std::ceil(number);
    default:
      return number;
  }
}

double OstrandMLLeaf::target() const {
  const Value* target = _data.find("target");
  if (!target) return 0;
  double number = getSpecial(*target).toDouble().value_or(0);
  // The multiplier scales the goal but not its beginning, and rounding comes last: target 5,
  // multiplier 1.5 and beginning 100 give 107.5, or 107 with Floor.
  return rounded(number * double(_context->multiplier) + relativeOffset(), _context->rounding);
}

bool OstrandMLLeaf::canAfford() const {
  double p = progress(), t = target();
  std::string_view oper = _data["operator"].text();
  if (oper == ">=") return p >= t;
  if (oper == ">") return p > t;
  if (oper == "<") return p < t;
  if (oper == "<=") return p <= t;
  // Any other operator is never met, including "+" and "time_extend", which pay() does know.
  return oper == "=" && p == t;
}

// The filters narrow the table one after the other, and their third part may itself be a special
// value. The result is not kept, so every evaluation draws again. Without a table or a row it is
// 0.
static Value drawnRow(const OstrandMLLeaf& token, const Value& special) {
  auto table = TypeSelect::Select(special["table"].text());
  for (const Value& filter : special["where"].list())
    if (table)
      table = table->where(filter.at(0).text(), filter.at(1).text(),
                           textForm(token.getSpecial(filter.at(2))));
  auto row = table ? table->weightedRandom(special["column"].text()) : nullptr;
  return row ? row->id() : 0;
}

// Gives the text of the return column from the first row whose lookup column matches, compared as
// text, or 0 when there is none.
static Value lookedUp(const OstrandMLLeaf& token, const Value& special) {
  auto rows = token.who() ? (*token.who())[special["rowSet"].text()] : nullptr;
  if (!rows) return 0;
  std::string wanted = textForm(special["value"]);
  for (const OstrandRow& row : *rows)
    if (row.getString(special["lookupColumn"].text()) == wanted)
      return row.getString(special["returnColumn"].text());
  return 0;
}

Value OstrandMLLeaf::getSpecial(const Value& value) const {
  // A plain value comes back as a number, and text that is no number as 0.
  if (!value.isMap()) return value.toDouble().value_or(0);
  std::string_view type = value["type"].text();
  if (type == "var") {
    // A missing or negative index turns into a huge size_t, so the one comparison below catches it
    // along with an index past the end.
    size_t index = size_t(value["index"].toInt().value_or(-1));
    return index < vars().size() ? vars()[index].toDouble().value_or(0) : 0.0;
  }
  if (type == "weightedRandom") return drawnRow(*this, value);
  if (type == "func" || type == "function")
    return Functions::run(textForm(value["func"]), funcLevel());
  // Taken from the clock at each call, so such a target moves on with the time.
  if (type == "time") return double(value["offset"].toInt().value_or(0) + ServerTime::Now());
  if (type == "lookup") return lookedUp(*this, value);
  return 0;
}

void OstrandMLLeaf::listen(Event<OstrandRow&>& event) {
  // The subscriptions live in _listeners, and emptying that list is how removeEventListeners()
  // ends them.
  _listeners.push_back(event.add(this, [this](OstrandRow&) { sendProgress(); }));
}

void OstrandMLLeaf::sendProgress() {
  if (_disposed) return;
  auto kept = shared_from_this();
  OstrandML::sendProgress();
  if (_parent) _parent->sendProgress();
  // During a pause afterTemporaryOff() has already set the next timer, so a second one must not
  // start here.
  if (eventFrequency() <= 0 || _eventsTemporarilyOff) return;
  _offProgress = progress();
  _eventsTemporarilyOff = true;
  removeEventListeners();
  Timer::After(this, eventFrequency(), [this] { afterTemporaryOff(); });
}

// The pause ends with the first stretch in which nothing has changed. What has changed in one is
// told at its end.
void OstrandMLLeaf::afterTemporaryOff() {
  // A listener may have disposed of the expression since the timer was set.
  if (_disposed) return;
  double now = progress();
  // With a frequency of 2, a change at second 0 is told at once and starts the pause. One at
  // second 1 is told at second 2, and if nothing more happens the row listeners return at second
  // 4. A progress that has gone and come back in between counts as unchanged.
  if (now == _offProgress) {
    _eventsTemporarilyOff = false;
    addEventListeners();
    return;
  }
  _offProgress = now;
  // The timer is set before the telling, since a listener may let go of this token and nothing
  // here may touch it afterwards.
  Timer::After(this, eventFrequency(), [this] { afterTemporaryOff(); });
  sendProgress();
}

// --- Cells ---

std::string OstrandMLLeafCell::rowSet() const { return std::string(_data["rowSet"].text()); }
std::string OstrandMLLeafCell::column() const { return textForm(_data["column"]); }

std::string OstrandMLLeafCell::rowKey() const {
  const Value& key = _data["rowKey"];
  // A plain key must not go through getSpecial(), which would make 0 of a key that is no number.
  return textForm(key.isMap() ? getSpecial(key) : key);
}

Held<OstrandRow> OstrandMLLeafCell::row() const { return rowOf(_data["rowSet"].text(), rowKey()); }

double OstrandMLLeafCell::progress() const {
  auto own = row();
  return own ? own->getDouble(column()) : 0;
}

// Takes the target off whatever the operator is, so a cost written with ">=" 40 lowers the column
// by 40, where pay() would raise it. Whether there is enough is for the caller to ask first.
void OstrandMLLeafCell::charge() {
  if (auto own = row()) own->set(column(), own->getDouble(column()) - target());
}

// So many seconds more than there are, or from now on when they are over. What no clock reaches
// stays as it was.
static Value extended(const Value& end, double seconds) {
  // At time 1500, 60 seconds more turn an end of 1000 into 1560 and an end of 2000 into 2060.
  // Fractions of a second are dropped.
  const double from = std::max(end.toDouble().value_or(0), double(ServerTime::Now()));
  auto later = Value(from + std::trunc(seconds)).toLong();
  return later ? Value(*later) : end;
}

void OstrandMLLeafCell::pay() {
  auto own = row();
  if (!own) return;
  std::string_view oper = _data["operator"].text();
  // The operator of the condition gives the direction: what asks for at least 40 pays 40 in, what
  // asks for at most 40 takes 40 out. "=" changes nothing.
  if (oper == ">" || oper == ">=" || oper == "+" || oper == "+=")
    own->set(column(), own->getDouble(column()) + target());
  else if (oper == "<" || oper == "<=" || oper == "-" || oper == "-=")
    own->set(column(), own->getDouble(column()) - target());
  else if (oper == "time_extend")
    own->set(column(), extended((*own)[column()], target()));
}

void OstrandMLLeafCell::merge(const OstrandML& with) {
  _data.set("target", target() + with.target());
}

bool OstrandMLLeafCell::isSimilarTo(const OstrandML& token) const {
  auto* cell = dynamic_cast<const OstrandMLLeafCell*>(&token);
  auto own = row();
  // The rows are compared as objects, so cells of different subjects stay apart even when their
  // keys agree.
  return cell && own && cell->row() == own && cell->_data["operator"] == _data["operator"] &&
         cell->column() == column();
}

void OstrandMLLeafCell::addEventListeners() {
  if (auto own = row()) listen(own->onUpdate);
  // The target depends on the beginning of a relative goal, so a change there counts as well.
  if (auto start = baseline()) listen(start->onUpdate);
}

// --- Row sets ---

std::string OstrandMLLeafRowSet::rowSet() const { return std::string(_data["rowSet"].text()); }

Held<OstrandRowSet> OstrandMLLeafRowSet::getRows() const {
  auto rows = who() ? (*who())[_data["rowSet"].text()] : nullptr;
  for (const Value& filter : _data["where"].list())
    if (rows)
      rows = rows->where(filter["column"].text(), filter["operator"].text(), filter["value"]);
  return rows;
}

double OstrandMLLeafRowSet::progress() const {
  auto rows = getRows();
  if (!rows) return 0;
  std::string_view test = _data["test"].text(), column = _data["column"].text();
  if (test == "count") return double(rows->count());
  if (test == "sum") return rows->sum(column);
  if (test == "max") return rows->max(column);
  // An unknown test gives 0.
  return test == "distinct" ? rows->distinct(column) : 0;
}

void OstrandMLLeafRowSet::addEventListeners() {
  auto rows = who() ? (*who())[_data["rowSet"].text()] : nullptr;
  if (!rows) return;
  // Listens to the whole set and not to the filtered rows, because a change can make a row begin
  // or cease to match.
  listen(rows->onUpdate);
  listen(rows->onDelete);
}

// --- Methods ---

std::string OstrandMLLeafMethod::method() const { return std::string(_data["method"].text()); }
const List& OstrandMLLeafMethod::arguments() const { return _data["params"].list(); }

// The operation is looked up by name at each call, and a missing one is logged and counts as 0.
// Tokens of this kind add no listeners, so onProgress does not fire on their account.
double OstrandMLLeafMethod::progress() const {
  const ClassInfo* methods = Registry::find("OMLMethods");
  const Operation* operation = methods ? methods->globalOperation(method()) : nullptr;
  auto result = operation ? operation->call(nullptr, arguments()) : std::nullopt;
  if (!result) Log::Error("No method " + method() + " for an expression");
  return result ? result->toDouble().value_or(0) : 0;
}

// --- Rows ---

double OstrandMLLeafRow::target() const {
  const Value* amount = _data.find("amount");
  // The amount is taken as it is, without multiplier, rounding or beginning. A missing one means
  // 1.
  return amount ? amount->toDouble().value_or(0) : 1;
}
