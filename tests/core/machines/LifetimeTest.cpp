/*
 * Checks that machines, states and hidden nodes may come and go at awkward moments. One state
 * destroys its machine inside its own enter, another does so a frame later from a callback, and
 * the last test enters a state below a hidden page. The first two share the static pointer
 * Dropping::Only, which owns the machine under test.
 */
#include "core/machines/MonoStateMachine.h"
#include "core/machines/StateMachine.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "support/Stage.h"

namespace {
struct Dropping : StateMachine::State {
  static inline std::unique_ptr<StateMachine> Only;
  void enter() override { Only = nullptr; }
};

struct DroppingLater : StateMachine::State {
  static inline int Finished = 0;
  void enter() override {
    nextFrame(later(this, [this] {
      // The counter is a member of the state and is raised after the machine is gone, so the state
      // must outlive its machine until the callback returns.
      Dropping::Only = nullptr;
      Finished = ++steps;
    }));
  }
  int steps = 0;
};

TEST(Lifetime, AStateMayDropItsMachine) {
  Stage stage;
  Dropping::Only = std::make_unique<StateMachine>();
  Dropping::Only->toState<Dropping>();
  Dropping::Only = std::make_unique<StateMachine>();
  Dropping::Only->toState<DroppingLater>();
  stage.frame(2);
  EXPECT_EQ(DroppingLater::Finished, 1);
}

class PageItem : public MonoStateMachine {
  DESCRIBED(PageItem, MonoStateMachine)
 public:
  struct StateFull : MonoState {};
  struct StateEmpty : MonoState {};
};
void PageItem::describe(Class<PageItem>& c) { c.states<StateFull, StateEmpty>(); }

TEST(Lifetime, AStateEnteredOnAHiddenPageShowsWithIt) {
  Stage stage;
  Node& page = Node::Make("page");
  page.hide();
  Map machine{{"type", "PageItem"}, {"_stateObjects", List{"@StateFull", "@StateEmpty"}}};
  List states{Map{{"name", "StateFull"}}, Map{{"name", "StateEmpty"}}};
  Node* item = Template::FromJson(Map{{"components", List{machine}}, {"children", states}}, "item")
                   ->make(&page);
  // The state is entered while the page is hidden, and its object must appear once the page does.
  item->need<PageItem>().toState<PageItem::StateFull>();
  page.show();
  EXPECT_TRUE(Scene::Find("StateFull"));
  EXPECT_FALSE(Scene::Find("StateEmpty"));
  EXPECT_THROW(item->need<Image>(), DeadReference);
}
}  // namespace
