#pragma once
#include <functional>
#include <memory>
#include <string>
#include <typeindex>

#include "base/Event.h"
#include "base/Global.h"
#include "data/Forward.h"
#include "engine/scene/Archive.h"

// The asset archives that the design table "asset_bundles" names: skins, languages, sounds, views
// of live events. What was loaded stays for the run.
class AssetBundleLoader {
 public:
  static inline Global<bool> UseBundlesInEditor{true};
  static inline Global<Event<const std::string&>> OnBundleDownloadStarted;  // the archive's name
  // 0 to 1, in every frame.
  static inline Global<Event<float>> OnBundleDownloadProgress;
  // With or without success.
  static inline Global<Event<const std::string&>> OnBundleDownloadCompleted;

  // All archives of the start, one after the other. One that fails stops nothing.
  static void LoadForBootstrap(std::function<void()> callback);
  // Those of a language. It counts as loaded, and is not tried again, once all of them came.
  static void LoadForLanguage(const std::string& langCode, std::function<void()> callback);
  static void LoadAssetBundle(const Held<TypeRow>& row, std::function<void(bool loaded)> callback);

  // An asset of a loaded archive: a Template, Sprite, Texture or SoundClip. None, with a log line,
  // when the archive or the asset is missing.
  template <class T>
  static std::shared_ptr<T> LoadFromBundle(const std::string& bundleName,
                                           const std::string& assetName) {
    return std::static_pointer_cast<T>(
        kept(typeid(T), bundleName, assetName,
             [](const Archive& archive, const std::string& name) -> std::shared_ptr<void> {
               return archive.get<T>(name);
             }));
  }
  // The same, after loading the archive when it is not there yet. Gives none for an unknown one.
  template <class T>
  static void LoadFromBundleLazy(const std::string& bundleName, const std::string& assetName,
                                 std::function<void(std::shared_ptr<T>)> callback) {
    loadNamed(bundleName, [=](bool loaded) {
      callback(loaded ? LoadFromBundle<T>(bundleName, assetName) : nullptr);
    });
  }

  // Shows the views that the server has planned for a place in the app, one after the other, and
  // counts them.
  static void Invocations(const std::string& placement, std::function<void()> callback = {});

 private:
  static std::shared_ptr<void> kept(std::type_index type, const std::string& bundleName,
                                    std::string assetName,
                                    std::shared_ptr<void> (*read)(const Archive&,
                                                                  const std::string&));
  static void loadNamed(const std::string& bundleName, std::function<void(bool loaded)> callback);
};
