#pragma once
#include <map>

#include "base/Columns.h"
#include "base/Global.h"
#include "data/rows/Ostrand.h"
#include "data/rows/OstrandObject.h"

namespace Tarnwell::Ostrand {

// Owner of data objects and of the definitions that say which row sets each type of object has.
class OstrandAuthority : public Object {
 public:
  // Off: replies change rows without a word (only a row's onBeforeDelete and the notices of the
  // next frame remain).
  static inline Global<bool> SEND_EVENTS{true};

  std::string auth;  // the session token; "" until sign-in. Never log it.
  Columns columns;   // of the rows, as the server has told them

  OstrandAuthority();
  ~OstrandAuthority() override;

  // Made at the first request; the type must be defined by then, else this throws.
  Held<OstrandObject> get(const Value& id, std::string_view type);
  // T: a class registered with ObjectClass.
  template <class T>
  Held<T> get(const Value& id) {
    return std::dynamic_pointer_cast<T>(get(id, T::ObjectType));
  }

  // {row-set name: [key column, ...]}. Objects that are there already keep the row sets they have.
  virtual void addDef(std::string_view type, const Map& definition);
  // Row-set names; throws without a definition.
  std::vector<std::string> getDef(std::string_view type) const;
  // Throws, too.
  const std::vector<std::string>& getKeys(std::string_view type, std::string_view rowSet) const;
  Map rowSetDefs() const;  // as addDef takes it, by type

  // One instruction of the server. What cannot be applied is logged and skipped.
  void update(const Map& meta, Map data);
  void delete_(const Map& meta);

  // The signed-in player.
  virtual Held<User> me() = 0;
  // Exchanges the credentials of the platforms for a session. The reply names no "userId" when that
  // failed.
  virtual void authenticate(const Map& credentials,
                            std::function<void(const Map& reply)> callback) = 0;

  virtual bool keepsFiles() const { return false; }  // true for the device authority
  OstrandWrite& write() { return *_write; }
  bool ready() const { return _ready; }
  void flush();  // at pause and quit

  std::string serialize(const OstrandObject& object) const;
  Held<OstrandObject> deserialze(std::string_view text, bool reset);

 protected:
  bool _ready = false;

 private:
  struct Definition {
    std::string type;
    // With their key columns.
    std::vector<std::pair<std::string, std::vector<std::string>>> rowSets;
  };
  const Definition& definition(std::string_view type) const;

  std::vector<Definition> _definitions;
  std::map<std::string, std::map<std::string, Held<OstrandObject>, std::less<>>, std::less<>>
      _objects;
  std::unique_ptr<OstrandWrite> _write;
};

}  // namespace Tarnwell::Ostrand
