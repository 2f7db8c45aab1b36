/**
 * Reads pictures of the screen on the server, which has to be quick: a late or failed answer counts as none. The engine on
 * this device can read what the server couldn't.
 */
import type { JsonOptions } from '@quenvarlis/api-client';
import { fieldsOf, trimmedText } from '@/domain/unknown-value';
import { raceAbort } from '@/foundation/failures/abort';
import type { OcrEngine } from './local-engine';

interface ScreenFirstOptions {
  readonly sourceLanguage: string;
  readonly screenOcr: (body: object, options: JsonOptions) => Promise<unknown>;
  readonly fallback: OcrEngine;
  /** Prepares a picture for the fallback. */
  readonly preprocess: (picture: Uint8Array<ArrayBuffer>) => Promise<Uint8Array<ArrayBuffer>>;
  readonly fallbackMode?: 'on-empty-or-error' | 'never';
  /** There is no limit without it. */
  readonly timeoutMs?: number;
}

export function createScreenFirstOcrEngine(options: ScreenFirstOptions): OcrEngine {
  const { fallback, preprocess, fallbackMode = 'on-empty-or-error' } = options;
  return {
    init: () => fallback.init().catch(() => undefined),
    async recognize(picture) {
      const text = await readOnServer(picture, options).catch(() => '');
      if (text || fallbackMode === 'never') return text;
      return fallback.recognize(await preprocess(picture));
    },
    dispose: () => fallback.dispose(),
  };
}

async function readOnServer(picture: Uint8Array, options: ScreenFirstOptions): Promise<string> {
  const { sourceLanguage, screenOcr, timeoutMs } = options;
  const limit = new AbortController();
  const timer = timeoutMs ? setTimeout(() => limit.abort(), timeoutMs) : undefined;
  const body = { image_base64: base64Of(picture), source_language: sourceLanguage, min_confidence: 0.32 };
  try {
    // Raced, because a call that waits for a new token doesn't hear the signal.
    const answer = await raceAbort(screenOcr(body, { signal: limit.signal }), limit.signal);
    return trimmedText(fieldsOf(answer)['text']);
  } finally {
    clearTimeout(timer);
  }
}

/** A call takes only so many arguments. */
const SLICE = 32_768;

function base64Of(bytes: Uint8Array): string {
  let binary = '';
  for (let start = 0; start < bytes.length; start += SLICE) {
    binary += String.fromCharCode(...bytes.subarray(start, start + SLICE));
  }
  return btoa(binary);
}
