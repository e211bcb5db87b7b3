#pragma once
#include "base/Event.h"
#include "data/Forward.h"

class OstrandMLNode;

// A cost, reward, goal or condition: a list of tokens, each of which compares something in the
// subject's rows with a target.
// [{"type":"cell","rowSet":"currencies","rowKey":"1","column":"amount","operator":">=","target":40}]
// is 40 coins. Whatever changes the subject's rows shows at the next look.
class OstrandML : public Object, public std::enable_shared_from_this<OstrandML> {
 public:
  enum class Rounding { None, Near, Floor, Ceil };

  Event<OstrandML&> onProgress;  // the progress may have changed; needs activateEvents()

  // From a JSON text or a list; anything else gives an expression without tokens, which is always
  // met. The subject is the preferred player when none is given.
  static Held<OstrandML> Make(const Value& ml, int funcLevel = 1, Held<OstrandObject> who = nullptr,
                              List vars = {});

  virtual bool canAfford() const = 0;
  virtual double progress() const = 0;
  virtual double target() const = 0;
  virtual double relativeOffset() const = 0;  // where a relative goal began
  // What the player reads: without the part that lies before the beginning.
  double progressHuman() const { return progress() - relativeOffset(); }
  double targetHuman() const { return target() - relativeOffset(); }
  float progressPercentHuman() const;  // not limited; a target of 0 is reached
  float progressPercent() const;       // 0 to 1

  // In the client's copy of the rows; the server does its own.
  virtual void pay() {}
  virtual void charge() {}

  virtual void merge(const OstrandML&) {}  // takes in the other's tokens, which stay as they are
  virtual bool isSimilarTo(const OstrandML&) const { return false; }
  // Whether getting the other would make this affordable.
  bool wouldBeResolvedBy(const OstrandML& other) const;

  // Of an expression; a token has none.
  virtual std::vector<Held<OstrandML>> tokens() const { return {}; }
  virtual Value asArray() const = 0;  // the JSON again
  virtual Held<OstrandObject> who() const = 0;
  virtual int funcLevel() const = 0;
  virtual const List& vars() const = 0;
  virtual float eventFrequency() const = 0;
  virtual void setEventFrequency(float seconds) = 0;
  virtual void multiplyBy(float) {}
  virtual void setRounding(Rounding) {}

  // From now on onProgress tells of changes, as long as somebody holds this expression: each at
  // once, or with a frequency above 0 the first at once and then at most one in so many seconds.
  void activateEvents(float eventFrequency = 0);
  virtual void dispose();  // no events any more
  virtual void addEventListeners() = 0;
  virtual void removeEventListeners() = 0;

 protected:
  friend class OstrandMLLeaf;
  virtual void sendProgress();

  bool _events = false;
  bool _disposed = false;
};

// A whole expression.
class OstrandMLNode : public OstrandML {
 public:
  // What tokens need to know of their expression; they share it.
  struct Context {
    int funcLevel;
    Held<OstrandObject> who;
    List vars;
    float eventFrequency = 0;
    float multiplier = 1;
    Rounding rounding = Rounding::None;
  };

  OstrandMLNode(int funcLevel, Held<OstrandObject> who, List vars);
  void addTokens(const List& tokens);

  bool canAfford() const override;
  double progress() const override;
  double target() const override;
  double relativeOffset() const override;
  void pay() override;
  void charge() override;
  void merge(const OstrandML& with) override;
  std::vector<Held<OstrandML>> tokens() const override { return _tokens; }
  Value asArray() const override;
  Held<OstrandObject> who() const override { return _context->who; }
  int funcLevel() const override { return _context->funcLevel; }
  const List& vars() const override { return _context->vars; }
  float eventFrequency() const override { return _context->eventFrequency; }
  void setEventFrequency(float seconds) override { _context->eventFrequency = seconds; }
  void multiplyBy(float factor) override { _context->multiplier = factor; }
  void setRounding(Rounding rounding) override { _context->rounding = rounding; }
  void dispose() override;
  void addEventListeners() override;
  void removeEventListeners() override;

 private:
  std::vector<Held<OstrandML>> _tokens;
  std::shared_ptr<Context> _context;
};

// One token.
class OstrandMLLeaf : public OstrandML {
 public:
  OstrandMLLeaf(Map data, Ref<OstrandMLNode> parent,
                std::shared_ptr<OstrandMLNode::Context> context);
  // The kind that "type" names; none, with a log line, for an unknown one.
  static Held<OstrandMLLeaf> Make(const Map& data, Ref<OstrandMLNode> parent,
                                  std::shared_ptr<OstrandMLNode::Context> context);
  // Of the same expression.
  Held<OstrandMLLeaf> copy() const { return Make(_data, _parent, _context); }

  const Map& data() const { return _data; }
  // A column of the design row that "rowSet" and "rowKey" name.
  std::string typeValue(std::string_view column) const;
  // Fields may hold {"type": "var" / "weightedRandom" / "func" / "time" / "lookup"} in place of a
  // value.
  Value getSpecial(const Value& value) const;

  bool canAfford() const override;
  double target() const override;
  double relativeOffset() const override;
  Value asArray() const override { return _data; }
  Held<OstrandObject> who() const override { return _context->who; }
  int funcLevel() const override { return _context->funcLevel; }
  const List& vars() const override { return _context->vars; }
  float eventFrequency() const override { return _context->eventFrequency; }
  void setEventFrequency(float seconds) override { _context->eventFrequency = seconds; }
  void addEventListeners() override {}
  void removeEventListeners() override { _listeners.clear(); }

 protected:
  void sendProgress() override;
  // Made when missing.
  Held<OstrandRow> rowOf(std::string_view rowSet, const std::string& key) const;
  // Of a relative goal.
  Held<OstrandRow> baseline() const;
  void listen(Event<OstrandRow&>& event);

  Map _data;

 private:
  void afterTemporaryOff();

  Ref<OstrandMLNode> _parent;
  std::shared_ptr<OstrandMLNode::Context> _context;
  std::vector<Subscription> _listeners;
  bool _eventsTemporarilyOff = false;
  double _offProgress = 0;  // when the pause began
};

// One column of one row.
class OstrandMLLeafCell : public OstrandMLLeaf {
 public:
  using OstrandMLLeaf::OstrandMLLeaf;
  std::string rowSet() const;
  std::string rowKey() const;
  std::string column() const;
  Held<OstrandRow> row() const;  // made when missing; none when the subject has no such row set

  double progress() const override;
  void pay() override;
  void charge() override;
  void merge(const OstrandML& with) override;
  bool isSimilarTo(const OstrandML& token) const override;
  void addEventListeners() override;
};

// A count, sum or the like over the rows of a set.
class OstrandMLLeafRowSet : public OstrandMLLeaf {
 public:
  using OstrandMLLeaf::OstrandMLLeaf;
  std::string rowSet() const;
  Held<OstrandRowSet> getRows() const;

  double progress() const override;
  void addEventListeners() override;
};

// The answer of a static operation of the class OMLMethods.
class OstrandMLLeafMethod : public OstrandMLLeaf {
 public:
  using OstrandMLLeaf::OstrandMLLeaf;
  std::string method() const;
  const List& arguments() const;

  double progress() const override;
};

// Something that the server gives; the client only shows it.
class OstrandMLLeafRow : public OstrandMLLeaf {
 public:
  using OstrandMLLeaf::OstrandMLLeaf;
  bool canAfford() const override { return true; }
  double progress() const override { return 1; }
  double target() const override;
};

// An expression as a field of a template, written as a JSON text or list.
struct OstrandMLString {
  std::string ml;
  Held<OstrandML> render() const { return OstrandML::Make(ml); }
};
template <>
struct Convert<OstrandMLString> {
  static std::string name() { return "OstrandMLString"; }
  static std::optional<OstrandMLString> from(const Value& value) {
    return OstrandMLString{textForm(value)};
  }
  static Value to(const OstrandMLString& expression) { return expression.ml; }
};
