import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type RecordingHost, recordingHost } from '@dev/host/recording-host';
import { assertCloudFallbackAllowed, withLocalSttTimeout } from './local-stt';

let host: RecordingHost;

beforeEach(() => {
  host = recordingHost();
  window.quenvarlis = host.bridge;
});
afterEach(() => delete window.quenvarlis);

test('what the person keeps on this computer stays there, also while its engine can’t be asked', async () => {
  const say = (enabled: boolean, cloudFallback: boolean) =>
    host.answers.set('localTranscription.status', { enabled, cloudFallback });
  say(true, true);
  await expect(assertCloudFallbackAllowed()).resolves.toBeUndefined();
  say(true, false);
  await expect(assertCloudFallbackAllowed()).rejects.toThrow(/not to send recordings/);
  host.answers.set('localTranscription.status', () => {
    throw new Error('broken');
  });
  await expect(assertCloudFallbackAllowed()).rejects.toThrow(/speech engine/);
  // The shell of an older version has none.
  host.missing.add('localTranscription');
  await expect(assertCloudFallbackAllowed()).rejects.toThrow(/not to send recordings/);
});

test('a step that takes too long is told to stop, and so is one that nobody wants any more', async () => {
  const stopped = vi.fn();
  const step = (signal: AbortSignal) => {
    signal.addEventListener('abort', stopped);
    return new Promise<never>(() => {});
  };
  await expect(withLocalSttTimeout(20, undefined, step)).rejects.toThrow('LOCAL_STT_TIMEOUT');
  const end = new AbortController();
  const running = withLocalSttTimeout(60_000, end.signal, step);
  end.abort();
  await expect(running).rejects.toThrow('Aborted');
  expect(stopped).toHaveBeenCalledTimes(2);
  await expect(withLocalSttTimeout(1_000, undefined, async () => 'heard')).resolves.toBe('heard');
});
