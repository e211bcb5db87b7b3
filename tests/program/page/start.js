// What the page does before the game begins and around it: files, news, what it keeps.
const assert = require('assert'), fs = require('fs'), test = require('node:test');
const Page = require('../../support/Page.js');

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

test('a line that was away for minutes is used some seconds after it is back', async () => {
  const page = new Page(), files = { file: [null] };
  page.open(files);
  page.window.Module.fetch('file', answer => answer.text()).then(text => page.heard.push(text));
  await page.pass(300);
  files.file = ['contents'];
  await page.pass(9);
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

test('a page whose program got lost on the way comes anew once there is a line', async () => {
  const style = '[rel=stylesheet][href^=kept]', program = 'script[src^=kept]';
  let name = '';  // of the window
  for (const [lost, answers, quiet, heard] of [
    [[style, program], ['page'], 1, ['the page anew', 'the page anew']],
    [['script', 'img'], ['page'], 3, []],
    [[program], ['page'], 1, ['the page anew']],
    [[program], ['page'], 27, ['the page anew']],  // refused again
    [[program], [null, 502, 'page'], 3, ['the page anew']]]) {
    const page = new Page();
    page.window.name = name;
    page.open({ '': answers });
    page.load('page/again.js');
    page.happen('error', { target: page.window });  // one of the game's own
    for (const one of lost)
      page.happen('error', { target: { matches: those => those.split(', ').includes(one) } });
    await page.pass(quiet);
    assert.deepEqual(page.heard, []);
    await page.pass(5);
    assert.deepEqual(page.heard, heard);
    name = page.window.name;
  }
});

test('what watches over the style and the program comes before them', () => {
  const page = fs.readFileSync(__dirname + '/../../../platform/web/page/index.html', 'utf8');
  assert.deepEqual(page.match(/{\w+.(js|css)}/g), ['{again.js}', '{page.css}', '{pellorin.js}']);
});

test('what the page itself says is in the language of the browser', () => {
  for (const [language, words] of [['fr-CA', /^Pellorin ne démarre/], ['de', /^Pellorin cannot/]]) {
    const page = new Page();
    page.open({}, language);
    page.window.Module.fail('');
    assert.match(page.news.textContent, words);
    assert.equal(page.window.document.documentElement.lang, language == 'de' ? 'en' : 'fr');
    assert.deepEqual(page.run('Object.keys(french)'), page.run('Object.keys(english)'));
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
  const silent = { getAllKeys: () => ({}), getAll: () => ({}) };
  const store = { transaction: () => ({ objectStore: () => silent }) };
  for (const opens of [false, true]) {
    const page = new Page();
    page.open({});
    page.window.FS = { mkdirTree: () => {} };
    page.window.indexedDB = {
      open: function () {
        const asked = { result: store };
        if (opens) page.window.setTimeout(() => asked.onsuccess());
        return asked;
      },
    };
    page.window.confirm = text => page.heard.push(text.slice(0, 20));
    page.window.BroadcastChannel = class { postMessage() { page.heard.push('other tabs leave') } };
    page.run('keepFiles()').then(() => page.heard.push('the game'));
    await page.pass(100);
    assert.deepEqual(page.heard, ['other tabs leave', 'Pellorin cannot read', 'the page anew']);
  }
});

test('a page that has lost the graphics card begins anew', async () => {
  const page = new Page();
  page.open({ 'http://here/': [null, 'page'] });
  page.window.Module.canvas = { addEventListener: (kind, work) => page[kind] = work };
  page.window.Module.onRuntimeInitialized();
  await page.pass(0);  // its own first files
  page.window.Module.tell('');  // as once the game stands
  page.webglcontextlost();
  await page.pass(0.1);
  assert.deepEqual(page.heard, []);  // without a line it would be the browser's error page
  assert.match(page.news.textContent, /^No connection/);
  await page.pass(5);
  assert.deepEqual(page.heard, ['the page anew']);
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
  files.set('/data/half.new', 'half');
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
    keep(page, kept);
    page.run('keepFiles()');
    await page.pass(1);
    page.window.FS.writeFile('/data/a.new', 'new');
    if (isSaved) page.window.FS.rename('/data/a.new', '/data/other');
    await page.pass(1);
    page.isFull = true;
    page.window.FS.writeFile('/data/a.new', 'new');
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

test('the game has its files, and knows its server by the name that the phone uses', async () => {
  const page = new Page(), pack = '{"texts/en": 5, "b": 2}\nHelloyo';
  const signIn = '<p>Welcome to our hotel';  // which comes in place of anything
  page.open({
    pack: [signIn, pack.slice(0, -1), pack],
    'server.json': [signIn, '{"endpoint": "http://inside:80/", "name": "Lake"}'],
  });
  page.window.Module.files['first.pack'] = 'pack';
  page.window.Module.sizes['first.pack'] = { whole: pack.length, sent: 9 };
  const files = keep(page, new Map()), awaited = begin(page);
  assert.equal(awaited.size, 3);
  await page.pass(5);
  assert.equal(awaited.size, 0);
  assert.equal(Buffer.from(files.get('/app/resources/texts/en')) + '', 'Hello');
  assert.equal(Buffer.from(files.get('/app/resources/b')) + '', 'yo');
  assert.deepEqual(JSON.parse(files.get('/server.json')), { endpoint: 'http://here/', name: 'Lake' });
  for (const [address, reached] of [['http://inside:80/a', 'http://here/a'],
    ['ws://inside:80/a', 'ws://here/a'], ['https://else/a', 'https://else/a'],
    ['wss://else', 'wss://else']])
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
  assert.deepEqual([page.news.textContent, page.bar.hidden, page.share], ['Wait', false, 0]);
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
  assert.deepEqual([page.news.textContent, page.bar.hidden], ['', true]);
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
  Module.sizes['words.pack'] = { whole: 3, sent: 3 };
  await page.pass(0);
  page.helper.onmessage({ data: {} });
  await page.pass(60);
  assert.deepEqual(page.heard, []);  // nobody has asked for the words yet
  Module.fetchRest();
  await page.pass(0.1);
  const { order } = page.orders.find(order => !order.port).asked;
  assert.deepEqual([...order], ['a', 'words', 'b', 'c'].map(name => 'http://here/' + name));
  const asked = () => page.orders.flatMap(order => order.asked.address || []).sort();
  assert.deepEqual(asked(), ['http://here/a']);
  await page.pass(1);
  assert.deepEqual(page.heard, ['words']);
  assert.deepEqual(asked(), ['http://here/a', 'http://here/b']);
  page.orders.find(order => order.port).port.answer({ ok: true, status: 200, content: 'picture' });
  await page.pass(1);
  assert.deepEqual(asked(), ['http://here/a', 'http://here/b', 'http://here/c']);
});

test("whoever needs the words sees them come, and whoever's game has ended hears it", async () => {
  const page = new Page(), Module = (page.open({ words: [null, '{}\n'] }), page.window.Module);
  keep(page, new Map());
  page.window._webWordsCame = () => Module.awaitWords(false);
  Module.files['words.pack'] = 'words';
  Module.sizes['words.pack'] = { whole: 3, sent: 3 };
  Module.awaitWords(true);
  assert.match(page.news.textContent, /^One moment/);
  assert(!page.bar.hidden);
  await page.pass(5);
  assert(!page.news.textContent && page.bar.hidden);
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
