// The helper, which fetches and decodes beside the game.
const assert = require('assert'), test = require('node:test');
const Page = require('../../support/Page.js');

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
  ask('g', form);
  ask('h', form);
  page.window.onmessage({ data: { order: ['h', 'g'] } });
  await page.pass(0);
  assert.deepEqual(page.asked, ['a', 'c', 'b', 'h', 'g', 'd']);  // two of six lines are the game's
  await page.lines.b('');
  for (const file of ['a', 'b', 'c']) ask(file, form);
  await page.pass(0);
  assert.deepEqual(page.asked.slice(6), ['e', 'b']);  // which the browser has kept
  await page.lines.b('');  // or forgotten: one line is still the game's
  assert.deepEqual(page.asked.slice(8), ['c']);
});

test('the helper says what has failed, and fetches it anew when it is asked again', async () => {
  const page = new Page(), ask = startHelper(page);
  for (const [content, status, isHere] of [[null, 0], ['words', 404], ['words', 200, true]]) {
    const answer = ask('file');
    await page.pass(0);
    await page.lines.file(content, status);
    const found = await answer;
    assert.deepEqual([found.ok, found.status], [!!isHere, status]);
    assert.equal(found.content && Buffer.from(found.content) + '', isHere ? content : null);
  }
  const news = { address: 'file', bytes: 5 };
  assert.deepEqual(page.told, [{}, news, news]);  // the first one says that it runs
});

test('pictures have their true colours, also where the browser shows nobody its pixels', async () => {
  const clear = [200, 100, 50, 51], thin = [40, 20, 10, 51], solid = [9, 8, 7, 255];
  const pixels = [clear, clear, solid, solid].flat();
  for (const [isTrue, kind, wanted] of [
    [true, 'premultiply', [thin, thin, solid, solid].flat()], [true, 'none', [200, 200, 9, 9]],
    [false, 'premultiply', undefined], [null, 'premultiply', undefined]]) {
    const page = new Page(), close = () => page.heard.push('closed');
    const picture = { width: 2, height: 2, close: close }, first = [32, 64, 96, isTrue ? 255 : 254];
    const canvas = { width: 1, height: 1 };
    let seen = [];
    const pen = {
      canvas: canvas, fillRect: () => seen = pen.fillStyle == '#204060' && first,
      drawImage: () => seen = pixels.slice(0, 4 * canvas.width * canvas.height),
      getImageData: () => ({ data: Uint8ClampedArray.from(seen) }),
    };
    page.window.OffscreenCanvas = class { getContext() { return isTrue === null ? null : pen; } };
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
    assert.deepEqual([content.rate, content.channels], [44100, 2]);
    assert.deepEqual([...content.bytes], [1, 2, 3, 4, 5, 6]);
    assert.equal(page.heard.at(-1), 'tune,5,2,true');
    assert.equal(free.size, 0);
  }
});
