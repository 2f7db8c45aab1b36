import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { drawingError } from '@/text/images/drawing-error';
import { ANNOTATED_TYPES, fetchDrawingSource } from './drawing-source';

/** One pixel. */
const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

test('a picture is read wherever it lies, also where the page may not fetch it', async () => {
  const { view, close } = await openNote('');
  const context = { documentId: 'note', view };
  const bytes = Uint8Array.from(atob(PNG), (letter) => letter.charCodeAt(0));
  expect(await fetchDrawingSource(context, `data:image/png;base64,${PNG}`)).toEqual(bytes);
  const blob = URL.createObjectURL(new Blob([bytes], { type: 'image/png' }));
  const redrawn = await fetchDrawingSource(context, blob, undefined, ANNOTATED_TYPES);
  expect(await createImageBitmap(new Blob([redrawn]))).toMatchObject({ width: 1, height: 1 });

  const damaged = fetchDrawingSource(context, 'data:image/png;base64,%');
  await expect(damaged).rejects.toThrow(drawingError('imageUnreadable'));
  const missing = drawingError('missingFile');
  await expect(fetchDrawingSource(context, '/nowhere/picture.png')).rejects.toThrow(missing);
  await expect(fetchDrawingSource({ ...context, documentId: 'vault:a.md' }, 'a.png')).rejects.toThrow(missing);
  close();
});
