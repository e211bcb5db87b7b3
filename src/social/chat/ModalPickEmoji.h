#pragma once
#include <optional>

#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"

class Button;
class Image;
class InputField;
class ChickletEmoji;
class MonoTray;

struct emojiPage {
  std::string name;
  int buttonSpriteIndex = 0;          // which of them stands on its button
  std::vector<std::string> unicodes;  // code points as sprites are named: "1f600"
};

// Adds emoji to the end of an input. There is one for the whole run, hidden between uses.
class ModalPickEmoji : public MonoModal {
  DESCRIBED(ModalPickEmoji, MonoModal)
 public:
  static Ref<ModalPickEmoji> Make(Ref<InputField> inputField);
  // The picker closes with the dialog that holds it.
  void setInputField(Ref<InputField> inputField);
  void setPage(int pageNum);
  void tapPage(int dir);  // through all emoji, whatever their page
  void addEmoji(const std::string& text);
  void close() override;

 private:
  void make();
  std::shared_ptr<Sprite> spriteOf(const std::string& code) const;
  std::optional<int> startAfter(int dir) const;  // where tapPage leads; none past either end
  void turnedTo(int pageNum);

  static inline Global<Ref<ModalPickEmoji>> _Singleton;

  Ref<MonoTray> _emojiTray, _pageTray;
  Ref<Node> _trayRect;
  Ref<Button> _buttonBack, _buttonOn;
  std::vector<emojiPage> _generatedEmojiPages;
  int _startingPageIndex = 0;
  std::vector<Ref<ChickletEmoji>> _emojiChicklets;
  std::vector<std::shared_ptr<Sprite>> _sprites;
  int _index = 0;  // where the arrows stand in _sprites
  Ref<InputField> _inputField;
  Subscription _modal;
};

class ChickletEmoji : public MonoChicklet {
  DESCRIBED(ChickletEmoji, MonoChicklet)
 public:
  void updateSprite(std::shared_ptr<Sprite> sprite);  // none hides it
  void tapEmoji();

 private:
  Ref<Image> _image;
};

// Its data: "index" of its page, "icon", and whether it is "chosen".
class ChickletEmojiPageButton : public MonoChicklet {
  DESCRIBED(ChickletEmojiPageButton, MonoChicklet)
 public:
  void tapPage();
};
