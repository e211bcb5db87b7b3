/*
 * Runs the built programs with good and bad arguments through the shell, and checks their exit
 * status and that their output names the cause.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>

#include "base/Files.h"
#include "support/Client.h"

namespace {
TEST(Arguments, AFailureEndsTheProgramAndIsNamed) {
  DataFolder folder;
  // The programs lie beside this test's own executable, which Linux names in /proc/self/exe.
  const std::string programs = std::filesystem::read_symlink("/proc/self/exe").parent_path(),
                    said = folder.path / "said";
  const std::string game = "pellorin --data " + folder.path.string() + " --size 90x160 ";
  const struct {
    std::string command;
    int status;
    std::string says;
  } cases[] = {
      {game + "--help", 0, "--offscreen"},
      {game + "--size big", 1, "--size big"},
      {game + "--colour", 1, "--colour"},
      {game + "--offscreen --data /dev/null/me", 1, "data folder /dev/null/me"},
      {game, 1, "No screen"},
      {"pellorin --offscreen", 1, "./play"},
      {game + "--offscreen --after 0 --png /dev/null/me.png", 1, "No picture was written"},
      {game + "--offscreen --patience 0.1 --tap unicorn --png " +
           (folder.path / "instead.png").string(),
       1, "unicorn did not come"},
      {"backend --help", 0, "--idle"},
      {"backend --port many", 1, "--port many"},
  };
  Files::Write(folder.path / "server.json", R"({"endpoint": "http://127.0.0.1:9/"})");
  for (const auto& [command, status, says] : cases) {
    // Without a screen device the bare command goes through and has to fail with "No screen".
    if (command == game && Files::Exists("/dev/dri")) continue;  // it would play on the console
    // The game's commands get a server address on this machine's port 9, in place of their usual
    // one.
    const std::string server =
        command.starts_with(game) ? " --server " + (folder.path / "server.json").string() : "";
    // Without these variables no desktop session can be found. Both output streams go to one file,
    // written over for each case.
    const std::string line =
        "env -u DISPLAY -u WAYLAND_DISPLAY -u XDG_RUNTIME_DIR -u SDL_VIDEODRIVER '" + programs +
        "'/" + command + server + " >" + said + " 2>&1";
    const int ended = std::system(line.c_str());
    EXPECT_EQ(WEXITSTATUS(ended), status) << command;
    EXPECT_NE(Files::Read(said)->find(says), std::string::npos)
        << command << ": " << *Files::Read(said);
  }
  // The failed wait for the unicorn still leaves a picture that shows why.
  EXPECT_TRUE(Files::Exists(folder.path / "instead.png"))
      << "what was there instead of the unicorn";
}
}  // namespace
