// What a phone can, knows and does by itself.
const assert = require('assert'), test = require('node:test');
const Page = require('../../support/Page.js');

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
    getElementById: () => notch.id && notch, createElement: () => notch,
    body: { appendChild: () => {} },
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
    if (width) assert.deepEqual([canvas.width, canvas.height], wanted);
    if (width) assert.deepEqual(drawn, [[0, 0, ...wanted]]);
    assert.equal(open.size, 0);
    picker.oncancel();
    assert.deepEqual(page.heard.slice(-2), [0, 0]);
  }
});

test('the game knows the portal around it, however little the browser tells', () => {
  const here = 'http://here/?ref=1#top';
  for (const [referrer, sites, portal] of [
    ['http://portal/games?id=1', ['http://other'], 'http://portal/games'],
    ['', ['http://portal'], 'http://portal/'], ['', undefined, 'http://here/']]) {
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
