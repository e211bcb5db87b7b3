/*
 * Tests what the engine learns from and asks of the system: opening addresses, the platform it
 * acts as, language, clipboard and screen measures. The stage stands in for the outside world and
 * records opened addresses, so nothing really opens.
 */
#include "engine/system/Device.h"

#include <gtest/gtest.h>

#include "engine/system/Screen.h"
#include "support/Stage.h"

TEST(Device, OpensOnlyTheWeb) {
  Stage stage;
  for (auto address :
       {"https://a.example/x", "file:///etc/passwd", "http://b.example", "javascript:1", "-h"}) {
    Device::Open(address);
  }
  EXPECT_EQ(stage.opened(), (std::vector<std::string>{"https://a.example/x", "http://b.example"}));
}

TEST(Device, BelievesToBeAPhone) {
  Stage stage;
  EXPECT_TRUE(Device::InEditor());
  EXPECT_FALSE(Device::ActAs("toaster"));
  // An unknown name is refused and changes nothing; a known one switches platform, type and editor
  // state together.
  EXPECT_TRUE(Device::ActAs("iphone"));
  EXPECT_EQ(*Device::Platform, Device::Kind::IPhone);
  EXPECT_FALSE(Device::InEditor());
  EXPECT_EQ(Device::Type(), "Handheld");
}

TEST(Device, NamesItsLanguage) {
  Stage stage;
  for (auto [system, name] :
       std::map<std::string, std::string>{{"de_AT.UTF-8", "German"},
                                          {"zh_TW.UTF-8", "Chinese Traditional"},
                                          {"zh_CN.UTF-8", "Chinese Simplified"},
                                          {"nb_NO.UTF-8", "Norwegian"},
                                          {"tlh", "Unknown"}}) {
    // The region matters for Chinese, where it decides the script; an unlisted language gives
    // "Unknown".
    setenv("LANG", system.c_str(), 1);
    EXPECT_EQ(Device::Language(), name);
  }
  unsetenv("LANG");
  Device::ChosenLanguage = "Thai";
  EXPECT_EQ(Device::Language(), "Thai");
}

TEST(Device, ClipboardWorksWithoutAWindow) {
  Stage stage;
  Device::SetClipboard("copied");
  EXPECT_EQ(Device::Clipboard(), "copied");
}

TEST(Screen, IsAlwaysOfTheSameFineness) {
  Stage stage;
  // The height is brought to 1920, here by 1920 / 960 = 2, and the same factor applies to width,
  // density and safe area: 20 becomes 40 and 900 becomes 1800.
  Screen::Fit(540, 960, 100, {0, 20, 540, 900});
  EXPECT_EQ(*Screen::Width, 1080);
  EXPECT_EQ(*Screen::Height, 1920);
  EXPECT_EQ(*Screen::DotsPerInch, 200);
  EXPECT_EQ(*Screen::SafeArea, (Rect{0, 40, 1080, 1800}));
  Screen::Fit(1920, 960, 100, {0, 0, 1920, 960});
  EXPECT_EQ(*Screen::Width, 3840);
  EXPECT_EQ(*Screen::Height, 1920);
}
