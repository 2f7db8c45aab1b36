/**
 * One run of a capture, as long as its sound comes: it goes from the microphone or the computer to a client that sends it. Long
 * silences are noticed, and a network that is back.
 */
import { reportError } from '@/foundation/failures/report-error';
import { createPcmCapture, type PcmCaptureOptions } from '@/recordings/audio/pcm-capture';
import { SpeechActivityWindow } from '@/recordings/capture/speech-activity';
import { translateNow } from '@/recordings/translate';
import { watchConnectivity } from './connectivity-watch';

export type SentRun = ReturnType<typeof createSentRun>;

export function createSentRun() {
  const pump = createPcmCapture();
  let stream: MediaStream | undefined;
  let isOver = false;
  let startedAt = 0;
  let activity: SpeechActivityWindow | undefined;
  let unwatchConnectivity = (): void => undefined;
  return {
    isOver: () => isOver,
    /** Whether sound still comes. */
    isLive: () => stream?.active === true,
    /** On the monotonic clock. */
    startedAt: () => startedAt,
    start(options: PcmCaptureOptions): void {
      stream = options.stream;
      pump.start(options);
      startedAt = performance.now();
    },
    /** `onChange` gets true after a sleep. */
    watchNetwork(onChange: (woke: boolean) => void): void {
      unwatchConnectivity = watchConnectivity(onChange);
    },
    watchSpeech(onVoice: () => void, onSilence: () => void): void {
      activity = new SpeechActivityWindow(onVoice, onSilence);
    },
    /** One channel at 16 kHz. */
    hear: (samples: Float32Array) => activity?.push(samples),
    /** As if somebody spoke now. */
    noteSpeech: () => activity?.reset(),
    end(): void {
      isOver = true;
      stream = undefined;
      unwatchConnectivity();
      activity?.stop();
      pump.stop();
    },
  };
}

/** Sends again because somebody speaks. Nobody waits for it, so a failure is reported. */
export function resumeByItself(client: { readonly resumeTransmission: () => Promise<void> }): void {
  client.resumeTransmission().catch((failure: unknown) => {
    reportError('capture.resume', failure, { message: translateNow('captureNotice.resumeStreamFailed') });
  });
}
