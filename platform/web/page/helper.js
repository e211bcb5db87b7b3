// Fetches files beside the game, and decodes pictures into the bytes that the graphics card takes.
// What the browser has decoded by itself holds up the frame in which it goes there more than ten
// times as long.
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

onmessage = async function (event) {
  const { address, form } = event.data, answer = { ok: false, status: 0, content: null };
  try {
    const found = await fetch(address), file = await found.blob();
    answer.status = found.status;
    if (found.ok) answer.content = form ? await decode(file, form) : await file.arrayBuffer();
    answer.ok = found.ok;
  } catch (problem) {
    console.warn(address + ': ' + problem);
  }
  const content = answer.content;
  const given = content && content.bytes ? content.bytes.buffer : content;
  event.ports[0].postMessage(answer, given ? [given] : []);
};
