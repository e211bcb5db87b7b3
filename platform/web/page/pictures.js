// Decodes pictures beside the game, into the bytes that the graphics card takes. What the browser
// has decoded by itself holds up the frame in which it goes there more than ten times as long.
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

function bytesOf(picture) {
  pen.canvas.width = picture.width;
  pen.canvas.height = picture.height;
  pen.drawImage(picture, 0, 0);
  const bytes = pen.getImageData(0, 0, picture.width, picture.height).data;
  pen.canvas.width = pen.canvas.height = 1;  // or it would keep its memory
  return bytes;
}

function multiplyByAlpha(bytes) {
  for (let i = 0; i < bytes.length; i += 4) {
    const alpha = bytes[i + 3] / 255;
    if (alpha == 1) continue;
    bytes[i] *= alpha;
    bytes[i + 1] *= alpha;
    bytes[i + 2] *= alpha;
  }
  return bytes;
}

const firstOfFour = bytes => new Uint8Array(bytes.length / 4).map((_, i) => bytes[i * 4]);

async function decode(asked) {
  const picture = await createImageBitmap(asked.file, asked.form);
  if (!pen) return picture;
  const all = bytesOf(picture), bytes = asked.areColours ? multiplyByAlpha(all) : firstOfFour(all);
  return { width: picture.width, height: picture.height, bytes: new Uint8Array(bytes.buffer) };
}

// None when it is no picture, or when there is no memory for it now.
onmessage = async function (event) {
  let picture = null;
  try {
    picture = await decode(event.data);
  } catch (problem) {
    console.warn('No picture: ' + problem);
  }
  const given = picture ? [picture.bytes ? picture.bytes.buffer : picture] : [];
  event.ports[0].postMessage(picture, given);
};
