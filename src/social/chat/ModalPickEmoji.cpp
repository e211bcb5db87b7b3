/*
 * Lets the player tap emoji that are written to the end of an input field. One picker is built on
 * first use and shown again later, each time with the field that is to receive the letters. Its
 * grid of chicklets is made once and then refilled, with a page from the data (setPage) or a
 * stretch of the whole sprite list (tapPage); both end in turnedTo(), which brings the buttons
 * into line. A tap turns the sprite's name into a letter and hands it up to the picker, which
 * inserts it.
 */
#include "social/chat/ModalPickEmoji.h"

#include <algorithm>

#include "base/Utf8.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/lists/MonoTray.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/text/RichText.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"

template <>
struct Convert<emojiPage> {
  static std::string name() { return "emojiPage"; }
  static std::optional<emojiPage> from(const Value& value) {
    auto codes = value["unicodes"].to<std::vector<std::string>>();
    const int icon = value["buttonSpriteIndex"].toInt().value_or(0);
    // A page is refused without its list or with an icon outside it. A negative icon becomes a
    // huge size_t and fails, and so does an empty list, since 0 >= 0. make() relies on this when
    // it indexes the list.
    if (!codes || size_t(icon) >= codes->size()) return {};
    return emojiPage{std::string(value["name"].text()), icon, std::move(*codes)};
  }
  static Value to(const emojiPage& page) {
    return Map{{"name", page.name},
               {"buttonSpriteIndex", page.buttonSpriteIndex},
               {"unicodes", List(page.unicodes.begin(), page.unicodes.end())}};
  }
};

void ModalPickEmoji::describe(Class<ModalPickEmoji>& c) {
  using T = ModalPickEmoji;
  c.field("_emojiTray", &T::_emojiTray)
      .field("_pageTray", &T::_pageTray)
      .field("_trayRect", &T::_trayRect);
  c.field("_buttonBack", &T::_buttonBack).field("_buttonOn", &T::_buttonOn);
  c.field("_generatedEmojiPages", &T::_generatedEmojiPages)
      .field("_startingPageIndex", &T::_startingPageIndex);
  c.global("Make", &T::Make).operation("setPage", &T::setPage).operation("tapPage", &T::tapPage);
}

Ref<ModalPickEmoji> ModalPickEmoji::Make(Ref<InputField> inputField) {
  if (!_Singleton.get()) {
    _Singleton = FactoryHelpers::create<ModalPickEmoji>("modal/modalPickEmoji");
    _Singleton->make();
  } else if (!_Singleton->node().ownShown()) {
    _Singleton->restore();
  }
  _Singleton->node().toLast();
  _Singleton->setInputField(inputField);
  return _Singleton;
}

void ModalPickEmoji::make() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::DoNotDestroy);
  // Emoji are named by their code points, the others by words.
  for (const std::string& name : RichText::SpriteNames()) {
    auto sprite = name.find_first_not_of("0123456789abcdef") == std::string::npos
                      ? Sprite::Find(name)
                      : nullptr;
    // Names without a sprite are left out, because spriteOf() reads the name of each entry without
    // a null check.
    if (sprite) _sprites.push_back(sprite);
  }
  size_t longest = 0;
  // Kept outside the loop, so a page whose own icon has no sprite takes the one of the page before
  // it.
  std::shared_ptr<Sprite> icon;
  for (const emojiPage& page : _generatedEmojiPages) {
    longest = std::max(longest, page.unicodes.size());
    if (auto own = spriteOf(page.unicodes[size_t(page.buttonSpriteIndex)])) icon = own;
    // "index" is the number of buttons before this one is added, so they count from 0 like
    // _generatedEmojiPages.
    _pageTray->addDefaultChicklet(std::make_shared<TieInDataSource>(
        Map{{"index", _pageTray->chicklets().count()}, {"icon", icon}, {"chosen", false}}));
  }
  // As many as the longest page needs, but no more than there are sprites, which keeps _sprites[i]
  // in range: pages of 40 and 60 with 50 sprites give 50 chicklets.
  for (size_t i = 0; i < std::min(longest, _sprites.size()); ++i) {
    _emojiChicklets.emplace_back(_emojiTray->addDefaultChicklet()->get<ChickletEmoji>());
    _emojiChicklets.back()->updateSprite(_sprites[i]);
  }
  setPage(_startingPageIndex);
}

std::shared_ptr<Sprite> ModalPickEmoji::spriteOf(const std::string& code) const {
  auto found = std::ranges::find(_sprites, code, &Sprite::name);
  return found == _sprites.end() ? nullptr : *found;
}

void ModalPickEmoji::setInputField(Ref<InputField> inputField) {
  _inputField = inputField;
  auto* owner = inputField->node().above<MonoModal>();
  _modal = owner ? owner->onModalClose.add(this, [this] { close(); }) : Subscription();
}

void ModalPickEmoji::setPage(int pageNum) {
  const auto& codes = _generatedEmojiPages.at(size_t(pageNum)).unicodes;
  for (size_t i = 0; i < _emojiChicklets.size(); ++i) {
    auto sprite = i < codes.size() ? spriteOf(codes[i]) : nullptr;
    if (sprite || i >= codes.size()) _emojiChicklets[i]->updateSprite(sprite);
  }
  turnedTo(pageNum);
}

std::optional<int> ModalPickEmoji::startAfter(int dir) const {
  constexpr int step = 50, fewest = 28;  // a page of less is not worth turning to
  // With 120 sprites, 0 leads on to 50, since 50 + 28 <= 120, but 50 does not lead on to 100,
  // since 128 > 120. Back from 0 would be -50, so there is nothing.
  const int start = _index + dir * step;
  return start >= 0 && start + fewest <= int(_sprites.size()) ? std::optional(start) : std::nullopt;
}

void ModalPickEmoji::tapPage(int dir) {
  const auto start = startAfter(dir);
  if (!start) return;
  _index = *start;
  for (size_t i = 0, at = size_t(_index); i < _emojiChicklets.size(); ++i, ++at)
    _emojiChicklets[i]->updateSprite(at < _sprites.size() ? _sprites[at] : nullptr);
  turnedTo(-1);
}

// -1: among the arrows' pages, of which no button is chosen.
void ModalPickEmoji::turnedTo(int pageNum) {
  _trayRect->setAnchored({_trayRect->anchored().x, 0});
  _buttonBack->setInteractable(startAfter(-1).has_value());
  _buttonOn->setInteractable(startAfter(1).has_value());
  for (Node* button : _pageTray->chicklets().children()) {
    auto& data = button->need<TieInDispatcher>();
    data.lastDataSource()->set("chosen", int(button->index()) == pageNum);
    data.redispatch();
  }
}

void ModalPickEmoji::addEmoji(const std::string& text) {
  if (!_inputField) return;
  _inputField->focus();  // which puts the caret at the end
  _inputField->insert(text);
}

void ModalPickEmoji::close() {
  if (!node().ownShown()) return;
  // The picker outlives this use, and its next input may belong to another dialog or to none.
  _modal.end();
  // The picker also closes along with the dialog of its input, and then the field may no longer be
  // on the screen.
  if (_inputField && _inputField->node().shown()) _inputField->focus();
  closeAndRetain();
}

void ChickletEmoji::describe(Class<ChickletEmoji>& c) {
  c.field("_image", &ChickletEmoji::_image).operation("tapEmoji", &ChickletEmoji::tapEmoji);
}

void ChickletEmoji::updateSprite(std::shared_ptr<Sprite> sprite) {
  node().show(bool(sprite));
  if (sprite) _image->setSprite(std::move(sprite));
}

void ChickletEmoji::tapEmoji() {
  // The name is read as a hexadecimal number: "1f600" gives 128512, which is four bytes in UTF-8.
  // stoul throws on a name that does not start with such digits, so the filter in make() matters
  // here.
  const char32_t letter = char32_t(std::stoul(_image->sprite()->name, nullptr, 16));
  node().above<ModalPickEmoji>()->addEmoji(Utf8::Of({&letter, 1}));
}

void ChickletEmojiPageButton::describe(Class<ChickletEmojiPageButton>& c) {
  c.operation("tapPage", &ChickletEmojiPageButton::tapPage);
}

void ChickletEmojiPageButton::tapPage() {
  node().above<ModalPickEmoji>()->setPage(lastDataSource()->getInt("index"));
}
