// Pictures, and letters that are drawn as such.
const assert = require('assert'), test = require('node:test');
const Page = require('../../support/Page.js');

// Pictures of the game's own, whose files say what becomes of them: an empty one is broken.
function showPictures(page) {
  page.dropped = [];
  page.window.Module.files = { 'sky.png': ['sky-1.png', 80, 40], 'bad.png': ['', 8, 8] };
  page.window.Module.fetchBeside = async function (address, form) {
    const close = () => page.dropped.push(address);
    return address ? page.picture = { width: 80, height: 40, form: form, close: close } : null;
  };
  page.load('browser/pictures.js');
  return page.window;
}

test('a picture is on its way, here or broken, and gives its memory back', async () => {
  const page = new Page(), window = showPictures(page);
  const states = () => ids.map(window.webPictureState);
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
      texSubImage2D: function (_, level, x, y, width, height, kind, type, bytes) {
        assert.deepEqual([level, x, y, width, height, bytes], [0, 0, 0, 80, 40, page.picture]);
        page.heard.push(kind);
      },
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
      fillText: (...written) => page.heard.push(
        ...written, pen.direction, pen.textAlign, pen.font.split(' ')[1], pen.fillStyle),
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
