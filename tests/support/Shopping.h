#pragma once
#include "support/RealGame.h"

// A player on the main screen who has had his mail, so that nothing opens by itself.
class Shopping : public RealGame {
 public:
  explicit Shopping(const std::string& portal = "");  // the address of a web portal's page
  void visit(const std::string& portal);  // the app that starts next is the one on that page

  void openShop();
  static std::string item(int id);  // the path of that row of "shop_items" in the topmost place
                                    // that shows it, scrolled into view
  void buy(int id) { touch(item(id) + "/buy"); }
  void claim();  // skips through a reveal and claims it

  int64_t onServer(std::string_view set, std::string_view key, std::string_view column = "amount");
  int64_t inApp(std::string_view set, std::string_view key, std::string_view column = "amount");
  std::string message();  // reads the message that comes next, and closes it
};
