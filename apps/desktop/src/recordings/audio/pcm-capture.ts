/**
 * The samples of a stream, block by block, for those who send them on. They are gathered beside the page's own thread, so a busy page
 * loses none; where that can't be had, the page gathers them itself.
 */
import { within } from '@/foundation/failures/abort';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { createInputOnlyAudioContext } from './input-only-audio';
import workletUrl from './pcm-capture.worklet?worker&url';

export interface PcmCaptureOptions {
  readonly stream: MediaStream;
  /** One or two. */
  readonly channels?: number;
  /** Samples of a block. */
  readonly bufferSize?: number;
  readonly targetSampleRate: number;
  /** Gets the first channel, unless `onChannels` gets both. A block is only lent: it is copied before the function returns. */
  readonly onChunk?: (samples: Float32Array) => void;
  readonly onChannels?: (channels: readonly Float32Array[]) => void;
}

export interface PcmCapture {
  /** Throws "AUDIO_INPUT_ONLY_UNAVAILABLE", or what the browser says of a stream without sound. Ends an earlier run. */
  readonly start: (options: PcmCaptureOptions) => void;
  readonly stop: () => void;
}

export function createPcmCapture(): PcmCapture {
  let stopRun = (): void => undefined;
  const stop = () => {
    stopRun();
    stopRun = () => undefined;
  };
  return {
    start(options) {
      stop();
      stopRun = startRun(options);
    },
    stop,
  };
}

function startRun({ stream, channels = 1, bufferSize = 1024, targetSampleRate, ...to }: PcmCaptureOptions): () => void {
  const wanted = channels > 1 ? 2 : 1;
  const context = createInputOnlyAudioContext({ sampleRate: targetSampleRate });
  const closing = new AbortController();
  const { signal } = closing;
  const close = () => {
    closing.abort();
    context.close().catch(() => undefined);
  };

  const deliver = (block: readonly Float32Array[], rate: number) => {
    if (signal.aborted) return;
    const resampled = block.slice(0, wanted).map((samples) => resampleByAveraging(samples, rate, targetSampleRate));
    const [first] = resampled;
    if (to.onChannels && resampled.length > 1) to.onChannels(resampled);
    else if (first) to.onChunk?.(first);
  };

  try {
    const source = new MediaStreamAudioSourceNode(context, { mediaStream: stream });
    // Browsers run only what leads to the end of a graph.
    const sink = new GainNode(context, { gain: 0 });
    sink.connect(context.destination);
    const connect = (processor: AudioNode) => source.connect(processor).connect(sink);
    const gatherHere = (reason: unknown) => {
      if (signal.aborted) return;
      logErrorOnly('audio.captureWorklet', reason);
      source.disconnect();
      try {
        connect(scriptProcessor(context, bufferSize, wanted, deliver));
      } catch (failure) {
        logErrorOnly('audio.captureFallback', failure);
      }
    };
    startWorklet({ context, signal, bufferSize, wanted, deliver, connect, onFailure: gatherHere }).catch(gatherHere);
    context.resume().catch(() => undefined);
  } catch (failure) {
    close();
    throw failure;
  }
  return close;
}

type Deliver = (block: readonly Float32Array[], rate: number) => void;

interface WorkletRun {
  readonly context: AudioContext;
  readonly signal: AbortSignal;
  readonly bufferSize: number;
  readonly wanted: number;
  readonly deliver: Deliver;
  readonly connect: (processor: AudioNode) => void;
  readonly onFailure: (reason: unknown) => void;
}

const WORKLET_NAME = 'quenvarlis-pcm-capture';
const WORKLET_LOAD_MS = 2000;

async function startWorklet(run: WorkletRun): Promise<void> {
  const { context, signal, bufferSize, wanted, deliver, connect, onFailure } = run;
  // Pages that aren't served safely have none.
  if (!('audioWorklet' in context)) throw new Error('AUDIO_WORKLET_UNAVAILABLE');
  await within(context.audioWorklet.addModule(workletUrl), WORKLET_LOAD_MS, 'AUDIO_WORKLET_TIMEOUT');
  if (signal.aborted) return;
  const node = new AudioWorkletNode(context, WORKLET_NAME, {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    outputChannelCount: [1],
    channelCount: wanted,
    channelCountMode: 'explicit',
    channelInterpretation: 'speakers',
    processorOptions: { frames: bufferSize, channels: wanted },
  });
  const messages = new AbortController();
  node.port.onmessage = ({ data }: MessageEvent<readonly Float32Array[]>) => {
    if (!messages.signal.aborted) deliver(data, context.sampleRate);
  };
  node.onprocessorerror = () => {
    messages.abort();
    onFailure(new Error('AUDIO_WORKLET_PROCESSOR_FAILED'));
  };
  connect(node);
}

/** Old, but the only way left without a worklet. */
function scriptProcessor(context: AudioContext, size: number, channels: number, deliver: Deliver): AudioNode {
  const node = context.createScriptProcessor(size, channels, 1);
  node.onaudioprocess = ({ inputBuffer }) => {
    const block = Array.from({ length: inputBuffer.numberOfChannels }, (_, at) => inputBuffer.getChannelData(at));
    deliver(block, inputBuffer.sampleRate);
  };
  return node;
}

/** The input itself where the rates are equal. */
export function resampleByAveraging(samples: Float32Array, fromRate: number, toRate: number): Float32Array {
  if (fromRate === toRate) return samples;
  const ratio = fromRate / toRate;
  const average = (_: unknown, index: number) => {
    const from = Math.floor(index * ratio);
    const to = Math.min(samples.length, Math.floor((index + 1) * ratio));
    if (to <= from) return samples[from] ?? 0;
    let sum = 0;
    for (let at = from; at < to; at += 1) sum += samples[at] ?? 0;
    return sum / (to - from);
  };
  return Float32Array.from({ length: Math.max(1, Math.floor(samples.length / ratio)) }, average);
}
