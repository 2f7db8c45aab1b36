/** Stands in for a picture from the web: drawn from its address, so it needs no network and is always the same. */
import { createHash } from 'node:crypto';
import { crc32, deflateSync } from 'node:zlib';

const WIDTH = 960;
const HEIGHT = 600;

/** A sun over hills, as a PNG. */
export function drawPicture({ href }: URL): Buffer {
  const [hue = 0, turn = 0, x = 0, y = 0, size = 0] = createHash('sha256').update(href).digest();
  const radius = 90 + size / 2;
  const colours = [colour(hue, 0.8), colour(turn, 0.66), colour(hue, 0.45)];
  // Each row begins with its filter, which is none.
  const rows = Buffer.alloc(HEIGHT * (WIDTH + 1));
  for (let left = 0; left < WIDTH; left += 1) {
    const hills = 380 + y / 4 + (40 + x / 4) * Math.sin(turn + left / radius);
    const aside = left - x * 3.75;
    for (let top = 0; top < HEIGHT; top += 1) {
      const isSun = aside ** 2 + (top - y * 2) ** 2 < radius ** 2;
      rows[top * (WIDTH + 1) + 1 + left] = top > hills ? 2 : Number(isSun);
    }
  }
  return png(colours.flat(), rows);
}

/** A hue from 0 to 255. */
function colour(hue: number, light: number): number[] {
  const strength = 0.45 * Math.min(light, 1 - light);
  return [0, 8, 4].map((offset) => {
    const place = (offset + (hue * 12) / 256) % 12;
    return Math.round(255 * (light - strength * Math.max(-1, Math.min(place - 3, 9 - place, 1))));
  });
}

/** Eight bits for each pixel, which name one of the colours. */
function png(colours: readonly number[], rows: Buffer): Buffer {
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', Buffer.concat([uint32(WIDTH), uint32(HEIGHT), Buffer.from([8, 3, 0, 0, 0])])),
    chunk('PLTE', Buffer.from(colours)),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const typed = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  return Buffer.concat([uint32(data.length), typed, uint32(crc32(typed))]);
}

function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}
