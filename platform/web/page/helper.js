// Fetches files beside the game, and decodes pictures into the bytes that the graphics card takes.
// What the browser has decoded by itself holds up the frame in which it goes there more than ten
// times as long. Sounds that the browser doesn't know become waves here.
const pen = penThatReads();

// Older browsers have none here, and some give nobody a true look at pixels.
function penThatReads() {
  if (typeof OffscreenCanvas == 'undefined') return null;
  const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  if (!pen) return null;
  pen.fillStyle = '#204060';
  pen.fillRect(0, 0, 1, 1);
  return pen.getImageData(0, 0, 1, 1).data.join() == '32,64,96,255' ? pen : null;
}

function pixelsOf(picture) {
  pen.canvas.width = picture.width;
  pen.canvas.height = picture.height;
  pen.drawImage(picture, 0, 0);
  const pixels = pen.getImageData(0, 0, picture.width, picture.height).data;
  pen.canvas.width = pen.canvas.height = 1;  // or it would keep its memory
  return pixels;
}

function multiplyByAlpha(pixels) {
  for (let i = 0; i < pixels.length; i += 4) {
    const alpha = pixels[i + 3] / 255;
    if (alpha == 1) continue;
    pixels[i] *= alpha;
    pixels[i + 1] *= alpha;
    pixels[i + 2] *= alpha;
  }
  return pixels;
}

const firstOfFour = pixels => new Uint8Array(pixels.length / 4).map((_, i) => pixels[i * 4]);

// None when it is no picture, or when there is no memory for it now.
async function decode(file, form) {
  let picture = null;
  try {
    picture = await createImageBitmap(file, form);
    if (!pen) return picture;
    const pixels = pixelsOf(picture), areColours = form.premultiplyAlpha == 'premultiply';
    const bytes = new Uint8Array((areColours ? multiplyByAlpha : firstOfFour)(pixels).buffer);
    return { width: picture.width, height: picture.height, bytes: bytes };
  } catch (problem) {
    console.warn('No picture: ' + problem);
    return null;
  } finally {
    if (pen && picture) picture.close();
  }
}

// See vorbis.c. A program never gives memory back, so each sound has one of its own.
async function waveOf(ogg, file) {
  const imports = { env: { emscripten_notify_memory_growth: () => {} } };
  const program = await WebAssembly.instantiate(await file.arrayBuffer(), imports);
  const vorbis = program.instance.exports;
  const at = vorbis.malloc(ogg.byteLength);
  new Uint8Array(vorbis.memory.buffer).set(new Uint8Array(ogg), at);
  const wave = vorbis.waveOf(at, ogg.byteLength), bytes = vorbis.memory.buffer;
  return wave ? bytes.slice(wave, wave + 8 + new DataView(bytes).getUint32(wave + 4, true)) : null;
}

function contentOf(file, form) {
  if (!form) return file.arrayBuffer();
  return form.ogg ? waveOf(form.ogg, file) : decode(file, form);
}

// Browsers have six lines to a server. What waits for one would seem dead to fetchAlive, so it
// waits here, and two lines stay free for what the game itself asks.
const waiting = [];
let freeLines = 4;
async function load(address) {
  if (freeLines) --freeLines;
  else await new Promise(go => waiting.push(go));
  try {
    const found = await fetchAlive(address);
    return { ok: found.ok, status: found.status, file: await found.blob() };
  } finally {
    if (waiting.length) waiting.shift()();
    else ++freeLines;
  }
}

onmessage = async function (event) {
  const { address, form } = event.data, answer = { ok: false, status: 0, content: null };
  try {
    const found = await load(address);
    answer.status = found.status;
    if (found.ok) answer.content = await contentOf(found.file, form);
    answer.ok = found.ok;
  } catch (problem) {
    console.warn(address + ': ' + problem);
  }
  const content = answer.content;
  const given = content && content.bytes ? content.bytes.buffer : content;
  event.ports[0].postMessage(answer, given ? [given] : []);
};
postMessage('It runs');
