// What a device keeps of its own, saved for the player's next device. The newest save counts.
#include "backend/Commands.h"
#include "base/Digest.h"
#include "base/Json.h"

namespace backend {
namespace {
int save(Call& call) {
  constexpr size_t largest = 100000;  // a small one could unpack to a thousand times its size
  const auto data = Digest::UnpackText(call.text("blob"), largest);
  if (!data || !Json::ReadOrNone(*data).isMap()) return BadField;
  if (call.whole("sequence") <= call.mine("personal").whole("cloud_save_sequence")) return Refused;
  call.world.database.run("INSERT OR REPLACE INTO cloudSaves VALUES (?, ?, ?)",
                          {call.user, call["sequence"], *data});
  call.mine("personal").set("cloud_save_sequence", call["sequence"]);
  call.mine("users").set("cs_seq", call["sequence"]);  // by which the save is asked for
  return Done;
}

int load(Call& call) {
  const auto saved = call.world.database.run(
      "SELECT data FROM cloudSaves WHERE user = ? AND sequence = ?", {call.user, call["sequence"]});
  if (saved.empty()) return Refused;
  call.reply.set("blob", saved[0][0]);
  return Done;
}

const Commands cloudSaves{
    {"CloudSave", {whole("sequence", 1), text("blob", 100000)}, save},
    {"CloudLoad", {whole("sequence", 0)}, load},
};
}  // namespace
}  // namespace backend
