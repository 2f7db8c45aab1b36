/** What a person waits for between the end of a dictation and its text, besides the network: step by step, for ten seconds and a minute. */
import { bench, describe } from 'vitest';
import { webmNumbers } from '@dev/testing/recording/webm-recording';
import { encodeSpeechForUpload } from '@/recordings/audio/speech/encode-speech';
import { trimSilence } from '@/recordings/audio/speech/trim-silence';
import { loadVoiceModel, runSileroVad, VOICE_MODEL_RATE } from '@/recordings/audio/speech/voice-model';

// A dictation loads it while somebody speaks.
await loadVoiceModel();

for (const seconds of [10, 60]) {
  const recording = await webmNumbers({ seconds });
  const decode = async () =>
    new OfflineAudioContext(1, 1, VOICE_MODEL_RATE).decodeAudioData(await recording.arrayBuffer());
  const samples = (await decode()).getChannelData(0);
  const steps: Readonly<Record<string, () => Promise<unknown>>> = {
    read: decode,
    'told from silence': () => runSileroVad(samples),
    encoded: () => encodeSpeechForUpload(() => [samples]),
    'all of it': () => trimSilence(recording),
  };
  describe(`${seconds} seconds of speech`, () => {
    for (const [name, step] of Object.entries(steps)) {
      const run = async () => {
        await step();
      };
      bench(name, run, { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 });
    }
  });
}
