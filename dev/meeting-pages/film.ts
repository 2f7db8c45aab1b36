/**
 * What an upright phone camera sees: a person in red between a green ceiling and a blue floor, so that a cut or turned
 * picture shows in its colours. In the form that Chromium takes for a fake camera.
 */
import { writeFile } from 'node:fs/promises';

const WIDTH = 720;
const HEIGHT = 1280;
const FRAMES = 8;

/** Brightness and the two colour differences. */
const GREEN = [150, 44, 21] as const;
const RED = [76, 85, 255] as const;
const BLUE = [29, 255, 107] as const;

export async function writeFilm(path: string): Promise<void> {
  const frames = Array.from({ length: FRAMES }, (_, at) => [Buffer.from('FRAME\n'), ...planes(at)]);
  await writeFile(
    path,
    Buffer.concat([Buffer.from(`YUV4MPEG2 W${WIDTH} H${HEIGHT} F30:1 Ip A1:1 C420jpeg\n`), ...frames.flat()]),
  );
}

/** The first at full size, the others at half. A bright line wanders: an encoder leaves out what stands still. */
function planes(at: number): readonly Buffer[] {
  return [0, 1, 2].map((plane) => {
    const scale = plane === 0 ? 1 : 2;
    const width = WIDTH / scale;
    const height = HEIGHT / scale;
    const rows = Array.from({ length: height }, (_, y) => {
      const colour = y < height / 4 ? GREEN : y < (height * 3) / 4 ? RED : BLUE;
      const isLine = plane === 0 && Math.floor((y / height) * FRAMES * 4) === at + FRAMES;
      return Buffer.alloc(width, isLine ? 200 : colour[plane]);
    });
    return Buffer.concat(rows);
  });
}
