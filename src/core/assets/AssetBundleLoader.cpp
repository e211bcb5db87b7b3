/*
 * Loads asset archives, hands out the assets in them and shows the views planned for a placement.
 * Rows of the "asset_bundles" table say what to load. Archives that load without a problem stay in
 * bundles, where loadNamed and kept look them up. Lists are loaded one archive at a time, and a
 * download reports its end once, whether by success, error or timeout. Invocations reads a second
 * table, leaves out views that are not due and opens the rest in turn.
 */
#include "core/assets/AssetBundleLoader.h"

#include <deque>
#include <map>
#include <set>

#include "base/Log.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/MonoModal.h"
#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TextHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/rows/OstrandRow.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/App.h"
#include "engine/scene/Timer.h"
#include "engine/system/Device.h"
#include "server/commands/ServerBase.h"
#include "server/reports/BigData.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"

static Global<std::map<std::string, std::shared_ptr<Archive>>> bundles;  // by name in lower case
// A language enters only when all its archives have loaded, so after a failure the next request
// tries again.
static Global<std::set<std::string>> loadedLanguages;
// Callbacks by language; a list that is not empty means that a load is under way.
static Global<std::map<std::string, std::vector<std::function<void()>>>> waitingForLanguage;

static const std::string timeIsUp = "loadTimeout";

// The version is part of the path, so a new version gets a new address: "fonts" in version 3 has
// "/fonts/3/", then the hardware name, then "/fonts".
static std::string address(const TypeRow& row) {
  std::string name = row.getString("name");
  return Config::Address("assetBundles/") + Config::AppPackage + "/" + name + "/" +
         std::to_string(row.getInt("version")) + "/" + Config::HardwareName() + "/" + name;
}

static bool usesBundles() {
  return (AssetBundleLoader::UseBundlesInEditor || !Device::InEditor()) &&
         TypeSelect::Exists("asset_bundles");
}

using Rows = std::vector<Held<TypeRow>>;
// A failure does not stop the list; it turns "all" to false, which then stays false to the end.
// The rows are copied into the callback because it can outlive this call.
static void loadOneByOne(Rows rows, size_t next, bool all, std::function<void(bool all)> done) {
  if (next == rows.size()) return done(all);
  AssetBundleLoader::LoadAssetBundle(
      rows[next], [=](bool loaded) { loadOneByOne(rows, next + 1, all && loaded, done); });
}

void AssetBundleLoader::LoadForBootstrap(std::function<void()> callback) {
  if (!usesBundles()) return callback();
  Rows rows = TypeSelect::Select("asset_bundles")->where("loading", "=", "Bootstrap")->toList();
  // The result is ignored, so the start goes on even when an archive failed.
  loadOneByOne(rows, 0, true, [callback](bool) { callback(); });
}

void AssetBundleLoader::LoadForLanguage(const std::string& langCode,
                                        std::function<void()> callback) {
  if (!usesBundles() || loadedLanguages->contains(langCode)) return callback();
  auto& waiting = (*waitingForLanguage)[langCode];
  waiting.push_back(std::move(callback));
  // The first caller starts the load. A second or third finds the list longer than 1 and just
  // waits.
  if (waiting.size() > 1) return;
  auto table = TypeSelect::Select("asset_bundles")
                   ->where("loading", "=", "Language")
                   ->where("lang", "=", langCode);
  loadOneByOne(table->toList(), 0, true, [langCode](bool all) {
    if (all) loadedLanguages->insert(langCode);
    // The list is emptied before the callbacks run, so one that asks for the language again does
    // not alter the list being walked. They are told after a failure too.
    for (const auto& tell : std::exchange((*waitingForLanguage)[langCode], {})) tell();
  });
}

static void report(const std::string& name, const std::string& problem) {
  Log::Warning("Asset archive " + name + ": " + problem);
  // The report holds a timeout without the archive's name and other problems without their detail;
  // the log has both.
  BigDataHelpers::BigDataLog(BigData::Log_type::QA, "assetbudle",
                             problem == timeIsUp ? timeIsUp : "loadErrror  " + name);
}

namespace {
// What the callbacks of one download share. The archive doubles as a flag: once it is null, the
// download is over.
struct Download {
  std::shared_ptr<Archive> archive;
  Subscription frames;
  Timer limit;
};
}  // namespace

void AssetBundleLoader::LoadAssetBundle(const Held<TypeRow>& row,
                                        std::function<void(bool loaded)> callback) {
  std::string name = row->getString("name");
  auto download = std::make_shared<Download>();
  auto end = [download, name, callback = std::move(callback)](const std::string& problem) {
    // Taking the archive out lets only the first end count. If the time limit came first, a later
    // completion stops here, and the callback is not run twice.
    auto archive = std::exchange(download->archive, nullptr);
    if (!archive) return;  // the time was up before
    download->frames.end();
    download->limit.cancel();
    if (problem.empty())
      (*bundles)[TextHelpers::ToLower(name)] = archive;
    else
      report(name, problem);
    OnBundleDownloadCompleted(name);
    callback(problem.empty());
  };
  OnBundleDownloadStarted(name);
  download->archive = Archive::Load(address(*row), row->getInt("version"), [download, end] {
    end(download->archive ? download->archive->error() : "");
  });
  download->frames = App::EachFrame(FrameStage::Frame).add([download] {
    if (download->archive) OnBundleDownloadProgress(download->archive->progress());
  });
  int limit = SettingHelpers::settingInt("assetbundle_timeout", -1);
  // A negative limit, the default when the setting is missing, means no time limit.
  if (limit >= 0) download->limit = Timer::After(nullptr, float(limit), [end] { end(timeIsUp); });
}

void AssetBundleLoader::loadNamed(const std::string& bundleName,
                                  std::function<void(bool loaded)> callback) {
  // An archive already loaded answers at once, without a look at the table.
  if (bundles->contains(TextHelpers::ToLower(bundleName))) return callback(true);
  auto table = TypeSelect::Select("asset_bundles");
  auto row = table ? table->named(bundleName) : nullptr;
  if (row)
    LoadAssetBundle(row, std::move(callback));
  else
    callback(false);
}

std::shared_ptr<void> AssetBundleLoader::kept(std::type_index type, const std::string& bundleName,
                                              std::string assetName,
                                              std::shared_ptr<void> (*read)(const Archive&,
                                                                            const std::string&)) {
  // The type is part of the key, so one asset read as two types is kept twice. "ui/star" from
  // "Main" is kept as "main--ui_star".
  static Global<std::map<std::pair<std::type_index, std::string>, std::shared_ptr<void>>> assets;
  // The changed name is also the one read from the archive, so assets there must be named with
  // underscores instead of slashes.
  std::replace_if(
      assetName.begin(), assetName.end(), [](char c) { return c == '/' || c == '\\'; }, '_');
  std::string bundle = TextHelpers::ToLower(bundleName);
  // A reference, so that the assignment below fills the cache. A failed search leaves it empty,
  // and the next call searches again, perhaps after the bundle has loaded.
  auto& asset = (*assets)[{type, bundle + "--" + assetName}];
  if (asset) return asset;
  auto archive = bundles->find(bundle);
  if (archive == bundles->end()) {
    Log::Warning("Couldn't find bundle: " + bundleName);
  } else {
    asset = read(*archive->second, assetName);
    if (!asset) Log::Warning("Couldn't find asset: " + bundleName + " : " + assetName);
  }
  return asset;
}

// The player's row counts how often each view was shown, and until when that count is kept. One
// that has expired is told to the server, which clears it.
static bool due(const TypeRow& view) {
  const int64_t now = ServerTime::Now(), end = view.getInt64("end_time");
  std::string counter = "abi_" + view.getString("unique_name");
  auto personal = Game::Me->personal();
  if (view.getInt64("start_time") >= now) return false;
  // An end of 0 means no end. The end itself is already too late: with an end of 100, the view is
  // over at 100.
  if (end && end <= now) {
    const int64_t expires = personal->getLong(counter + "_exp");
    if (expires && expires < now) ServerBase::AssetBundleInvokerExpired();
    return false;
  }
  // The view must have showings left, its requirement must be met and its counter-requirement must
  // not; "[]" there rules nobody out.
  return personal->getInt(counter) < view.getInt("max_invokes") &&
         view.getOML("req_ml")->canAfford() &&
         (view.getString("anti_req_ml") == "[]" || !view.getOML("anti_req_ml")->canAfford());
}

static void showOneByOne(std::deque<std::string> views, std::function<void()> done) {
  while (!views.empty()) {
    Ref<Node> view = FactoryHelpers::create(views.front());
    views.pop_front();
    auto* modal = view ? view->get<MonoModal>() : nullptr;
    // A view without a modal has no closing to wait for, so the loop goes straight to the next
    // one.
    if (!modal) continue;
    // A view that already has a parent keeps its place.
    if (!view->parent()) TransformExtensions::SetCanvasLayer(*view, CanvasManager::Layer::Modal);
    // The rest of the list travels in the listener. With modals A and C and a plain B between
    // them, closing A makes B and C in one go, and closing C leads to done.
    return modal->onClose.listen(nullptr, [views, done] { showOneByOne(views, done); });
  }
  if (done) done();
}

void AssetBundleLoader::Invocations(const std::string& placement, std::function<void()> callback) {
  std::deque<std::string> views;
  auto table = TypeSelect::Select("asset_bundle_invocations");
  // A missing table counts as an empty one, so the callback still runs.
  auto planned =
      table ? table->where("placement", "=", placement) : std::make_shared<TypeTable>("");
  for (const TypeRow& view : *planned) {
    if (!due(view)) continue;
    // The server is told when a view is queued, before the first one opens.
    ServerBase::AssetBundleInvoked(view.id());
    views.push_back(view.getString("prefab"));
  }
  showOneByOne(std::move(views), std::move(callback));
}
