// What the page does about lines that die, phones that sleep and the like: all that takes too long
// or happens too seldom to wait for it in a real browser. PhonesTest.cpp runs it.
const assert = require('assert'), test = require('node:test');
const Page = require('../support/Page.js');

// As the game does it: a sign of life every 2 seconds, 8 of silence, 10 for the attempt.
function connect(page) {
  const kinds = ['opened', 'text', 'bytes', 'error', 'closed'];
  page.window._webSocketSays = (id, kind, bytes) =>
    page.heard.push(kinds[kind] + (bytes && ': ' + bytes));
  page.window.WebSocket = class {
    constructor() {
      page.socket = this;
      this.readyState = 0;
    }
    open(answers) {
      this.send = answers ? () => this.onmessage({ data: '' }) : () => {};
      this.readyState = 1;
      this.onopen();
    }
    close() { this.isClosed = true; }
  };
  page.load('browser/sockets.js');
  return page.window.webSocketOpen('ws://here', 2, 8, 10);
}

test('a line that has died without a word is given up, one that is only quiet is not', async () => {
  const page = new Page();
  connect(page);
  page.socket.open(true);
  await page.pass(60);
  assert.deepEqual(page.heard, ['opened']);
  page.socket.send = () => {};
  await page.pass(13);
  assert.deepEqual(page.heard, ['opened', 'error: The peer has fallen silent', 'closed']);
  assert(page.socket.isClosed);
});

test('a connection that does not come about is given up', async () => {
  const page = new Page();
  connect(page);
  await page.pass(9);
  assert.deepEqual(page.heard, []);
  await page.pass(2);
  assert.deepEqual(page.heard, ['error: No connection within 10 seconds', 'closed']);
});

test('a connection ends with its peer, and also when that never answers a farewell', async () => {
  const page = new Page();
  connect(page);
  page.socket.open(true);
  page.socket.onclose();
  assert.deepEqual(page.heard, ['opened', 'closed']);
  const id = connect(page);
  page.socket.open(false);
  page.window.webSocketClose(id);
  assert(page.socket.isClosed);
  await page.pass(10);
  assert.deepEqual(page.heard.slice(2), ['opened', 'closed']);
});

test('messages go both ways as texts and as bytes, and none before there is a line', () => {
  const page = new Page(), sent = [];
  const id = connect(page);
  page.window.HEAPU8.set(Buffer.from('...word'));
  page.socket.send = message => sent.push(message);
  page.window.webSocketSend(id, 3, 4, true);
  assert.deepEqual(sent, []);
  page.socket.open(false);
  page.socket.send = message => sent.push(message);
  page.window.webSocketSend(id, 3, 4, true);
  page.window.webSocketSend(id, 3, 4, false);
  assert.deepEqual(sent, ['word', Uint8Array.from(Buffer.from('word'))]);
  page.socket.onmessage({ data: 'Égalité' });
  page.socket.onmessage({ data: Uint8Array.from([65, 66]).buffer });
  assert.deepEqual(page.heard, ['opened', 'text: Égalité', 'bytes: AB']);
  assert.equal(page.socket.binaryType, 'arraybuffer');  // else they would come as something else
});

test('a connection that breaks says so, unless the game has left it', async () => {
  for (const [isLeft, heard] of [[false, ['error: The connection failed', 'closed']],
    [true, ['closed']]]) {
    const page = new Page(), id = connect(page);
    page.socket.open(true);
    if (isLeft) page.window.webSocketClose(id);
    page.socket.onerror();
    page.socket.onclose();
    await page.pass(60);
    assert.deepEqual(page.heard, ['opened', ...heard]);
  }
  const page = new Page();
  page.window.Module.reach = () => { throw new SyntaxError() };
  connect(page);
  await page.pass(60);
  assert.deepEqual(page.heard, ['error: No websocket address', 'closed']);
});

test('what a phone has asked before it slept proves nothing against the line', async () => {
  const page = new Page();
  connect(page);
  page.socket.open(false);
  await page.pass(3);
  page.show(false);
  page.sleep(60);
  page.show(true);
  page.socket.onmessage({ data: '' });
  await page.pass(1);
  assert.deepEqual(page.heard, ['opened']);
});

test('whoever turns to another page is away after some seconds, but not at once', async () => {
  const page = new Page();
  connect(page);
  page.socket.open(true);
  await page.pass(60);
  page.show(false);
  await page.pass(7);
  page.show(true);
  await page.pass(20);
  assert.deepEqual(page.heard, ['opened']);
  page.show(false);
  await page.pass(15);
  assert.equal(page.heard.at(-1), 'closed');
});

// The answer may have 1000 bytes and be silent for 20 seconds.
function ask(page, address = 'http://here', headers = '', at = 0, size = 0) {
  page.window._webProgressed = (id, share) => page.progress = share;
  page.window._webAnswered = (id, status, bytes, size, error) => {
    page.answer = [id, status, bytes, size];
    page.heard.push(error);
  };
  page.window.XMLHttpRequest = class {
    constructor() {
      page.request = this;
      this.upload = {};
      this.did = [];
    }
    open(...line) { this.did.push(line.join(' ')); }
    setRequestHeader(name, value) { this.did.push(name + '=' + value); }
    send(body) { this.did.push('sent ' + (body && Buffer.from(body))); }
    abort() { this.did.push('aborted'); }
  };
  if (!page.window.requests) page.load('browser/requests.js');
  return page.window.webRequest(address, headers, at, size, 1000, 20);
}

test('a form reaches the server whole, and its answer the game', () => {
  const page = new Page();
  page.window.HEAPU8.set(Buffer.from('...a=b'));
  const id = ask(page, 'http://here/form', 'Content-Type: form\nSession: 1: 2\n', 3, 3);
  assert.deepEqual(page.request.did,
    ['POST http://here/form', 'Content-Type=form', 'Session=1: 2', 'sent a=b']);
  page.request.onprogress({ loaded: 250, total: 1000 });
  assert.equal(page.progress, 0.25);
  Object.assign(page.request, { status: 403, response: Buffer.from('Who?') });
  page.request.onload();
  assert.deepEqual(page.answer, [id, 403, 'Who?', 4]);
  assert.deepEqual(page.heard, ['']);
  assert.equal(page.request.responseType, 'arraybuffer');
});

test('the game hears no more of what it has abandoned, and songs leave the words the line', async () => {
  const page = new Page();
  const id = ask(page);
  assert.deepEqual(page.request.did, ['GET http://here', 'sent null']);
  page.window.webAbandon(id);
  page.request.onerror();
  await page.pass(60);
  assert.deepEqual(page.heard, []);
  assert.equal(page.request.did.at(-1), 'aborted');

  let bringWords = null;
  page.window.Module.words = new Promise(done => bringWords = done);
  ask(page, 'song.ogg');
  const song = page.request;
  page.window.webAbandon(ask(page, 'other.ogg'));
  await page.pass(60);
  assert.deepEqual(song.did, ['GET song.ogg']);
  bringWords();
  await page.pass(1);
  assert.deepEqual(song.did, ['GET song.ogg', 'sent null']);
  assert.deepEqual(page.request.did, ['GET other.ogg', 'aborted']);
});

test('a request is given up after some silence, however long its answer takes in all', async () => {
  const page = new Page();
  ask(page);
  for (let size = 0; size < 10; ++size) {
    await page.pass(15);
    page.request.upload.onprogress();
    await page.pass(15);
    page.request.onprogress({ loaded: size });
  }
  assert.deepEqual(page.heard, []);
  await page.pass(25);
  assert.deepEqual(page.heard, ['The server has fallen silent']);
  assert.equal(page.request.did.at(-1), 'aborted');
  ask(page);  // which is never answered at all
  await page.pass(25);
  assert.equal(page.heard.length, 2);
});

test('the game hears once why a request has failed', async () => {
  const page = new Page();
  ask(page);
  page.request.onprogress({ loaded: 1001 });
  page.request.onerror();
  ask(page);
  page.request.onerror();
  page.window.Module.reach = () => { throw new SyntaxError() };
  ask(page);
  await page.pass(100);
  assert.deepEqual(page.heard,
    ['The answer is larger than 1000 bytes', 'No connection', 'No web address']);
});

test('a file whose line has died is given up, and a slow one is not', async () => {
  const page = new Page();
  let signal = null, bring = null;
  const pieces = { read: () => new Promise(done => bring = done) };
  page.window.fetch = async (address, form) => {
    signal = form.signal;
    return { ok: true, clone: () => ({ body: { getReader: () => pieces } }) };
  };
  page.load('fetch.js');
  page.window.fetchAlive('file');
  for (let i = 0; i < 10; ++i) {
    await page.pass(15);
    bring({ value: [1] });
  }
  assert(!signal.aborted);
  await page.pass(25);
  assert(signal.aborted);
  page.window.fetch = (address, form) => new Promise(() => signal = form.signal);
  page.window.fetchAlive('file');  // which is never answered at all
  await page.pass(25);
  assert(signal.aborted);
});

test('a file comes in spite of broken lines, of which one reads', async () => {
  const page = new Page();
  page.open({ file: [null, 502, 'contents'] });
  await page.pass(0);  // its own first files
  page.window.Module.fetch('file', answer => answer.text()).then(text => page.heard.push(text));
  await page.pass(0.1);
  assert.match(page.news.textContent, /^No connection/);
  assert.equal(page.share, 0);
  await page.pass(5);
  assert.equal(page.share, 1);
  assert(!page.news.textContent);
  assert.deepEqual(page.heard, ['contents']);
  assert.equal(page.fetched.cache, 'reload');  // what the page has begun to load may hang for ever
});

test('a file that an update has taken away brings the new page, and no other does', async () => {
  for (const [code, heard] of [['kept/1.js', []], ['kept/2.js', ['the page anew']]]) {
    const page = new Page();
    page.open({ file: [404], 'http://here/': ['<script src="' + code + '">'] });
    page.window.Module.fetch('file', answer => answer.text());
    await page.pass(0.1);
    assert.deepEqual(page.heard, heard);
  }
});

test('what the page itself says is in the language of the browser', () => {
  for (const [language, words] of [['fr-CA', /^Pellorin ne démarre/], ['de', /^Pellorin cannot/]]) {
    const page = new Page();
    page.open({}, language);
    page.window.Module.fail('');
    assert.match(page.news.textContent, words);
    assert.equal(page.window.document.documentElement.lang, language == 'de' ? 'en' : 'fr');
    page.window.Module.postRun();
    assert(!page.window.Module.runs);
  }
});

test('a browser that cannot run the game is told why', async () => {
  const page = new Page();
  page.open({});
  page.window.addRunDependency = () => page.heard.push('waits');
  page.window.document.createElement = () => ({ getContext: () => null });
  page.window.Module.preRun();
  assert.match(page.news.textContent, /^Pellorin draws with WebGL 2/);
  assert.deepEqual(page.heard, ['waits']);
  page.window.WebAssembly = {};
  page.window.Module.instantiateWasm();
  assert.match(page.news.textContent, /^This browser is too old/);
});

test('a player that cannot be read now gives way to a new one only after a question', async () => {
  const page = new Page();
  page.open({});
  page.window.FS = { mkdirTree: () => {} };
  page.window.indexedDB = { open: () => ({}) };  // never answers
  page.window.confirm = text => page.heard.push(text.slice(0, 20));
  page.window.BroadcastChannel = class { postMessage() { page.heard.push('other tabs leave') } };
  page.run('keepFiles()').then(() => page.heard.push('the game'));
  await page.pass(100);
  assert.deepEqual(page.heard, ['other tabs leave', 'Pellorin cannot read', 'the page anew']);
});

test("the game's clock counts the hours that a phone has slept, and no correction", async () => {
  const page = new Page();
  page.load('browser/time.js');
  const time = () => Math.round(page.window.webSteadyTime());
  assert.equal(time(), 0);
  await page.pass(60);
  assert.equal(time(), 60);
  page.slept += 3000;  // somebody has set the clock right
  assert.equal(time(), 60);
  page.slept += 3600000;
  assert.equal(time(), 3660);
  page.slept -= 3600000;
  await page.pass(5);
  assert.equal(time(), 3665);
  page.show(false);
  assert.equal(time(), 3665);
  page.slept += 3000;  // the phone was in a pocket
  assert.equal(time(), 3668);
  page.show(true);
  time();
  page.slept += 30000;
  assert.equal(time(), 3698);
});

test('dates are written as in the region, and those without an offset are in UTC', () => {
  process.env.TZ = 'America/New_York';
  const forms = { 'en-US': 'mh', 'en-GB': 'd', 'de-DE': 'd.', 'ja-JP': 'y' };
  for (const region in forms) {
    const page = new Page();
    page.window.Intl = {
      DateTimeFormat: function (_, wanted) { return new Intl.DateTimeFormat(region, wanted); },
    };
    page.load('browser/time.js');
    assert.equal(page.window.webRegion(), forms[region]);
    assert.equal(page.window.webParseDate('2024-01-31 12:00:00'), 1706702400);
    assert.equal(page.window.webParseDate('2024-01-31T12:00:00+02:00'), 1706695200);
    assert(isNaN(page.window.webParseDate('2024-01-31')));
  }
});

test('a phone stays awake for a match, also after a look elsewhere, and no longer', async () => {
  const page = new Page(), locks = new Set();
  const request = async () => {
    const lock = { release: () => locks.delete(lock) };
    locks.add(lock);
    return lock;
  };
  page.window.navigator = { wakeLock: { request: request } };
  page.load('browser/phone.js');
  page.window.webStayAwake(true);
  await page.pass(1);
  assert.equal(locks.size, 1);
  page.show(false);
  locks.clear();  // as browsers do then
  page.show(true);
  await page.pass(1);
  assert.equal(locks.size, 1);
  page.show(true);
  await page.pass(1);
  page.window.webStayAwake(false);
  await page.pass(1);
  assert.equal(locks.size, 0);
});

test('the helper fetches anew what has failed', async () => {
  const page = new Page(), answers = [null, 'contents'];
  page.window.postMessage = () => {};
  page.window.fetchAlive = async () => {
    const answer = answers.shift();
    if (answer === null) throw new TypeError('Failed to fetch');
    return new Response(answer);
  };
  page.load('page/helper.js');
  for (let i = 0; i < 2; ++i) {
    const port = { postMessage: answer => page.heard.push(answer.ok) };
    await page.window.onmessage({ data: { address: 'file' }, ports: [port] });
  }
  assert.deepEqual(page.heard, [false, true]);
});

test('a page that has lost the graphics card begins anew', async () => {
  const page = new Page();
  page.open({ 'http://here/': [null, 'page'] });
  page.window.Module.canvas = { addEventListener: (_, work) => page.lose = work };
  page.window.Module.onRuntimeInitialized();
  page.lose();
  await page.pass(0.1);
  assert.deepEqual(page.heard, []);  // without a line it would be the browser's error page
  await page.pass(5);
  assert.deepEqual(page.heard, ['the page anew']);
});

// With a finger on the page, whose keyboard leaves `free` points of 800.
function follow(page, form) {
  const { fingers = 5, isFocused = true, text = '', from = 0, to = from, limit = 0, kind = 'Text', lowest = 0,
    top = 0, free = 800 } = form;
  if (!page.line) {
    const document = page.window.document, canvas = { style: {}, clientHeight: 800 };
    page.line = {
      value: '', selectionStart: 0, selectionEnd: 0, focused: 0,
      setAttribute(name, value) { this[name] = value; },
      setSelectionRange(from, to) { Object.assign(this, { selectionStart: from, selectionEnd: to }); },
      focus(how) { document.activeElement = how.preventScroll && this; ++this.focused; },
      blur() { document.activeElement = null; this.onblur && this.onblur(); },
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
  for (const [kind, event, heard] of [['Text', {}, ['0,0,0']], ['Text', { key: 'a' }, []],
    ['Text', { isComposing: true }, []], ['Text', { keyCode: 229 }, []], ['Lines', {}, []]]) {
    const page = new Page(), line = follow(page, { kind: kind });
    let isOurs = 0, writes = true;
    const key = {
      key: 'Enter', preventDefault: () => writes = false, stopPropagation: () => ++isOurs, ...event,
    };
    for (const when of ['onkeydown', 'onkeypress', 'onkeyup']) line[when](key);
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
    assert.deepEqual([line.inputMode, line.autocapitalize, line.autocorrect, line.enterKeyHint], wanted);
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

test('an iPad that calls itself a Mac is known, and a Mac is none', () => {
  for (const [platform, fingers, isApple] of [['iPhone', 5, true], ['MacIntel', 5, true],
    ['MacIntel', 0, false], ['Linux armv8l', 5, false]]) {
    const page = new Page();
    page.window.navigator = { platform: platform, maxTouchPoints: fingers };
    page.load('browser/phone.js');
    assert.equal(page.window.webIsApple(), isApple);
    page.window.webVibrate(30);  // no iPhone can
    page.window.webStayAwake(true);
  }
});

test('the game knows each side that the phone keeps free', () => {
  const page = new Page(), notch = {};
  Object.assign(page.window.document, {
    getElementById: () => notch.id && notch, createElement: () => notch, body: { appendChild: () => {} },
  });
  page.window.getComputedStyle = element => element.id == 'notch' &&
    { paddingLeft: '1px', paddingBottom: '2px', paddingRight: '3px', paddingTop: '4.5px' };
  page.load('browser/phone.js');
  page.window.webNotch(8);
  assert.deepEqual([...page.window.HEAPF32.slice(2, 6)], [1, 2, 3, 4.5]);
});

test('a phone whose match ends before its light is granted goes to sleep', async () => {
  const page = new Page();
  let grant = null;
  const request = () => new Promise(done => grant = done);
  page.window.navigator = { wakeLock: { request: request } };
  page.load('browser/phone.js');
  page.window.webStayAwake(true);
  page.window.webStayAwake(false);
  grant({ release: () => page.heard.push('dark') });
  await page.pass(1);
  assert.deepEqual(page.heard, ['dark']);
});

test('what is copied is all of the text, and leaves nothing on the page', () => {
  const page = new Page(), area = {
    select: () => area.end = 0, setSelectionRange: (from, to) => area.end = from ? 0 : to,
    remove: () => area.isThere = false,
  };
  Object.assign(page.window.document, {
    createElement: () => area, body: { appendChild: () => area.isThere = true },
    execCommand: what =>
      page.heard.push(area.isThere && area.readOnly && what + ' ' + area.value.slice(0, area.end)),
  });
  page.load('browser/phone.js');
  page.window.webCopy('Play with me');
  assert.deepEqual(page.heard, ['copy Play with me']);
  assert(!area.isThere);
});

test('a photo becomes small and keeps its sides, and the game hears also of none', async () => {
  for (const [width, height, ...wanted] of [[3000, 1500, 1024, 512], [1500, 3000, 512, 1024],
    [300, 200, 300, 200], [5000, 1, 1024, 1], [1, 5000, 1, 1024], [0]]) {
    const page = new Page(), drawn = [], picker = { click: () => page.heard.push(picker.type) };
    const canvas = {
      getContext: () => ({ drawImage: (photo, ...place) => drawn.push(place) }),
      toBlob: done => done(new Blob(['png'])),
    };
    page.window.document.createElement = kind => kind == 'input' ? picker : canvas;
    page.window.Image = class {
      async decode() {
        if (!width || this.src != 'photo') throw new Error('no picture');
        Object.assign(this, { width: width, height: height });
      }
    };
    const open = new Set();
    page.window.URL = {
      createObjectURL: file => { open.add(file); return file },
      revokeObjectURL: file => open.delete(file),
    };
    page.window._webPicked = (bytes, size) => page.heard.push(bytes, size);
    page.load('browser/phone.js');
    page.window.webPickPicture();
    picker.files = ['photo'];
    await picker.onchange();
    assert.deepEqual(page.heard, ['file', ...(width ? ['png', 3] : [0, 0])]);
    if (width) assert.deepEqual([canvas.width, canvas.height, ...drawn], [...wanted, [0, 0, ...wanted]]);
    assert.equal(open.size, 0);
    picker.oncancel();
    assert.deepEqual(page.heard.slice(-2), [0, 0]);
  }
});

// Pictures of the game's own, whose files say what becomes of them: an empty one is broken.
function showPictures(page) {
  page.dropped = [];
  page.window.Module.files = { 'sky.png': ['sky-1.png', 80, 40], 'bad.png': ['', 8, 8] };
  page.window.Module.fetchBeside = async (address, form) =>
    address ? page.picture = { width: 80, height: 40, form: form, close: () => page.dropped.push(1) } : null;
  page.load('browser/pictures.js');
  return page.window;
}

test('a picture is on its way, here or broken, and gives its memory back', async () => {
  const page = new Page(), window = showPictures(page), states = () => ids.map(window.webPictureState);
  const sizeOf = name => (window.webPictureSize(name, 4), [...window.HEAP32.slice(1, 3)]);
  assert.deepEqual([sizeOf('sky.png'), sizeOf('none.png')], [[80, 40], [0, 0]]);
  const ids = ['sky.png', 'bad.png'].map(name => window.webPictureRead(name, true, false));
  assert.deepEqual(states(), [0, 0]);
  await page.pass(1);
  assert.deepEqual(states(), [1, -1]);
  window.webPictureForget(ids[0]);
  assert.equal(page.dropped.length, 1);
  window.webPictureForget(window.webPictureRead('sky.png', true, false));  // before it is here
  await page.pass(1);
  assert.equal(page.dropped.length, 2);
});

test('a picture reaches the graphics card in its own size and kind', async () => {
  for (const [areColours, halved, levels, form, made] of [
    [true, false, 4, { premultiplyAlpha: 'premultiply' }, ['RGBA8', 'RGBA', 'smaller ones']],
    [false, true, 1, { premultiplyAlpha: 'none', resizeWidth: 40, resizeHeight: 20 }, ['R8', 'RED']],
  ]) {
    const page = new Page(), window = showPictures(page), gl = {
      RGBA8: 'RGBA8', RGBA: 'RGBA', R8: 'R8', RED: 'RED',
      texStorage2D: (_, levels, kind, ...size) => page.heard.push(levels, ...size, kind),
      texSubImage2D: (_, level, x, y, width, height, kind, type, bytes) =>
        page.heard.push(bytes == page.picture && [level, x, y, width, height].join() == '0,0,0,80,40' && kind),
      generateMipmap: () => page.heard.push('smaller ones'),
    };
    window.GL = { currentContext: { GLctx: gl } };
    const id = window.webPictureRead('sky.png', areColours, halved);
    await page.pass(1);
    assert.deepEqual({ ...page.picture.form, ...form }, page.picture.form);
    assert.equal('resizeWidth' in page.picture.form, halved);
    window.webPictureUpload(id, areColours, levels);
    assert.deepEqual(page.heard, [levels, 80, 40, ...made]);
  }
});

// The pen's letters are 10 wide, and reach 15 above the line and 5 below.
test('letters that the game lacks have room all round, and keep colours of their own', () => {
  for (const [colour, isColoured] of [[[255, 255, 255, 255], 0], [[255, 200, 0, 255], 1],
    [[0, 0, 0, 0], 0]]) {
    const page = new Page(), pen = {
      measureText: text => pen.font.includes(' 24px ') && ({
        width: 10 * text.length, actualBoundingBoxLeft: 2.5, actualBoundingBoxRight: 10 * text.length,
        actualBoundingBoxAscent: 15, actualBoundingBoxDescent: 5,
      }),
      fillText: (...written) =>
        page.heard.push(...written, pen.direction, pen.textAlign, pen.font.split(' ')[1], pen.fillStyle),
      getImageData: (x, y, width, height) => {
        assert.deepEqual([x, y, width, height], [0, 0, pen.canvas.wide, pen.canvas.height]);
        const data = new Uint8Array(4 * width * height).fill(255);
        data.set(colour, data.length - 4);
        return { data: data };
      },
      canvas: {
        set width(wide) {  // and browsers forget all else
          this.wide = wide;
          pen.fillStyle = pen.font = pen.direction = pen.textAlign = '';
        },
      },
    };
    page.window.document.createElement = () => ({ getContext: () => pen });
    page.load('browser/texts.js');
    page.window.web.bytes = bytes => bytes.byteLength;
    assert.equal(page.window.webDrawText('שלום', 24, 2, true, 4), 47 * 24 * 4);
    assert.deepEqual(page.heard, ['שלום', 5, 17, 'rtl', 'left', '24px', '#fff']);
    assert.deepEqual([...page.window.HEAPF32.slice(1, 7)], [47, 24, 5, 17, 40, isColoured]);
    assert.equal(page.window.webUpper('été'), 'ÉTÉ');
    assert(page.window.webCompare('é', 'f') < 0 && page.window.webCompare('b', 'a') > 0);
  }
});

test('the game knows the portal around it, however little the browser tells', () => {
  const here = 'http://here/?ref=1#top';
  for (const [referrer, sites, portal] of [['http://portal/games?id=1', ['http://other'],
    'http://portal/games'], ['', ['http://portal'], 'http://portal/'], ['', undefined, 'http://here/']]) {
    const page = new Page();
    page.window.document.referrer = referrer;
    page.window.location = { href: here, ancestorOrigins: sites };
    page.load('browser/page.js');
    assert.equal(page.window.webPortal(), portal);
    assert.equal(page.window.webAddress(), here);
    for (const isInside of [true, false]) {
      page.window.parent = isInside ? {} : page.window;
      assert.equal(page.window.webIsInside(), isInside);
    }
  }
});

test('the page does for the game what only a page can', () => {
  const page = new Page(), note = name => (...given) => page.heard.push([name, ...given].join(' '));
  page.window.Module = {
    canvas: {}, reach: address => address.replace('inside', 'here'),
    tell: note('told'), fail: note('failed'), fetchRest: note('all else'), awaitWords: note('words'),
  };
  page.window.history = { forward: note('forward') };
  page.window.open = note('opened');
  page.window.document.documentElement = {};
  page.load('browser/page.js');
  for (const [name, given, heard] of [['webFail', 'why', ['failed why']],
    ['webStands', '', ['told ', 'all else']], ['webAwaitWords', true, ['words true']],
    ['webOpen', 'http://inside/help', ['opened http://here/help _blank noopener']],
    ['webStepForward', '', ['forward']], ['webSpeak', 'fr', []]]) {
    page.heard = [];
    page.window[name](given);
    assert.deepEqual(page.heard, heard);
  }
  assert.equal(page.window.Module.canvas.className, 'stands');
  assert.equal(page.window.document.documentElement.lang, 'fr');
});

// Sounds of 100 samples a second. The browser decodes those that begin with "W", and the helper
// Oggs that are not broken.
function listen(page, state = 'running') {
  const node = more => ({ connect(to) { this.to = to; }, ...more });
  const buffer = (channels, length, rate) =>
    ({
      length: length, duration: length / rate, first: [],
      copyToChannel(samples, i) {
        assert(!(this.end > page.now));  // it still sounds
        this.first[i] = samples.length == length && samples[0];
      },
    });
  page.played = [];
  page.audio = {
    state: state, destination: 'ear',
    get currentTime() { return page.now / 1000; },
    resume() { this.state = 'running'; },
    suspend() { this.state = 'suspended'; },
    addEventListener: (_, work) => page.begin = work,
    createBuffer: buffer,
    createDynamicsCompressor: () => node({ threshold: {}, knee: {}, ratio: {} }),
    createGain() {
      const steps = [], note = (value, at) => steps.push([value, at]);
      return node({ gain: { steps: steps, setValueAtTime: note, linearRampToValueAtTime: note } });
    },
    createBufferSource: () => node({
      playbackRate: {},
      start(at, from = 0) {
        page.played.push({ source: this, at: at, from: from, first: [...this.buffer.first] });
        const length = (this.buffer.duration - from) / this.playbackRate.value;
        const end = Math.max(at * 1000 - page.now, 0) + length * 1000;
        this.buffer.end = page.now + end;
        this.timer = page.window.setTimeout(() => this.loop || this.onended(), end);
      },
      stop() {
        page.window.clearTimeout(this.timer);
        page.window.setTimeout(() => this.onended());
        this.isStopped = true;
      },
    }),
  };
  page.fetched = [];
  page.devices = page.decoded = 0;
  Object.assign(page.window, {
    AudioContext: function () {
      ++page.devices;
      return page.audio;
    },
    OfflineAudioContext: class {
      async decodeAudioData(bytes) {
        if (Buffer.from(bytes)[0] != 'W'.charCodeAt()) throw new Error('unknown');
        return buffer(1, 200, 100);
      }
      createBuffer(...form) { return { ...buffer(...form), isSilence: true }; }
    },
  });
  page.window.web.read = () => page.name;
  page.window.Module = {
    files: { 'vorbis.wasm': 'vorbis', wave: ['Wave', 2], ogg: ['Ogg', 2], tune: ['Ogg', 12], bad: ['X', 2] },
    words: Promise.resolve(),
    fetchBeside: async (address, form) => {
      page.fetched.push(address);
      if (!form) return Uint8Array.from(Buffer.from(address)).buffer;
      if (Buffer.from(form.ogg)[0] != 'O'.charCodeAt()) throw new Error('no Ogg');
      const count = 100 * form.length, bytes = new Float32Array(2 * count).fill(form.from);
      ++page.decoded;
      bytes.buffer.transfer = () => --page.decoded;
      return { rate: 100, channels: 2, bytes: bytes.fill(-form.from, count) };
    },
  };
  page.load('browser/sounds.js');
  return function (name) {
    page.name = name;
    return page.window.webSoundKeep(0, 0, true, page.window.webSoundLength(name));
  };
}

test('a phone sounds from the first touch on, but never from a pocket', () => {
  const page = new Page();
  listen(page, 'suspended');
  assert(!page.window.webSoundRuns());
  for (const touch of ['pointerdown', 'touchend', 'keydown']) {
    page.happen(touch);
    assert(page.window.webSoundRuns());
    page.show(false);
    assert(!page.window.webSoundRuns());
    page.happen(touch);
    assert(!page.window.webSoundRuns());
    page.show(true);
    assert(page.window.webSoundRuns());
    page.audio.state = 'suspended';  // as after a call
  }
  assert.equal(page.devices, 1);  // phones give few
});

test('an effect sounds as the game wants it, until its end or a word', async () => {
  const page = new Page(), keep = listen(page), window = page.window, sound = keep('wave');
  assert(!window.webSoundReady(sound));
  await page.pass(1);
  assert(window.webSoundReady(sound));
  const once = window.webSoundPlay(sound, 0.5, 0.3, 1.5, false), source = page.played[0].source;
  const out = source.to;
  assert.deepEqual([page.played[0].at, page.played[0].from, out.gain.value, source.playbackRate.value],
    [0, 0.5, 0.3, 1.5]);
  assert.equal(out.to.to, 'ear');
  await page.pass(0.9);
  assert(window.webSoundPlays(once));
  await page.pass(0.2);
  assert(!window.webSoundPlays(once));
  window.webSoundSet(once, 1, 1, false);  // which may come too late
  window.webSoundStop(once);

  const long = window.webSoundPlay(sound, 0, 1, 1, true), again = page.played[1].source;
  await page.pass(10);
  assert(window.webSoundPlays(long));
  window.webSoundSet(long, 0.2, 2, false);
  assert.deepEqual([again.to.gain.value, again.playbackRate.value, again.loop], [0.2, 2, false]);
  window.webSoundStop(long);
  assert(again.isStopped && !window.webSoundPlays(long));
  window.webSoundForget(sound);
  assert(!window.webSoundReady(sound));

  window.HEAPU8.set(Buffer.from('...Wave'));
  const own = window.webSoundKeep(3, 4, false, 2);  // of no file
  await page.pass(1);
  window.webSoundPlay(own, 0, 1, 1, false);
  assert(!page.played[2].source.buffer.isSilence);
});

test('what the browser cannot play the helper reads, and a broken sound is silence', async () => {
  for (const [name, isSilence, fetched] of [['wave', false, ['Wave']], ['ogg', false, ['Ogg', 'vorbis']],
    ['bad', true, ['X', 'vorbis']]]) {
    const page = new Page(), sound = listen(page)(name);
    await page.pass(1);
    assert.deepEqual(page.fetched, fetched);
    page.window.webSoundPlay(sound, 0, 1, 1, false);
    assert.equal(!!page.played[0].source.buffer.isSilence, isSilence);
    assert.equal(page.played[0].source.buffer.duration, 2);
  }
});

test('a tune plays piece after piece without a gap, to its end or round and round', async () => {
  for (const [loops, pitch] of [[false, 1], [true, 1], [false, 2]]) {
    const page = new Page(), tune = listen(page)('tune'), window = page.window;
    await page.pass(0);
    const id = window.webSoundPlay(tune, 0, 0.5, pitch, loops);
    await page.pass(11 / pitch);
    const near = (found, wanted) => assert(Math.abs(found - wanted) < 0.001, found + ' ' + wanted);
    for (let i = 0; i < 3; ++i) {  // each begins while the last one fades
      const piece = page.played[i], at = i * 4.99 / pitch;
      near(piece.at, at);
      near(piece.first[0], i * 4.99);
      near(piece.first[1], i * -4.99);
      piece.source.to.gain.steps.forEach(([value, time], step) => {
        assert.equal(value, [0, 1, 1, 0][step]);
        near(time, at + [0, 0.01, 4.99, 5][step] / pitch);
      });
      assert.equal(piece.source.to.gain.steps.length, 4);
    }
    assert(window.webSoundPlays(id));
    window.webSoundSet(id, 0.5, pitch, loops);
    await page.pass(30);
    assert.equal(window.webSoundPlays(id), loops);
    assert.equal(page.played.length, loops ? 10 : 3);
    assert.equal(page.decoded, 0);  // or a phone would soon have no memory left
    const volume = page.played[0].source.to.to.gain;
    window.webSoundSet(id, 0.7, 1, false);
    assert.equal(volume.value, loops ? 0.7 : 0.5);
    await page.pass(30);
    assert(!window.webSoundPlays(id));
  }
});

test('a tune that is stopped is silent at once, and fetches no more', async () => {
  const page = new Page(), tune = listen(page)('tune');
  await page.pass(0);
  const id = page.window.webSoundPlay(tune, 0, 0.5, 1, true);
  await page.pass(12);
  page.window.webSoundStop(id);
  assert.equal(page.played[0].source.to.to.gain.value, 0);
  assert(!page.window.webSoundPlays(id));
  const count = page.played.length;
  await page.pass(30);
  assert.equal(page.played.length, count);
});

test('a tune leaves the line to the words, and to all else until somebody can hear it', async () => {
  const page = new Page(), keep = listen(page, 'suspended');
  let bringWords = null;
  page.window.Module.words = new Promise(done => bringWords = done);
  const tune = keep('tune');
  keep('wave');
  await page.pass(1);
  assert.deepEqual(page.fetched, ['Wave']);
  page.begin();
  await page.pass(1);
  assert.deepEqual(page.fetched, ['Wave']);
  bringWords();
  await page.pass(1);
  assert(page.window.webSoundReady(tune));
});

// The helper, which is asked for files one after the other. `lines` has those that are on their way.
function startHelper(page) {
  page.lines = {};
  page.asked = [];
  page.told = [];
  page.window.postMessage = news => page.told.push(news);
  page.window.fetchAlive = (address, cache, hear) => new Promise(function (bring, fail) {
    page.asked.push(address);
    page.lines[address] = async function (content, status = 200) {
      if (content) hear(content.length);
      content === null ? fail(new TypeError('Failed to fetch'))
        : bring(new Response(content, { status: status }));
      await page.pass(0);
    };
  });
  page.load('page/helper.js');
  return (address, form) => new Promise(done => page.window.onmessage({
    data: { address: address, form: form }, ports: [{ postMessage: done }],
  }));
}

test('what the game wants now comes first, once, and a broken line holds up nothing', async () => {
  const page = new Page(), ask = startHelper(page), form = { premultiplyAlpha: 'none' };
  for (const file of ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h']) ask(file);
  ask('c', form);
  ask('c', form);
  await page.pass(0);
  assert.deepEqual(page.asked, ['a']);
  await page.lines.a(null);
  assert.deepEqual(page.asked, ['a', 'c']);
  await page.lines.c('');
  assert.deepEqual(page.asked, ['a', 'c', 'b']);
  page.window.onmessage({ data: 'stands' });
  await page.pass(0);
  assert.deepEqual(page.asked, ['a', 'c', 'b', 'd', 'e', 'f']);  // two of six lines are the game's
});

test('the helper hands over files as they are, and says what the server refuses', async () => {
  const page = new Page(), ask = startHelper(page);
  for (const [status, ok, content] of [[200, true, 'words'], [404, false, null]]) {
    const answer = ask('file');
    await page.pass(0);
    await page.lines.file('words', status);
    const found = await answer;
    assert.deepEqual([found.ok, found.status, found.content && Buffer.from(found.content) + ''],
      [ok, status, content]);
  }
  const news = { address: 'file', bytes: 5 };
  assert.deepEqual(page.told, [{}, news, news]);  // the first one says that it runs
});

test('pictures have their true colours, also where the browser shows nobody its pixels', async () => {
  const clear = [200, 100, 50, 51], solid = [9, 8, 7, 255], pixels = [clear, solid, solid, clear].flat();
  const seenThrough = [40, 20, 10, 51];
  for (const [isTrue, kind, wanted] of [
    [true, 'premultiply', [seenThrough, solid, solid, seenThrough].flat()], [true, 'none', [200, 9, 9, 200]],
    [false, 'premultiply', undefined]]) {
    const page = new Page(), picture = { width: 2, height: 2, close: () => page.heard.push('closed') };
    const canvas = { width: 1, height: 1 };
    let seen = [];
    const pen = {
      canvas: canvas, fillRect: () => seen = pen.fillStyle == '#204060' && [32, 64, 96, isTrue ? 255 : 254],
      drawImage: () => seen = pixels.slice(0, 4 * canvas.width * canvas.height),
      getImageData: () => ({ data: Uint8ClampedArray.from(seen) }),
    };
    page.window.OffscreenCanvas = class { getContext() { return pen; } };
    page.window.createImageBitmap = async (file, form) => form.premultiplyAlpha == kind && picture;
    const ask = startHelper(page), answer = ask('sky.png', { premultiplyAlpha: kind });
    await page.pass(0);
    await page.lines['sky.png']('');
    const { width, height, bytes } = (await answer).content;
    assert.deepEqual([width, height, bytes && [...bytes]], [2, 2, wanted]);
    assert.deepEqual(page.heard, isTrue ? ['closed'] : []);
    assert.equal(canvas.width * canvas.height, 1);  // or it would keep its memory
  }
});

test('an Ogg becomes samples, and one that stops the program does so for itself alone', async () => {
  const page = new Page(), memory = { buffer: new ArrayBuffer(200) }, free = new Set();
  const exports = {
    memory: memory, malloc: size => { free.add(8); return 8 }, free: at => free.delete(at),
    samplesOf(at, size, from, length, loops) {
      const ogg = Buffer.from(memory.buffer, at, size) + '';
      if (ogg == 'bad') throw new Error('unreachable');
      page.heard.push([ogg, from, length, loops].join());
      free.add(100);
      new Uint32Array(memory.buffer, 100, 3).set([44100, 2, 3]);  // rate, channels, samples of each
      new Float32Array(memory.buffer, 112, 6).set([1, 2, 3, 4, 5, 6]);
      return 100;
    },
  };
  page.window.WebAssembly = { instantiate: async () => ({ instance: { exports: exports } }) };
  const ask = startHelper(page);
  for (const [ogg, isFetched] of [['tune', true], ['tune', false], ['bad', false], ['tune', true]]) {
    page.asked = [];
    const form = { ogg: Uint8Array.from(Buffer.from(ogg)).buffer, from: 5, length: 2, loops: true };
    const answer = ask('vorbis', form);
    await page.pass(0);
    assert.deepEqual(page.asked, isFetched ? ['vorbis'] : []);
    if (isFetched) await page.lines.vorbis('');
    const { ok, content } = await answer;
    assert.equal(ok, ogg != 'bad');
    if (!ok) { free.clear(); continue; }
    assert.deepEqual([content.rate, content.channels, ...content.bytes], [44100, 2, 1, 2, 3, 4, 5, 6]);
    assert.equal(page.heard.at(-1), 'tune,5,2,true');
    assert.equal(free.size, 0);
  }
});

// The store of a browser, which keeps `kept` beyond the page, and the game's own files.
function keep(page, kept, files = new Map()) {
  const later = work => page.window.setTimeout(work), folders = new Set(['']);
  const request = result => {
    const asked = { result: result };
    later(() => asked.onsuccess && asked.onsuccess());
    return asked;
  };
  page.stores = 0;
  const open = id => ({
    close: () => {},
    createObjectStore: name => page.hasStore = name,
    transaction: function (name) {
      if (id == page.lost || name != page.hasStore) throw new Error('no connection');
      const changes = [], own = {
        objectStore: () => ({
          getAllKeys: () => request([...kept.keys()]), getAll: () => request([...kept.values()]),
          put: (bytes, path) => changes.push(() => kept.set(path, bytes)),
          delete: path => changes.push(() => kept.delete(path)),
        }),
      };
      own.commit = () => page.isFull || changes.splice(0).forEach(change => change());
      later(function () {
        own.commit();
        const end = page.isFull ? own.onabort : own.oncomplete;
        if (end) end();
      });
      return own;
    },
  });
  Object.assign(page.window, {
    indexedDB: {
      open: function () {
        const asked = { result: open(++page.stores) };
        later(function () {
          if (page.stores == 1) return asked.onerror();  // which phones do now and then
          if (!page.hasStore) asked.onupgradeneeded();
          asked.onsuccess();
        });
        return asked;
      },
    },
    sessionStorage: {
      setItem: (name, value) => page.isLeft = value, getItem: () => page.isLeft,
      removeItem: () => page.isLeft = null,
    },
    BroadcastChannel: class {
      constructor() { page.tabs = this; }
      postMessage() {}
    },
    alert: text => page.heard.push(text.slice(0, 24)),
    FS: {
      mkdirTree: path => folders.add(path), symlink: () => {},
      writeFile: function (path, bytes) {
        if (!folders.has(path.slice(0, path.lastIndexOf('/')))) throw new Error('no folder');
        files.set(path, bytes);
      },
      readFile: path => files.get(path),
      rename: (from, to) => { files.set(to, files.get(from)); files.delete(from) },
      unlink: path => files.delete(path),
    },
  });
  return files;
}

test('what the game writes is there at the next visit, and what it removes is not', async () => {
  const page = new Page(), kept = new Map([['/data/me', 'Mira'], ['/data/old/log', 'then']]);
  page.open({});
  const files = keep(page, kept), FS = page.window.FS;
  page.window.navigator.storage = { persist: () => page.lasts = true };
  page.run('keepFiles()');
  await page.pass(1);
  assert.deepEqual([...files], [...kept]);
  assert(page.lasts);  // or the browser may clear it away
  for (const [path, text] of [['/data/me', 'Mira Moon'], ['/tmp/picked', 'photo']]) {
    files.set(path + '.new', text);
    FS.rename(path + '.new', path);
  }
  files.set('/data/half.new', '');
  FS.rename('/data/half.new', '/data/other.new');
  FS.unlink('/data/old/log');
  assert.deepEqual([...kept], [['/data/me', 'Mira Moon']]);  // the page may be closed right now
  page.lost = page.stores;
  FS.rename('/data/me', '/data/you');
  await page.pass(1);
  assert.deepEqual([...kept], [['/data/you', 'Mira Moon']]);
  FS.rename('/data/you', '/data/me');
  assert.deepEqual([...files.keys()], ['/tmp/picked', '/data/other.new', '/data/me']);

  page.tabs.onmessage();  // another tab has the store from now on
  assert.deepEqual(page.heard, ['the page anew']);
  FS.rename('/tmp/picked', '/data/me');
  await page.pass(60);
  assert.equal(kept.get('/data/me'), 'Mira Moon');
  assert(page.isLeft);
});

test('what a browser refuses to keep it gets again, and a new player hears of it once', async () => {
  for (const [known, isSaved, heard] of [[[], false, ['This browser has no room']], [[], true, []],
    [[['/data/me', 'Mira']], false, []]]) {
    const page = new Page(), kept = new Map(known);
    page.open({});
    const files = keep(page, kept);
    page.run('keepFiles()');
    await page.pass(1);
    files.set('/data/a.new', 'new');
    if (isSaved) page.window.FS.rename('/data/a.new', '/data/other');
    await page.pass(1);
    page.isFull = true;
    files.set('/data/a.new', 'new');
    page.window.FS.rename('/data/a.new', '/data/a');
    await page.pass(1);
    assert.deepEqual(page.heard, []);  // it may be only for a moment
    await page.pass(100);
    assert.deepEqual(page.heard, heard);
    page.isFull = false;
    await page.pass(15);
    assert.equal(kept.get('/data/a'), 'new');
  }
});

// Waits for nothing once the page has what the game begins with.
function begin(page) {
  const awaited = new Set();
  page.window.ENV = {};
  page.window.document.createElement = () => ({ getContext: () => ({}) });
  page.window.addRunDependency = name => awaited.add(name);
  page.window.removeRunDependency = name => awaited.delete(name);
  page.window.Module.preRun();
  return awaited;
}

test('the game begins with its files, and reaches its server by the name that the phone knows', async () => {
  const page = new Page();
  page.open({
    pack: ['{"texts/en": 5, "b": 2}\nHelloyo'],
    'server.json': ['{"endpoint": "http://inside:80/", "name": "Lake"}'],
  });
  page.window.Module.files['first.pack'] = 'pack';
  const files = keep(page, new Map()), awaited = begin(page);
  assert.equal(awaited.size, 3);
  await page.pass(1);
  assert.equal(awaited.size, 0);
  assert.equal(Buffer.from(files.get('/app/resources/texts/en')) + '', 'Hello');
  assert.equal(Buffer.from(files.get('/app/resources/b')) + '', 'yo');
  assert.deepEqual(JSON.parse(files.get('/server.json')), { endpoint: 'http://here/', name: 'Lake' });
  for (const [address, reached] of [['http://inside:80/a', 'http://here/a'],
    ['ws://inside:80/a', 'ws://here/a'], ['https://else/a', 'https://else/a'], ['wss://else', 'wss://else']])
    assert.equal(page.window.Module.reach(address), reached);
});

test('a tab that was left for another one waits for a touch', () => {
  const page = new Page();
  page.open({});
  keep(page, new Map());
  page.isLeft = 'yes';
  assert.equal(begin(page).size, 1);  // which never comes
  assert.match(page.news.textContent, /^Pellorin goes on in another tab/);
  assert.deepEqual(page.heard, []);
  page.happen('pointerup');
  assert.deepEqual(page.heard, ['the page anew']);
  assert(!page.isLeft);
  page.window.sessionStorage = null;  // some browsers let no page keep anything
  assert.equal(begin(page).size, 3);
});

test('the game hears what happens to its page, but only while it runs', () => {
  const page = new Page(), window = page.window;
  page.open({});
  const note = name => (...given) => page.heard.push([name, ...given].join(' '));
  for (const name of ['Touched', 'Cancelled', 'Back', 'Pasted', 'Hidden', 'Quit'])
    window['_web' + name] = note(name);
  window._webTouched = () => page.heard.push(window.Module.touched ? 'lifted' : 'touched');
  window.focus = note('focus');
  window.history = { state: null, pushState: state => window.history.state = state };
  window.Module.canvas = { addEventListener: () => {} };
  window.Module.onRuntimeInitialized();
  const clipboard = { getData: () => 'word' };
  const key = (key, more) => ({ key: key, stopImmediatePropagation: note('ours'), ...more });
  for (const runs of [false, true]) {
    if (runs) window.Module.postRun();
    for (const [kind, event, heard] of [['touchstart', {}, ['touched']], ['touchend', {}, ['lifted']],
      ['touchcancel', {}, ['Cancelled']], ['popstate', { state: null }, ['Back']],
      ['popstate', { state: 'playing' }, []], ['pagehide', { persisted: false }, ['Quit']],
      ['pagehide', { persisted: true }, []],
      ['paste', { target: {}, clipboardData: clipboard }, ['Pasted word']],
      ['paste', { target: { id: 'line' }, clipboardData: clipboard }, []]]) {
      page.heard = [];
      page.happen(kind, event);
      assert.deepEqual(page.heard, runs ? heard : [], kind);
    }
    page.show(false);
    page.show(true);
    assert.deepEqual(page.heard, runs ? ['Hidden true', 'Hidden false'] : []);
  }
  assert.equal(window.history.state, 'playing');  // so the way back does not leave the page
  assert(!window.Module.touched);
  page.heard = [];
  page.happen('mousedown');
  for (const event of [key('v', { ctrlKey: true }), key('v', { metaKey: true }), key('v'), key('a'),
    key('c', { ctrlKey: true })]) page.happen('keydown', event);
  assert.deepEqual(page.heard, ['focus', 'ours', 'ours']);
});

test('the bar grows with what comes, and never shrinks', async () => {
  const page = new Page();
  page.open({});
  const Module = page.window.Module, near = share => assert(Math.abs(page.share - share) < 0.001);
  Module.files['sky.png'] = ['sky', 8, 8];
  Module.sizes = { file: { whole: 8, sent: 100 }, 'sky.png': { whole: 100, sent: 300 } };
  Module.tell('Wait', ['file', 'sky.png']);
  assert.deepEqual([page.news.hidden, page.bar.hidden, page.share], [false, false, 0]);
  await page.pass(0);
  const broken = page.helper;
  broken.onerror();  // and another one begins
  await page.pass(1);
  assert.notEqual(page.helper, broken);
  page.helper.onmessage({ data: {} });
  Module.fetchBeside('sky', {}).then(picture => page.heard.push(picture));
  await page.pass(0);
  const come = bytes => page.helper.onmessage({ data: { address: 'http://here/sky', bytes: bytes } });
  come(50);
  near(0.7 * 0.5 * 0.75);  // reading it takes time, too
  come(20);
  near(0.7 * 0.5 * 0.75);
  page.orders[0].port.answer({ ok: false, status: 0 });
  await page.pass(0);
  assert.match(page.news.textContent, /^No connection/);
  await page.pass(1);
  assert.equal(page.orders[1].asked.address, 'http://here/sky');
  page.orders[1].port.answer({ ok: true, status: 200, content: 'picture' });
  await page.pass(0);
  assert.equal(page.news.textContent, 'Wait');
  near(0.5 * 0.75);
  come(100);
  near(0.75);
  assert.deepEqual(page.heard, ['picture']);
  Module.tell('');
  assert.deepEqual([page.news.hidden, page.bar.hidden], [true, true]);
});

test('a picture for which a phone has no memory now is read again, but not for ever', async () => {
  for (const [refusals, tries, found] of [[2, 3, 'picture'], [100, 5, null]]) {
    const page = new Page();
    page.open({});
    let count = 0;
    page.window.Module.fetch('file', async () => ++count > refusals ? 'picture' : null)
      .then(picture => page.heard.push(picture));
    await page.pass(60);
    assert.deepEqual([count, ...page.heard], [tries, found]);
  }
});

test('once the game stands, all else comes ahead of it in order, on two lines', async () => {
  const page = new Page(), Module = (page.open({ words: [null, '{}\n'] }), page.window.Module);
  keep(page, new Map());
  page.window._webWordsCame = () => page.heard.push('words');
  Object.assign(Module.files, {
    'a.png': ['a'], 'tune.ogg': ['tune'], 'words.pack': 'words', 'b.png': ['b'], 'c.png': ['c'],
  });
  await page.pass(0);
  page.helper.onmessage({ data: {} });
  await page.pass(60);
  assert.deepEqual(page.heard, []);  // nobody has asked for the words yet
  Module.fetchRest();
  await page.pass(0.1);
  const asked = () => page.orders.map(order => order.asked.address || order.asked).sort();
  assert.deepEqual(asked(), ['http://here/a', 'stands']);
  await page.pass(1);
  assert.deepEqual(page.heard, ['words']);
  assert.deepEqual(asked(), ['http://here/a', 'http://here/b', 'stands']);
  page.orders.find(order => order.port).port.answer({ ok: true, status: 200, content: 'picture' });
  await page.pass(1);
  assert.deepEqual(asked(), ['http://here/a', 'http://here/b', 'http://here/c', 'stands']);
});

test('whoever needs the words at once sees them come, and whoever plays on a broken page hears it', async () => {
  const page = new Page(), Module = (page.open({ words: [null, '{}\n'] }), page.window.Module);
  keep(page, new Map());
  page.window._webWordsCame = () => Module.awaitWords(false);
  Module.files['words.pack'] = 'words';
  Module.sizes['words.pack'] = { whole: 3, sent: 3 };
  Module.awaitWords(true);
  assert.match(page.news.textContent, /^One moment/);
  assert(!page.bar.hidden);
  await page.pass(5);
  assert(page.news.hidden && page.bar.hidden);
  Module.postRun();
  assert(Module.runs);
  Module.onAbort();
  assert.match(page.news.textContent, /^Pellorin has stopped/);
  assert(!Module.runs);
});

test('what the browser refuses the game ends a step of it and never the game', async () => {
  const page = new Page(), window = page.window;
  page.open({});
  const problems = [new TypeError('a broken line'), null];
  let imports = null;
  window.ABORT = false;
  window.WebAssembly = {
    Exception: class {}, CompileError: class {},
    instantiateStreaming: async function (answer, given) {
      const problem = problems.shift();
      if (problem) throw problem;
      imports = given.env;
      return { instance: 'the game' };
    },
  };
  window._webThrow = problem => page.heard.push(problem);
  const own = new window.WebAssembly.Exception();
  const asked = {
    add: (a, b) => a + b, refuse: () => { throw new TypeError('refused') }, own: () => { throw own },
    memory: {},
  };
  window.Module.files['sky.png'] = ['sky'];
  window.Module.sizes['sky.png'] = { whole: 1, sent: 1 };
  window.Module.tell('', ['sky.png']);
  await page.pass(0);
  page.helper.onmessage({ data: {} });
  window.Module.instantiateWasm({ env: asked }, game => page.heard.push(game));
  await page.pass(0.1);
  assert.deepEqual(page.orders, []);  // the program has the line
  await page.pass(5);
  assert.deepEqual(page.heard, ['the game']);
  assert.equal(page.orders[0].asked.address, 'http://here/sky');
  assert.equal(imports.add(1, 2), 3);
  imports.refuse();
  assert.equal(page.heard[1], 'TypeError: refused');
  assert.throws(imports.own, problem => problem == own);

  problems.push(new window.WebAssembly.CompileError());
  window.Module.instantiateWasm({ env: {} }, game => page.heard.push(game));
  await page.pass(5);
  assert.match(page.news.textContent, /^This browser is too old/);
  assert.equal(page.heard.length, 2);
});
