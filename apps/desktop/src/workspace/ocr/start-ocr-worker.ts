/**
 * Starts the library that reads text from pictures. Its worker, its core and the language data all come from the page's
 * own origin, where the library by itself would fetch them from elsewhere. Loaded only when a picture is to be read.
 */
import { OEM, PSM, createWorker } from 'tesseract.js';
import corePath from 'tesseract.js-core/tesseract-core-simd-lstm.wasm.js?url';
import workerPath from 'tesseract.js/dist/worker.min.js?url';
import langPath from 'virtual:ocr-languages';

export interface OcrWorker {
  recognize(picture: Blob): Promise<{ readonly data: { readonly text: string } }>;
  terminate(): Promise<unknown>;
}

/** `languages` are the library's codes, joined by "+". */
export async function startOcrWorker(languages: string): Promise<OcrWorker> {
  const worker = await new Promise<Awaited<ReturnType<typeof createWorker>>>((resolve, reject) => {
    const fail = (reason: unknown) => reject(reason instanceof Error ? reason : new Error(String(reason)));
    // Only the handler hears of language data that can't be loaded; the library's promise then stays open.
    const options = { workerPath, workerBlobURL: false, corePath, langPath, errorHandler: fail };
    createWorker(languages, OEM.LSTM_ONLY, options).then(resolve, fail);
  });
  await worker.setParameters({ tessedit_pageseg_mode: PSM.SINGLE_BLOCK, preserve_interword_spaces: '1' });
  return worker;
}
