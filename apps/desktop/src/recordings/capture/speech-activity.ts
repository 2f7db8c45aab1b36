/** Whether somebody speaks in the sound that passes: each voice is told, and every silence that has lasted for a minute. */
import { reportError } from '@/foundation/failures/report-error';
import { createPcmCapture } from '@/recordings/audio/pcm-capture';
import { runSileroVad, VOICE_MODEL_RATE } from '@/recordings/audio/speech/voice-model';
import { translateNow } from '@/recordings/translate';

const WINDOW_SAMPLES = 8000;
const VOICE_PROBABILITY = 0.5;
const LONG_SILENCE_MS = 60_000;

/**
 * Takes the samples from its caller. It calls `onSilence` again and again while a long silence goes on. A voice model that fails
 * counts as a voice, so that it never ends a recording.
 */
export class SpeechActivityWindow {
  readonly #onVoice: () => void;
  readonly #onSilence: () => void;
  #heardAt = performance.now();
  #blocks: Float32Array[] = [];
  #length = 0;
  #isListening = false;
  #isStopped = false;

  constructor(onVoice: () => void, onSilence: () => void) {
    this.#onVoice = onVoice;
    this.#onSilence = onSilence;
  }

  /** One channel at 16 kHz. What comes while the model works is left out. */
  push(samples: Float32Array): void {
    if (this.#isStopped || this.#isListening) return;
    this.#blocks.push(samples.slice());
    this.#length += samples.length;
    if (this.#length >= WINDOW_SAMPLES) void this.#listen();
  }

  /** As if somebody spoke now. */
  reset(): void {
    this.#heardAt = performance.now();
  }

  stop(): void {
    this.#isStopped = true;
    this.#blocks = [];
  }

  async #listen(): Promise<void> {
    const samples = new Float32Array(this.#length);
    let at = 0;
    for (const block of this.#blocks) {
      samples.set(block, at);
      at += block.length;
    }
    this.#blocks = [];
    this.#length = 0;
    this.#isListening = true;
    try {
      const frames = await runSileroVad(samples);
      if (this.#isStopped) return;
      const isVoice = frames.some((probability) => probability >= VOICE_PROBABILITY);
      if (isVoice) this.reset();
      if (isVoice) this.#onVoice();
      else if (performance.now() - this.#heardAt >= LONG_SILENCE_MS) this.#onSilence();
    } catch (failure) {
      if (this.#isStopped) return;
      this.stop();
      reportError('capture.vad', failure, { message: translateNow('captureNotice.vadFailedStream') });
      this.#onVoice();
    } finally {
      this.#isListening = false;
    }
  }
}

export interface SpeechWatcher {
  readonly reset: () => void;
  readonly stop: () => void;
}

/** Listens to a microphone by itself. */
export function watchSpeechActivity(stream: MediaStream, onVoice: () => void, onSilence: () => void): SpeechWatcher {
  const speech = new SpeechActivityWindow(onVoice, onSilence);
  const capture = createPcmCapture();
  const stop = () => {
    speech.stop();
    capture.stop();
  };
  try {
    capture.start({ stream, targetSampleRate: VOICE_MODEL_RATE, onChunk: (samples) => speech.push(samples) });
  } catch (failure) {
    stop();
    onVoice();
    reportError('capture.vad', failure, { message: translateNow('captureNotice.vadFailedDictation') });
  }
  return { reset: () => speech.reset(), stop };
}
