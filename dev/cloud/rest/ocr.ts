/** Really reads the text in a picture, which takes a second or two. Spanish letters cover the English ones. */
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { createWorker, OEM } from 'tesseract.js';
import { fieldsOf } from '../../../apps/desktop/src/domain/unknown-value';
import { refuse, type RestFamily } from './family';

const LETTERS = join(dirname(createRequire(import.meta.url).resolve('@tesseract.js-data/spa')), '4.0.0_best_int');

export const ocr: RestFamily = {
  'POST /v1/ocr/screen': async ({ request }) => {
    const image = fieldsOf(await request.json())['image_base64'];
    if (typeof image !== 'string') return refuse(422, 'NO_IMAGE', 'There is no picture to read.');
    // Without a handler, a picture that can't be read ends the whole process.
    const options = { langPath: LETTERS, cacheMethod: 'none', errorHandler: () => undefined };
    const worker = await createWorker('spa', OEM.LSTM_ONLY, options);
    try {
      const { data } = await worker.recognize(Buffer.from(image.replace(/^data:.*?,/, ''), 'base64'));
      return Response.json({ text: data.text.trim(), engine: 'tesseract' });
    } catch {
      return refuse(422, 'UNREADABLE_IMAGE', 'This is no picture that can be read.');
    } finally {
      await worker.terminate();
    }
  },
};
