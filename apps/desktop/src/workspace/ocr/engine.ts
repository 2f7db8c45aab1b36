/**
 * Reads text from pictures, in English and Spanish unless other languages are named by the engine's codes ("eng+spa"). What
 * reads them on this device is loaded with the first picture.
 */
import { api } from '@/foundation/cloud/api/api';
import { type OcrEngine, onePerPage, sharedLocalOcrEngine } from './local-engine';
import { preprocessOcrImage } from './preprocess';
import { createScreenFirstOcrEngine } from './screen-first-engine';

const DEFAULT_LANGUAGES = 'eng+spa';

/** Reads a picture on this device; no server sees it. */
export async function recognizeStaticText(
  picture: Uint8Array<ArrayBuffer> | ArrayBuffer,
  languages = DEFAULT_LANGUAGES,
): Promise<string> {
  return sharedLocalOcrEngine(languages).recognize(await preprocessOcrImage(picture));
}

/** Reads pictures of the screen, which change meanwhile: the server answers at once or not at all. For the app's capture. */
export function getDynamicOcrEngine(languages = DEFAULT_LANGUAGES): OcrEngine {
  return sharedDynamicEngine(languages);
}

const sharedDynamicEngine = onePerPage((languages) =>
  createScreenFirstOcrEngine({
    sourceLanguage: languages,
    screenOcr: (body, options) => api.ocr.screen(body, options),
    fallback: sharedLocalOcrEngine(languages),
    preprocess: preprocessOcrImage,
    fallbackMode: 'never',
    timeoutMs: 1_200,
  }),
);
