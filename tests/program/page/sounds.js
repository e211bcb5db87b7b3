// Effects and tunes.
const assert = require('assert'), test = require('node:test');
const Page = require('../../support/Page.js');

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
    addEventListener: (kind, work) => page[kind] = work,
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
        const taken = structuredClone(bytes, { transfer: [bytes] });  // nobody else has them now
        if (new Uint8Array(taken)[0] != 'W'.charCodeAt()) throw new Error('unknown');
        return buffer(1, 200, 100);
      }
      createBuffer(...form) { return { ...buffer(...form), isSilence: true }; }
    },
  });
  page.window.web.read = () => page.name;
  page.window.Module = {
    files: {
      'vorbis.wasm': 'vorbis', wave: ['Wave', 2], ogg: ['Ogg', 2], tune: ['Ogg', 12], bad: ['X', 2],
    },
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
  assert.deepEqual([page.played[0].at, page.played[0].from], [0, 0.5]);
  assert.deepEqual([out.gain.value, source.playbackRate.value], [0.3, 1.5]);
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
  for (const [name, isSilence, fetched] of [
    ['wave', false, ['Wave']], ['ogg', false, ['Ogg', 'vorbis']],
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
  const last = keep('tune'), touchLast = page.statechange, tune = keep('tune');
  keep('wave');
  await page.pass(1);
  assert.deepEqual(page.fetched, ['Wave']);
  touchLast();
  page.statechange();
  await page.pass(1);
  assert.deepEqual(page.fetched, ['Wave']);
  page.window.webSoundForget(last);  // the next screen has a tune of its own
  bringWords();
  await page.pass(1);
  assert(page.window.webSoundReady(tune));
  assert.deepEqual(page.fetched, ['Wave', 'Ogg', 'vorbis']);
});
