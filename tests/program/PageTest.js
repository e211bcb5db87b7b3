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
    close() {}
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
  await page.pass(10);
  assert.deepEqual(page.heard.slice(2), ['opened', 'closed']);
});

test('whoever turns to another page is away after some seconds, but not at once', async () => {
  const page = new Page();
  connect(page);
  page.socket.open(true);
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
function ask(page) {
  page.window._webProgressed = () => {};
  page.window._webAnswered = (id, status, bytes, size, error) => page.heard.push(error);
  page.window.XMLHttpRequest = class {
    constructor() {
      page.request = this;
      this.upload = {};
    }
    open() {}
    send() {}
    abort() {}
  };
  page.load('browser/requests.js');
  page.window.webRequest('http://here', '', 0, 0, 1000, 20);
}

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
});

test('the game hears once why a request has failed', async () => {
  const page = new Page();
  ask(page);
  page.request.onprogress({ loaded: 1001 });
  page.request.onerror();
  ask(page);
  page.request.onerror();
  await page.pass(100);
  assert.deepEqual(page.heard, ['The answer is larger than 1000 bytes', 'No connection']);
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
  assert.deepEqual(page.heard, ['contents']);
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
  await page.pass(5);
  assert.equal(time(), 5);
  page.slept += 3000;  // somebody has set the clock right
  assert.equal(time(), 5);
  page.slept += 3600000;
  assert.equal(time(), 3605);
  page.slept -= 3600000;
  await page.pass(5);
  assert.equal(time(), 3610);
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
  page.open({});
  page.window.addEventListener = page.window.document.addEventListener;
  page.window.Module.canvas = { addEventListener: (_, work) => page.lose = work };
  page.window.Module.onRuntimeInitialized();
  await page.lose();
  assert.deepEqual(page.heard, ['the page anew']);
});
