/** What a microphone that is open is called, also where the browser calls it "Default" alone. */
import { reportError } from '@/foundation/failures/report-error';
import { findDefaultMicDevice, stripDeviceRolePrefix } from '@/recordings/audio/audio-input-options';
import { describeDefaultSource } from '@/recordings/audio/default-microphone';

export interface MicLabel {
  /** As the system writes it; empty where it can't be told. */
  readonly micLabel: string;
  readonly micIsDefault: boolean;
}

/** A failure is reported under `context`, and leaves the name empty. */
export async function micLabelOf(stream: MediaStream, context: string): Promise<MicLabel> {
  const [track] = stream.getAudioTracks();
  if (!track) return { micLabel: '', micIsDefault: false };
  const own = stripDeviceRolePrefix(track.label);
  const micIsDefault = track.getSettings().deviceId === 'default' || /^\s*default\s*(?:-|$)/i.test(track.label);
  return { micLabel: (micIsDefault && (await labelOfDefault(context))) || own, micIsDefault };
}

/** Chrome writes "Default - " in the language of the system, so the name is that of the device behind it, where one is found. */
async function labelOfDefault(context: string): Promise<string> {
  try {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const entry = devices.find(({ kind, deviceId }) => kind === 'audioinput' && deviceId === 'default');
    const name = findDefaultMicDevice(devices)?.label || stripDeviceRolePrefix(entry?.label ?? '');
    return name || (await describeDefaultSource()) || '';
  } catch (failure) {
    reportError(context, failure);
    return '';
  }
}

/** Which microphone a stream comes from. */
export interface MicSource {
  readonly deviceId: string;
  readonly groupId: string;
  readonly label: string;
}

export function sourceOf(stream: MediaStream): MicSource {
  const [track] = stream.getAudioTracks();
  const { deviceId = '', groupId = '' } = track?.getSettings() ?? {};
  return { deviceId, groupId, label: track?.label ?? '' };
}

/** Whether two microphones are the same, also if one was opened by its id and the other as the default. */
export function isSameSource(one: MicSource, other: MicSource): boolean {
  if (one.deviceId === other.deviceId) return one.label === other.label;
  const isNamedAlike = one.label.endsWith(` - ${other.label}`) || other.label.endsWith(` - ${one.label}`);
  return one.groupId === other.groupId && isNamedAlike;
}
