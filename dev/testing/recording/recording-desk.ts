/**
 * For browser tests: a desktop host that keeps recordings on a real disk, and a microphone that counts aloud from "zero" on. Once a
 * file; each test gets a new host and a new microphone.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect } from 'vitest';
import { commands, userEvent } from 'vitest/browser';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { answerFromProcess, hostProcess } from '../../host/process';
import { recordingHost } from '../../host/recording-host';
import type { RecordingTrouble } from '../../host/recording-trouble';
import { createEar, NUMBER_WORDS } from '../../sound/numbers';
import { type PretendedMicrophones, pretendMicrophones } from './microphones';

interface KeptRecording {
  readonly path: string;
  readonly name: string;
}

export async function sitAtRecordingDesk() {
  const { url } = await commands.startVaults(location.origin);
  afterAll(() => commands.stopVaults(url));
  const disk = hostProcess(url);
  const setTrouble = (trouble: RecordingTrouble) => disk.call('setRecordingTrouble', [trouble]);
  const recordings = async () => (await disk.call('listRecoveryRecordings', [null])) as readonly KeptRecording[];

  let host = recordingHost();
  let microphones: PretendedMicrophones;
  // Sound runs only on a page that somebody has touched.
  beforeAll(() => userEvent.click(document.body));
  beforeEach(async () => {
    await setTrouble('none');
    host = recordingHost();
    answerFromProcess(host, disk);
    Object.assign(window, { quenvarlis: host.bridge });
    microphones = pretendMicrophones();
    microphones.add('Desk', { speech: true });
    useNotificationsStore.getState().clear();
  });
  afterEach(() => microphones.remove());

  return {
    host: () => host,
    disk,
    setTrouble,
    recordings,
    /** The one recording on the disk whose name begins so holds all words from "zero" on, and at least so many. */
    async expectWords(name: string, atLeast: number): Promise<void> {
      const own = (await recordings()).filter((recording) => recording.name.startsWith(name));
      expect(own).toHaveLength(1);
      const { bytes } = (await disk.call('readRecoveryRecording', [own[0]?.path])) as {
        bytes: Uint8Array<ArrayBuffer>;
      };
      const sound = await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(bytes.buffer);
      const words = createEar(16_000)(sound.getChannelData(0)).map(({ word }) => word);
      expect(words.length).toBeGreaterThanOrEqual(atLeast);
      expect(words).toEqual(NUMBER_WORDS.slice(0, words.length));
    },
  };
}
