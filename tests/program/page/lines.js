// Messages, requests and files, on lines that are slow or die.
const assert = require('assert'), test = require('node:test');
const Page = require('../../support/Page.js');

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

test('what the game has abandoned is silent, and songs leave the words the line', async () => {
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
