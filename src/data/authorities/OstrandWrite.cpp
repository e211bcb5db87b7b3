/*
 * Collects changed row sets and writes them to disk in batches, and reads them back with a check
 * for damage. A changed set waits in a list that keeps it alive until the timer or an outside call
 * flushes it, and it leaves the list only once its file is written. Reading and writing share one
 * way to name the file and one digest over the JSON, so a change to either means that earlier
 * files are not found or are taken for damaged.
 */
#include "data/authorities/OstrandWrite.h"

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Json.h"
#include "base/Log.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthority.h"
#include "server/commands/ServerBase.h"
#include "server/sign_in/Authentications.h"
#include "server/start/Config.h"
#include "services/Services.h"
#include "services/WebPage.h"

namespace Tarnwell::Ostrand {

bool OstrandWrite::CloudSaveEnabled() { return Config::CloudSave.get() == CloudSave::Enabled; }

// In a browser several people may share the files. Their ids come from outside, so they are checked
// like the rest.
static std::optional<std::string> personalFolder() {
  switch (Config::DistributionPlatform()) {
    case PublishingEngine::DistributionPlatform::Kongregate:
      return PublishingEngine::AuthenticationKongregate::UserId();
    case PublishingEngine::DistributionPlatform::FacebookCanvas:
      return PublishingEngine::AuthenticationFacebook::UserId.get();
    default:
      return {};
  }
}

static std::string checkedName(std::string_view name) {
  if (name.empty() || name == ".." || name.find_first_of("/\\") != name.npos)
    throw std::runtime_error("No name for a file: " + std::string(name));
  return std::string(name);
}

// With the distribution name "Web", person "42", type "User", id "7" and row set "items" this
// gives "deviceAuthority/Web/42/User_7/items.json"; on platforms without a person the "42/" is
// left out.
std::string OstrandWrite::FileName(std::string_view objectType, std::string_view objectId,
                                   std::string_view rowSet) {
  std::string folder = "deviceAuthority/" + Config::DistributionName();
  if (auto person = personalFolder()) folder += "/" + checkedName(*person);
  return folder + "/" + checkedName(objectType) + "_" + checkedName(objectId) + "/" +
         checkedName(rowSet) + ".json";
}

static Files::Path fileOf(const OstrandRowSet& rowSet) {
  const OstrandObject& object = rowSet.ostrandObject();
  return Files::Data() / OstrandWrite::FileName(object.type(), object.id(), rowSet.name());
}

// Finds damage; whoever wants to change the file can.
static std::string digest(std::string_view json) { return Digest::Md5(std::string(json) + "rows"); }

void OstrandWrite::Read(OstrandRowSet& rowSet) {
  Files::Path file = fileOf(rowSet);
  auto text = Files::Read(file);
  if (!text) return;
  // Without a line break find gives npos, so both positions are held to the text's size, as substr
  // throws beyond it. For "ab\n{}" end is 2 and the JSON starts at 3.
  size_t end = std::min(text->find('\n'), text->size());
  std::string_view json = std::string_view(*text).substr(std::min(end + 1, text->size()));
  auto rows = Json::Read(json);
  if (digest(json) == text->substr(0, end) && rows && rows->isMap())
    return rowSet.setNativeData(rows->map());

  Files::Path kept = file;
  kept += ".damaged";
  std::error_code ignored;
  std::filesystem::rename(file, kept, ignored);
  Log::Error("Damaged rows are kept as " + kept.string());
}

bool OstrandWrite::Write(const OstrandRowSet& rowSet) {
  std::string json = Json::Write(rowSet.nativeData());
  return Files::Write(fileOf(rowSet), digest(json) + "\n" + json);
}

void OstrandWrite::becameDirty(OstrandRowSet& rowSet) {
  _dirtyRowSets.push_back(rowSet.shared_from_this());
  // Only a change that finds no timer running starts one. A flush from elsewhere doesn't stop the
  // timer, which then writes what has gathered since, or nothing.
  if (std::exchange(_scheduled, true)) return;
  Timer::After(this, 120, [this] {
    _scheduled = false;
    flush();
  });
}

void OstrandWrite::flush() {
  if (_dirtyRowSets.empty()) return;
  // Raised once per flush that has something to write, before the first file is written.
  if (auto player = _authority.me()) {
    auto row = player->getOrCreateDefaultRow();
    row->set("cloud_save_sequence", row->getInt("cloud_save_sequence") + 1);
  }
  // Those that could not be written stay for the next time.
  std::erase_if(_dirtyRowSets, [](const auto& rowSet) {
    if (!Write(*rowSet)) return false;
    rowSet->deviceAuthorityWritten();
    return true;
  });
  // In Emscripten false copies the files from memory to the browser's storage; true would load
  // them from there.
  if (Config::HardwarePlatform() == PublishingEngine::HardwarePlatform::WebGL)
    Services::Get<WebPage>().call("FS.syncfs", {false});
  if (CloudSaveEnabled() && Game::Me) ServerBase::CloudSave();
}

}  // namespace Tarnwell::Ostrand
