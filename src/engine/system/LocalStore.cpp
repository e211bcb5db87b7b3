#include "engine/system/LocalStore.h"

#include "base/Files.h"
#include "base/Json.h"
#include "base/Log.h"
#include "engine/scene/App.h"
#include "engine/scene/Timer.h"

namespace {
// One file, read when it is first asked and written some time after a change.
class Shelf {
 public:
  Shelf(const char* file, Files::Access access) : _file(file), _access(access) {}

  const Map& values() {
    if (!_isLoaded) load();
    return _values;
  }

  void set(std::string_view key, const Value& value) {
    if (const Value* old = values().find(key); old && old->sameKind(value)) return;
    _values.set(key, value);
    changed();
  }

  void remove(std::string_view key) {
    if (values().has(key) && _values.remove(key)) changed();
  }

  // What cannot be written now, on a full disk, is written the next time.
  void save() {
    if (!_isChanged) return;
    const std::string all = Json::Write(_values);
    _isChanged = !Files::Write(Files::Data() / _file, all, _access);
    if (!_isChanged && isPrecious()) Files::Write(spare(), all, _access);
  }

 private:
  void load() {
    _isLoaded = true;
    App::Quitting->listen(nullptr, [this] { writeAtOnce(true); });
    App::Paused->listen(nullptr, [this](bool paused) { writeAtOnce(paused); });
    const Files::Path file = Files::Data() / _file;
    if (!Files::Exists(file)) {
      _isChanged = isPrecious() && read(spare());  // the app was ended before it was whole again
      return;
    }
    if (read(file)) return;
    const std::string kept = file.string() + ".damaged";
    std::error_code ignored;
    std::filesystem::rename(file, kept, ignored);
    _isChanged = isPrecious() && read(spare());
    Log::Error(std::string(_file) + " is damaged and " +
               (_isChanged ? "comes back from its spare copy" : "starts anew") +
               "; it is kept as " + kept);
    save();
  }

  bool read(const Files::Path& file) {
    Value content = Json::ReadOrNone(Files::Read(file).value_or(""));
    _values = content.map();
    return content.isMap();
  }

  // The player's account hangs on his secrets.
  bool isPrecious() const { return _access == Files::Access::UserAlone; }
  Files::Path spare() const { return Files::Data() / (std::string(_file) + ".spare"); }

  void changed() {
    _isChanged = true;
    if (_writesAtOnce)
      save();
    else if (!_saving.running())
      _saving = Timer::After(nullptr, 1, [this] { save(); });
  }

  // A paused app may be ended without a word, and one that quits has no later.
  void writeAtOnce(bool yes) {
    _writesAtOnce = yes;
    save();
  }

  const char* _file;
  Files::Access _access;
  Map _values;
  bool _isLoaded = false, _isChanged = false, _writesAtOnce = false;
  Timer _saving;
};
}  // namespace

static Global<Shelf> facts{Shelf("store.json", Files::Access::Everyone)};
static Global<Shelf> secrets{Shelf("secrets.json", Files::Access::UserAlone)};

int LocalStore::Int(std::string_view key, int otherwise) {
  const Value* value = facts->values().find(key);
  return value ? value->toInt().value_or(otherwise) : otherwise;
}

int64_t LocalStore::Time(std::string_view key) { return facts->values()[key].toLong().value_or(0); }

std::string LocalStore::Text(std::string_view key, std::string_view otherwise) {
  const Value* value = facts->values().find(key);
  return std::string(value && value->isText() ? value->text() : otherwise);
}

void LocalStore::Set(std::string_view key, const Value& value) { facts->set(key, value); }
bool LocalStore::Has(std::string_view key) { return facts->values().has(key); }
void LocalStore::Remove(std::string_view key) { facts->remove(key); }

std::string LocalStore::Secret(std::string_view key) {
  return std::string(secrets->values()[key].text());
}

void LocalStore::SetSecret(std::string_view key, std::string_view text) {
  if (text.empty())
    secrets->remove(key);
  else
    secrets->set(key, text);
}

void LocalStore::Save() {
  facts->save();
  secrets->save();
}
