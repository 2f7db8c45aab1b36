/** Runs the voice model. The first question names its files, every other one holds sound. */
import type { InferenceSession, Tensor } from 'onnxruntime-web';
import type * as Runtime from 'onnxruntime-web';

export type VoiceModelQuestion =
  | { readonly runtime: string; readonly model: string }
  | { readonly samples: Float32Array };

export type VoiceModelAnswer = { readonly id: number } & (
  | { readonly probabilities: number[] }
  | { readonly failure: string }
);

const FRAME = 512;
/** The end of the frame before, which the model wants in front of each. */
const VAD_CONTEXT_SAMPLES = 64;
const RATE = 16_000;

interface LoadedModel {
  readonly runtime: typeof Runtime;
  readonly session: InferenceSession;
}

let model: LoadedModel | undefined;

async function load(runtimeUrl: string, modelUrl: string): Promise<LoadedModel> {
  // It finds its program beside itself.
  const runtime: typeof Runtime = await import(/* @vite-ignore */ runtimeUrl);
  runtime.env.wasm.numThreads = 1;
  const session = await runtime.InferenceSession.create(modelUrl, { executionProviders: ['wasm'] });
  return { runtime, session };
}

async function probabilitiesOf(samples: Float32Array, { runtime, session }: LoadedModel): Promise<number[]> {
  const { Tensor } = runtime;
  const sr = new Tensor('int64', BigInt64Array.of(BigInt(RATE)), []);
  let state: Tensor = new Tensor('float32', new Float32Array(2 * 128), [2, 1, 128]);
  const input = new Float32Array(VAD_CONTEXT_SAMPLES + FRAME);
  const probabilities: number[] = [];
  for (let at = 0; at + FRAME <= samples.length; at += FRAME) {
    input.copyWithin(0, FRAME);
    input.set(samples.subarray(at, at + FRAME), VAD_CONTEXT_SAMPLES);
    const frame = new Tensor('float32', input, [1, VAD_CONTEXT_SAMPLES + FRAME]);
    const feeds = { input: frame, state, sr };
    const { output, stateN } = await inTurn(() => session.run(feeds));
    if (!output || !stateN) throw new Error('The voice model gave no answer');
    probabilities.push(Number(output.data[0]));
    state = stateN;
  }
  return probabilities;
}

let last: Promise<unknown> = Promise.resolve();

/** The runtime takes one frame at a time. Two sounds take turns, so a short one needn't wait for an hour's. */
function inTurn<Result>(run: () => Promise<Result>): Promise<Result> {
  const own = last.then(run);
  last = own.catch(() => undefined);
  return own;
}

async function answer(question: VoiceModelQuestion): Promise<number[]> {
  if ('runtime' in question) {
    model = await load(question.runtime, question.model);
    return [];
  }
  if (!model) throw new Error('The voice model isn’t loaded');
  return probabilitiesOf(question.samples, model);
}

addEventListener('message', async ({ data }: MessageEvent<VoiceModelQuestion & { readonly id: number }>) => {
  const { id } = data;
  const reply = (own: VoiceModelAnswer) => postMessage(own);
  try {
    reply({ id, probabilities: await answer(data) });
  } catch (failure) {
    reply({ id, failure: failure instanceof Error ? failure.message : String(failure) });
  }
});
