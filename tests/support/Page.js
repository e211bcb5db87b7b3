// The page's scripts in a browser that is only pretended, whose clock stands still between two
// steps of a test.
const fs = require('fs'), path = require('path'), vm = require('vm');
const web = path.join(__dirname, '../../platform/web');

module.exports = class Page {
  constructor() {
    this.now = 0;  // in milliseconds
    this.slept = 0;  // in which only the time of day went on
    this.heard = [];  // what the game is told
    this.timers = [];
    this.watchers = [];  // of whether the page is seen
    this.listeners = [];  // to all else that happens to it

    const page = this, memory = new ArrayBuffer(1000);
    const start = isRepeated => function (work, pause = 0) {
      const timer = { at: page.now + pause, every: isRepeated ? pause : 0, work: work };
      page.timers.push(timer);
      return timer;
    };
    const stop = timer => this.timers = this.timers.filter(other => other != timer);
    this.window = vm.createContext({
      AbortController, TextDecoder, TextEncoder,
      setTimeout: start(false), setInterval: start(true), clearTimeout: stop, clearInterval: stop,
      performance: { now: () => this.now },
      Date: class extends Date {
        static now() { return page.now + page.slept; }
      },
      console: { warn: () => {} },
      document: {
        hidden: false,
        addEventListener: (kind, work) =>
          kind == 'visibilitychange' && this.watchers.push(work),
        removeEventListener: (_, work) =>
          this.watchers = this.watchers.filter(other => other != work),
      },
      addEventListener: (kind, work) => this.listeners.push({ kind: kind, work: work }),
      Module: { reach: address => address },
      // Puts the parts together as the linker does. Texts and bytes reach the game as they are.
      LibraryManager: {},
      mergeInto: (_, parts) => {
        for (const name in parts) this.window[name.replace('$', '')] = parts[name];
      },
      UTF8ToString: text => text,
      UTF8Decoder: new TextDecoder(), lengthBytesUTF8: text => Buffer.byteLength(text),
      HEAPU8: new Uint8Array(memory),
      HEAP32: new Int32Array(memory),
      HEAPF32: new Float32Array(memory),
    });
    this.window.window = this.window;
    this.load('browser/web.js');
    Object.assign(this.window.web, { text: text => text, bytes: bytes => Buffer.from(bytes) + '' });
  }

  run(script) { return vm.runInContext(script, this.window); }
  load(file) { this.run(fs.readFileSync(path.join(web, file), 'utf8')); }

  // What runs before the game. `files` has the server's answers by address, one after the other:
  // texts, numbers that refuse, or null where the line is broken. The last one stays.
  open(files, language = 'en') {
    const page = this, setProperty = (name, value) => name == '--share' && (this.share = value);
    const element = { style: { setProperty: setProperty } };
    this.news = { ...element };
    this.bar = element;
    this.orders = [];  // of the helper
    Object.assign(this.window.document, {
      getElementById: id => id == 'news' ? this.news : element,
      documentElement: {},
      currentScript: { src: 'http://here/kept/1.js' },
    });
    Object.assign(this.window, {
      navigator: { language: language },
      location: { href: 'http://here/', reload: () => this.heard.push('the page anew') },
      Module: {
        files: { 'helper.js': 'helper', file: 'file' },
        sizes: { file: { whole: 8, sent: 4 } },  // in bytes, packed for the line
      },
      Worker: class {
        constructor() { page.helper = this; }
        postMessage(asked, ports) { page.orders.push({ asked: asked, port: ports && ports[0] }); }
      },
      MessageChannel: class {
        constructor() {
          this.port1 = { close: () => {} };
          this.port2 = { answer: answer => this.port1.onmessage({ data: answer }) };
        }
      },
      fetch: async (address, form) => {
        this.fetched = form;
        const answers = files[address] || ['{}'];
        const answer = answers.length > 1 ? answers.shift() : answers[0];
        if (answer === null) throw new TypeError('Failed to fetch');
        return answer > 0 ? new Response('', { status: answer }) : new Response(answer);
      },
    });
    this.load('fetch.js');
    this.load('start.js');
  }

  async pass(seconds) {
    const end = this.now + seconds * 1000;
    for (;;) {
      await new Promise(setImmediate);  // all that was promised until now
      const next = this.timers.sort((a, b) => a.at - b.at)[0];
      if (!next || next.at > end) break;
      this.now = next.at;
      if (next.every) next.at += next.every;
      else this.timers.shift();
      next.work();
    }
    this.now = end;
  }

  // As phones do, where no timer runs meanwhile.
  sleep(seconds) {
    this.now += seconds * 1000;
    for (const timer of this.timers) timer.at += seconds * 1000;
  }

  happen(kind, event = {}) {
    for (const listener of this.listeners) if (listener.kind == kind) listener.work(event);
  }

  show(isShown) {
    this.window.document.hidden = !isShown;
    for (const work of this.watchers) work();
  }
};
