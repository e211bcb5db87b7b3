/*
 * Fills TypeSelect with the design tables and both authorities with their definitions. LoadFile
 * has to go first, since the hashes of the tables it registers are what Refresh sends to the
 * server. The hashes in the reply then pick the tables that WriteFile keeps for the next start.
 * The callback runs at once when there is no connection, otherwise after the reply has been dealt
 * with.
 */
#include "data/tables/TypeDataLoader.h"

#include "base/Files.h"
#include "base/Json.h"
#include "base/Log.h"
#include "data/authorities/OstrandAuthorityDevice.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/Resources.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"

static Files::Path jsonFilePath() { return Files::Data() / "typeData.json"; }

TypeDataLoader::TypeDataLoader(std::function<void()> callback) {
  // Sets the flag and reads the old one in one step. A second loader skips the file and the server
  // but still calls back, so whoever waits for it goes on.
  if (std::exchange(_AlreadyLoaded.get(), true)) {
    Log::Error("Type Data Has Already Been Loaded.  This should only ever be called once!");
    callback();
    return;
  }
  LoadFile();
  if (PlatformHelpers::InternetAvailable())
    Refresh(std::move(callback));
  else
    callback();
}

void TypeDataLoader::Refresh(std::function<void()> callback) {
  std::map<std::string, std::string> hashes;
  for (const std::string& name : TypeSelect::TableList())
    hashes[name] = TypeSelect::Select(name)->hash();
  ServerBase::TypesGetCachable(hashes, [callback = std::move(callback)](const auto& request) {
    // A reply without hashes says nothing about the tables: the file stays as it is.
    const Value& current = request->field("hashes");
    if (current.isMap()) WriteFile(current.map());
    callback();
  });
}

static void addDefinitions(OstrandAuthority& authority, const Value& definitions) {
  for (auto [type, definition] : definitions.map()) authority.addDef(type, definition.map());
}

void TypeDataLoader::LoadFile() {
  auto text = Files::Read(jsonFilePath());
  if (!text) text = Resources::Read("typeData.json");  // a build may ship them
  if (!text) return;
  Value file = Json::ReadOrNone(*text);
  // Leaves before anything is registered, so no table of this file adds a hash to what Refresh
  // sends.
  if (!file["type"].isMap())
    return Log::Error("The file of design tables is damaged; all of them are loaded again");
  for (auto [name, table] : file["type"].map())
    TypeSelect::Register(
        std::make_shared<TypeTable>(std::string(name), table["data"], textForm(table["hash"])));
  addDefinitions(OstrandAuthorityServer::Singleton(), file["defs"]);
  if (file.map().has("deviceDefs"))
    addDefinitions(OstrandAuthorityDevice::Singleton(), file["deviceDefs"]);
}

void TypeDataLoader::WriteFile(const Map& hashes) {
  Map tables;
  // A table for which the reply has no hash is left out of the file, so the next LoadFile does not
  // register it from there.
  for (const std::string& name : TypeSelect::TableList())
    if (const Value* hash = hashes.find(name))
      tables.set(name, Map{{"hash", *hash}, {"data", TypeSelect::Select(name)->data()}});
  Files::Write(jsonFilePath(),
               Json::Write(Map{{"type", std::move(tables)},
                               {"defs", OstrandAuthorityServer::Singleton().rowSetDefs()},
                               {"deviceDefs", OstrandAuthorityDevice::Singleton().rowSetDefs()}}));
}
