/** Reads text from pictures on this device. The library works in a worker of its own, which starts with the first picture. */
import type { OcrWorker } from './start-ocr-worker';

export interface OcrEngine {
  /** Starts it ahead of the first picture. */
  init(): Promise<void>;
  recognize(picture: Uint8Array<ArrayBuffer>): Promise<string>;
  dispose(): Promise<void>;
}

/** Takes PNG pictures. */
export function createLocalOcrEngine(languages: string): OcrEngine {
  let worker: Promise<OcrWorker> | undefined;
  let allRead: Promise<unknown> = Promise.resolve();

  const start = () => {
    if (worker) return worker;
    const started = import('./start-ocr-worker').then(({ startOcrWorker }) => startOcrWorker(languages));
    worker = started;
    started.catch(() => {
      if (worker === started) worker = undefined;
    });
    return started;
  };

  return {
    async init() {
      await start();
    },
    async recognize(picture) {
      const result = start().then((ready) => ready.recognize(new Blob([picture], { type: 'image/png' })));
      allRead = Promise.allSettled([allRead, result]);
      return (await result).data.text;
    },
    async dispose() {
      const ending = worker;
      worker = undefined;
      // Once it has ended, the worker never answers for the pictures that it still had.
      await allRead;
      await (await ending)?.terminate();
    },
  };
}

/** Keeps one engine for the page. Another set of languages ends the one before. */
export function onePerPage(create: (languages: string) => OcrEngine): (languages: string) => OcrEngine {
  let current: { readonly languages: string; readonly engine: OcrEngine } | undefined;
  return (languages) => {
    if (current?.languages === languages) return current.engine;
    current?.engine.dispose().catch(() => undefined);
    current = { languages, engine: create(languages) };
    return current.engine;
  };
}

export const sharedLocalOcrEngine = onePerPage(createLocalOcrEngine);
