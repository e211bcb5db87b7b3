#pragma once
#include "data/Forward.h"

// JSON as a tree whose nodes know where they sit and whose they are. A map with the key "$oml" is
// an expression over the rows of that object.
class OstrandJSON : public Object, public std::enable_shared_from_this<OstrandJSON> {
 public:
  class Array;
  class Object;
  class OML;
  class Value;

  // From a JSON text, a list or a map; anything else gives an empty map.
  static Held<OstrandJSON> Make(const ::Value& json, Held<OstrandObject> actor);
  static Held<OstrandJSON> ConvertToOstrandJSON(const ::Value& target, ::Value index,
                                                OstrandJSON* parent, Held<OstrandObject> actor);

  virtual ::Value value() const = 0;  // as plain JSON; an expression gives its progress
  // By position or key; throws when there is none. What has no children answers itself, and ignores
  // set().
  virtual Held<OstrandJSON> operator[](const ::Value&) { return shared_from_this(); }
  virtual void set(const ::Value& /*index*/, Held<OstrandJSON> /*node*/) {}
  void setAtIndex(const ::Value& value, const ::Value& index) {
    set(index, ConvertToOstrandJSON(value, index, this, _actor));
  }
  // The nearest node of that name or position: this one, a child, or the same further out. None
  // without one.
  Held<OstrandJSON> getValueInParent(const ::Value& index);
  const Held<OstrandObject>& actor() const { return _actor; }

 protected:
  OstrandJSON(::Value index, OstrandJSON* parent, Held<OstrandObject> actor)
      : _actor(std::move(actor)), _index(std::move(index)), _parent(parent) {}
  virtual Held<OstrandJSON> child(const ::Value&) const { return nullptr; }

  Held<OstrandObject> _actor;

 private:
  ::Value _index;
  Ref<OstrandJSON> _parent;
};

class OstrandJSON::Array : public OstrandJSON {
 public:
  Array(const List& items, ::Value index, OstrandJSON* parent, Held<OstrandObject> actor);
  const List& raw() const { return _original; }
  const std::vector<Held<OstrandJSON>>& nodes() const { return _src; }
  ::Value value() const override;
  Held<OstrandJSON> operator[](const ::Value& index) override;
  void set(const ::Value& index, Held<OstrandJSON> node) override;  // the index must be an int

 private:
  Held<OstrandJSON> child(const ::Value& index) const override;
  std::vector<Held<OstrandJSON>> _src;
  List _original;
};

class OstrandJSON::Object : public OstrandJSON {
 public:
  Object(const Map& entries, ::Value index, OstrandJSON* parent, Held<OstrandObject> actor);
  bool containsKey(std::string_view key) const { return bool(child(key)); }
  ::Value value() const override;
  Held<OstrandJSON> operator[](const ::Value& key) override;
  void set(const ::Value& key, Held<OstrandJSON> node) override;

 private:
  Held<OstrandJSON> child(const ::Value& key) const override;
  std::vector<std::pair<std::string, Held<OstrandJSON>>> _src;
};

class OstrandJSON::OML : public OstrandJSON {
 public:
  OML(const Map& source, ::Value index, OstrandJSON* parent, Held<OstrandObject> actor);
  ::Value value() const override;

 private:
  Held<OstrandML> _oml;
};

class OstrandJSON::Value : public OstrandJSON {
 public:
  Value(::Value value, ::Value index, OstrandJSON* parent, Held<OstrandObject> actor)
      : OstrandJSON(std::move(index), parent, std::move(actor)), _value(std::move(value)) {}
  ::Value value() const override { return _value; }

 private:
  ::Value _value;
};
