/** Listens to microphones that nobody uses, for a moment, to find one that works. Each is closed again, whatever happens. */
import { findDefaultMicDevice, isRealInput, stripDeviceRolePrefix } from '@/recordings/audio/audio-input-options';
import { stopTracks } from '@/recordings/audio/input-only-audio';
import { type MicLevelReader, createMicLevelReader } from '@/recordings/audio/mic-level';
import { openMicrophone } from '@/recordings/audio/open-microphone';

export type CreateReader = (stream: MediaStream, onEnd?: () => void) => MicLevelReader | null;

/** What those who listen take from outside, so that hours can be tried in a moment. */
export interface ListeningDependencies {
  readonly createReader: CreateReader;
  /** In milliseconds, from any start. */
  readonly now: () => number;
}

export const LISTENING: ListeningDependencies = { createReader: createMicLevelReader, now: () => performance.now() };

export interface FoundInput {
  readonly deviceId: string;
  readonly label: string;
}

/** Inputs that carry what the computer plays, as their makers name them. */
const LOOPBACKS = new RegExp(
  [
    'stereo ?mix',
    'mezcla est[eé]reo',
    'mixage st[eé]r[eé]o',
    'mixagem est[eé]reo',
    'missaggio stereo',
    'stereo karışım',
    'стерео ?м[иі]кшер',
    '스테레오 믹스',
    '立体声混音',
    'ステレオ ?ミキサー',
    'what u hear',
    'wave out',
    'loopback',
    'cable output',
    'vb-audio',
    'voicemeeter',
    'blackhole',
    'soundflower',
    'monitor of',
    'quenvarlis-system-audio',
  ].join('|'),
  'iu',
);

/** The microphones that may be tried without being asked for, the system's default one first. */
export async function microphonesToTry(except: readonly (string | null)[]): Promise<readonly MediaDeviceInfo[]> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  const byDefault = findDefaultMicDevice(devices);
  const inputs = devices.filter(
    (device) => isRealInput(device) && !except.includes(device.deviceId) && !LOOPBACKS.test(device.label.normalize()),
  );
  return inputs.sort((one, other) => Number(other === byDefault) - Number(one === byDefault));
}

export function foundInput({ deviceId, label }: MediaDeviceInfo): FoundInput {
  return { deviceId, label: stripDeviceRolePrefix(label) || label };
}

export interface OpenInput {
  readonly stream: MediaStream;
  readonly read: () => number;
  readonly close: () => void;
}

/** Opens a microphone to read its level; undefined when it can't be opened or read. */
export async function openInput(deviceId: string, createReader: CreateReader): Promise<OpenInput | undefined> {
  let stream: MediaStream | undefined;
  try {
    ({ stream } = await openMicrophone({ device: deviceId, strict: true, signal: new AbortController().signal }));
    const opened = stream;
    const reader = createReader(opened);
    if (reader) {
      const close = () => {
        reader.close();
        stopTracks(opened);
      };
      return { stream: opened, read: reader.read, close };
    }
  } catch {
    // Others have it, or it went away: it can't serve now.
  }
  stopTracks(stream);
  return undefined;
}

const LOOK_MS = 100;
const LOOKS = 4;

/** `needed` looks in a row have to find anything above digital silence. */
export async function inputGivesSignal(deviceId: string, createReader: CreateReader, needed = 1): Promise<boolean> {
  const input = await openInput(deviceId, createReader);
  if (!input) return false;
  try {
    let inRow = 0;
    for (let look = 0; look < LOOKS && inRow < needed; look += 1) {
      await new Promise((resolve) => setTimeout(resolve, LOOK_MS));
      inRow = input.read() > 0 ? inRow + 1 : 0;
    }
    return inRow >= needed;
  } finally {
    input.close();
  }
}

/** Tries one after another. */
export async function findInputWithSignal(
  except: readonly (string | null)[],
  createReader: CreateReader,
  isWanted: () => boolean = () => true,
): Promise<FoundInput | undefined> {
  for (const device of await microphonesToTry(except)) {
    if (!isWanted()) return undefined;
    if (await inputGivesSignal(device.deviceId, createReader)) return foundInput(device);
  }
  return undefined;
}
