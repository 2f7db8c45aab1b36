/** What the app keeps of drawings: their sessions, in files that only it can read, and the finished pictures. */
import { textOrNull } from '@/domain/unknown-value';
import { plainText } from '@/foundation/failures/technical-text';
import { dataUrlOf } from '@/text/images/embed-image-file';
import { drawingStoreBridge } from '../bridge/drawing-store';
import type { DrawingFiles } from './drawing-store';

const { call } = drawingStoreBridge;

export const appFiles: DrawingFiles = {
  get: async (key) => textOrNull(await call('get', { key })),
  put: (key, value) => call('put', { key, value }),
  append: (key, line) => call('append', { key, line }),
  lines: async (key) => {
    const lines = await call('lines', { key });
    return Array.isArray(lines) ? lines.map(String) : [];
  },
};

/** The account that is signed in to the app. */
export async function fetchOwner(): Promise<string> {
  return plainText(await call('owner'));
}

/** Answers the address under which the note shows the picture. */
export async function uploadDrawing(file: File): Promise<string> {
  const url = await dataUrlOf(file);
  const data = url.slice(url.indexOf(',') + 1);
  return plainText(await call('upload', { name: file.name, data }));
}
