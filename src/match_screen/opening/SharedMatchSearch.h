#pragma once
#include <cstdint>
#include <functional>

#include "base/Global.h"
#include "core/machines/MonoStateMachine.h"

class Text;

// Covers the match screen while an opponent is looked for: a turning wheel, a tip and a way out.
class SharedMatchSearch : public MonoStateMachine {
  DESCRIBED(SharedMatchSearch, MonoStateMachine)
 public:
  static inline Global<bool> ShowTips{true};

  static Ref<SharedMatchSearch> Make(std::function<void()> callbackCancel);
  // The wheel gives way to a check mark, and then the action runs; at once when the search is over
  // already.
  void found(std::function<void()> afterAnimation);
  void fadeOut();         // and is gone; only after found()
  void announceReturn();  // to a match that is running: nobody is looked for
  void tapCancel();

 private:
  struct StateEnter;
  struct StateCheckMark;
  struct StateExit;

  void make(std::function<void()> callbackCancel);
  void showTip();

  static inline Global<int> _Tip{0};
  static inline Global<int64_t> _TipTime{0};
  Ref<Node> _tipArea, _chechmark, _spinner;
  Ref<Text> _tip, _title;
  std::function<void()> _callbackCancel;
};
