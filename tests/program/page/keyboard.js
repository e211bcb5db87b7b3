// The phone's keyboard.
const assert = require('assert'), test = require('node:test');
const Page = require('../../support/Page.js');

// With a finger on the page, whose keyboard leaves `free` points of 800.
function follow(page, form) {
  const { fingers = 5, isFocused = true, text = '', from = 0, to = from, limit = 0, kind = 'Text',
    lowest = 0, top = 0, free = 800 } = form;
  if (!page.line) {
    const document = page.window.document, canvas = { style: {}, clientHeight: 800 };
    page.line = {
      value: '', selectionStart: 0, selectionEnd: 0, focused: 0,
      setAttribute(name, value) { this[name] = value; },
      setSelectionRange(from, to) {
        this.selectionStart = from;
        this.selectionEnd = to;
      },
      focus(how) { document.activeElement = how.preventScroll && this; ++this.focused; },
      blur() { document.activeElement = null; this.onblur && this.onblur(); },
      addEventListener(kind, work) { this['on' + kind] = work; },
    };
    Object.assign(document, {
      createElement: () => page.line, body: { appendChild: () => {} }, hasFocus: () => true,
    });
    Object.assign(page.window, {
      navigator: { maxTouchPoints: fingers }, scrollTo: (x, y) => page.scrolled = [x, y],
      _webWritten: (text, from, to) => page.heard.push([text, from, to].join()),
      _webLeft: () => page.heard.push('left'),
    });
    page.window.Module.canvas = canvas;
    page.load('browser/keyboard.js');
  }
  page.window.visualViewport = { offsetTop: top, height: free };
  page.window.webFollowField(isFocused, text, from, to, limit, kind, lowest);
  return page.line;
}

test('the field and the line of the keyboard follow each other, whichever changes', () => {
  const page = new Page(), line = follow(page, { text: 'é', from: 1 });
  assert.deepEqual([line.value, line.selectionStart, line.selectionEnd], ['é', 1, 1]);
  Object.assign(line, { value: 'éa', selectionStart: 1, selectionEnd: 2 });
  line.oninput();
  line.oninput();
  assert.deepEqual(page.heard, ['éa,2,3']);  // in bytes
  follow(page, { text: 'éa', from: 1, to: 2 });
  line.selectionStart = 0;  // only the caret moves, which no event tells
  follow(page, { text: 'éa', from: 1, to: 2 });
  assert.deepEqual(page.heard, ['éa,2,3', 'éa,0,3']);
  for (let i = 0; i < 2; ++i) follow(page, { text: '' });  // the game has sent it
  assert.deepEqual([line.value, line.selectionEnd], ['', 0]);
  assert.equal(page.heard.length, 2);
  Object.assign(line, { value: 'éa', selectionStart: 0, selectionEnd: 2 });
  line.oninput();  // the same once more
  assert.equal(page.heard.length, 3);
});

test('Enter sends a line, but neither confirms a Japanese word nor ends a message', () => {
  const breaks = { inputType: 'insertLineBreak' };  // what the browser would do next
  for (const [kind, event, heard] of [['Text', breaks, ['0,0,0']], ['Text', { key: 'a' }, []],
    ['Text', { isComposing: true }, []], ['Text', { keyCode: 229 }, []], ['Lines', breaks, []],
    ['Text', { isComposing: true, ...breaks }, ['0,0,0']]]) {
    const page = new Page(), line = follow(page, { kind: kind });
    let isOurs = 0, writes = true;
    const key = {
      key: 'Enter', preventDefault: () => writes = false, stopPropagation: () => ++isOurs, ...event,
    };
    for (const when of ['onkeydown', 'onkeypress', 'onkeyup']) line[when](key);
    if (writes) line.onbeforeinput(key);
    assert.deepEqual([page.heard, writes], [heard, !heard.length]);
    assert.equal(isOurs, 3);  // or SDL would take it for one of a real keyboard, too
  }
});

test('each field gets the keyboard that suits it', () => {
  const page = new Page();
  for (const [kind, ...wanted] of [
    ['Text', 'text', 'sentences', 'on', 'done'], ['Name', 'text', 'words', 'off', 'done'],
    ['Code', 'text', 'characters', 'off', 'done'], ['Email', 'email', 'none', 'off', 'done'],
    ['Number', 'numeric', 'none', 'off', 'done'], ['Lines', 'text', 'sentences', 'on', 'enter']]) {
    const line = follow(page, { kind: kind, limit: 12 });
    assert.deepEqual(
      [line.inputMode, line.autocapitalize, line.autocorrect, line.enterKeyHint], wanted);
    assert.equal(line.maxLength, 12);
  }
  assert(follow(page, {}).maxLength > 10000);
});

test('the picture moves up as far as the keyboard would hide the field, and back', () => {
  const page = new Page(), style = () => page.window.Module.canvas.style.transform;
  follow(page, { lowest: 300, free: 450 });
  assert(!style());
  follow(page, { lowest: 638, free: 450 });
  assert.equal(style(), 'translateY(-200px)');
  follow(page, { lowest: 638, free: 450, top: 50 });  // iPhones have moved the page already
  assert.equal(style(), 'translateY(-150px)');
  follow(page, { isFocused: false });
  assert.equal(style(), '');
  assert.notEqual(page.window.document.activeElement, page.line);
  assert.deepEqual(page.scrolled, [0, 0]);

  const desk = new Page();  // whose keys SDL hears
  follow(desk, { fingers: 0, lowest: 638, free: 450 });
  assert.equal(desk.line.focused, 0);
});

test('a keyboard that was put away ends the writing, and a touch on the field brings it back', () => {
  const page = new Page(), line = follow(page, { free: 600 });
  line.blur();
  assert.deepEqual(page.heard, ['left']);
  follow(page, { free: 600 });
  page.window.Module.touched = true;
  follow(page, { free: 600 });
  assert.equal(line.focused, 2);  // it is up
  follow(page, { free: 790 });
  assert.equal(line.focused, 3);
  assert.deepEqual(page.heard, ['left']);
  page.window.document.hasFocus = () => false;  // he looks at another page
  line.blur();
  assert.deepEqual(page.heard, ['left']);
  page.window.document.hasFocus = () => true;
  follow(page, { free: 600 });
  line.blur();
  assert.deepEqual(page.heard, ['left', 'left']);
});
