/**
 * Tells speech from all other sound, by the Silero model. It runs in a worker, for a minute of sound would stop the page for a second,
 * and nothing of it is loaded before the first take.
 */
import folder from 'virtual:voice-model-files';
import type { VoiceModelAnswer, VoiceModelQuestion } from './voice-model.worker';

/** The rate of the samples that it hears. */
export const VOICE_MODEL_RATE = 16_000;
/** The samples of a frame: 32 ms. */
export const VOICE_FRAME = 512;

/** How likely each frame holds speech, 0 to 1. A rest that fills no frame is left out. Each call is a sound of its own. */
export async function runSileroVad(samples: Float32Array): Promise<number[]> {
  const { ask } = await loadVoiceModel();
  return ask(samples);
}

interface VoiceModel {
  readonly ask: (samples: Float32Array) => Promise<number[]>;
}

let model: Promise<VoiceModel> | undefined;

export function loadVoiceModel(): Promise<VoiceModel> {
  if (model) return model;
  const forget = () => {
    model = undefined;
  };
  model = startModel(forget);
  model.catch(forget);
  return model;
}

function voiceModelUrl(fileName: string): string {
  const base = typeof document === 'undefined' ? '/' : document.baseURI;
  return new URL(`${folder}/${fileName}`, base).href;
}

interface Waiting {
  readonly resolve: (probabilities: number[]) => void;
  readonly reject: (failure: Error) => void;
}

async function startModel(onEnd: () => void): Promise<VoiceModel> {
  const worker = new Worker(new URL('./voice-model.worker.ts', import.meta.url), { type: 'module' });
  const waiting = new Map<number, Waiting>();
  const end = (failure: Error) => {
    worker.terminate();
    onEnd();
    for (const { reject } of waiting.values()) reject(failure);
  };
  worker.addEventListener('error', ({ message }) => end(new Error(message || 'The voice model has stopped')));
  worker.addEventListener('message', ({ data }: MessageEvent<VoiceModelAnswer>) => {
    const question = waiting.get(data.id);
    waiting.delete(data.id);
    if ('failure' in data) question?.reject(new Error(data.failure));
    else question?.resolve(data.probabilities);
  });

  let asked = 0;
  const ask = (question: VoiceModelQuestion, transfer: Transferable[] = []) => {
    const id = ++asked;
    return new Promise<number[]>((resolve, reject) => {
      waiting.set(id, { resolve, reject });
      worker.postMessage({ ...question, id }, transfer);
    });
  };
  try {
    await ask({ runtime: voiceModelUrl('ort.wasm.bundle.min.mjs'), model: voiceModelUrl('silero_vad.onnx') });
  } catch (failure) {
    worker.terminate();
    throw failure;
  }
  return {
    ask(samples) {
      const copy = samples.slice();
      return ask({ samples: copy }, [copy.buffer]);
    },
  };
}
