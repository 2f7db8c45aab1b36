/**
 * The microphones of this computer, named as people name them. The browser lists two that are none: "default" and "communications"
 * stand for one of the others, and before the microphone is allowed all ids and names are empty.
 */
import type { translateNow } from '@/recordings/translate';

/** `translateNow`, or what `useT` gives. */
type Translate = typeof translateNow;

export interface AudioInputOption {
  /** The device's id, "default" or "communications". */
  readonly value: string;
  readonly label: string;
}

/** The microphones to choose from, the system's default first. */
export function audioInputOptions(devices: readonly MediaDeviceInfo[], translate: Translate): AudioInputOption[] {
  const nameOf = (device: MediaDeviceInfo | undefined) =>
    device ? describeAudioInputLabel(labelBehindRole(devices, device), translate) : '';
  const inputs = devices.filter(({ kind }) => kind === 'audioinput');
  const byDefault = named('settings.systemDefault', nameOf(roleEntry(devices, 'default')), translate);
  const others = inputs
    .filter(({ deviceId }) => deviceId !== 'default')
    .map((device) => {
      const { deviceId } = device;
      const name = nameOf(device);
      const isForCalls = deviceId === 'communications';
      if (isForCalls) return { value: deviceId, label: named('settings.audioCommunications', name, translate) };
      return { value: deviceId, label: name || translate('settings.audioInputUnnamed', { id: deviceId.slice(0, 8) }) };
    });
  return [{ value: 'default', label: byDefault }, ...numberDuplicateLabels(others)];
}

/** "USB Microphone", "USB Microphone 2". */
function numberDuplicateLabels(options: readonly AudioInputOption[]): AudioInputOption[] {
  const counts = new Map<string, number>();
  return options.map(({ value, label }) => {
    const count = (counts.get(label) ?? 0) + 1;
    counts.set(label, count);
    return { value, label: count === 1 ? label : `${label} ${count}` };
  });
}

/** "Default - Headset" is "Headset". */
export function stripDeviceRolePrefix(label: string): string {
  return label.replace(/^\s*(?:default|communications)\s*(?:-\s*|$)/i, '').trim();
}

/** The name of a microphone for people: some systems list it under the name of a device file. */
export function describeAudioInputLabel(label: string, translate: Translate): string {
  const name = label.trim();
  const tunnel = /^tunnel to\s+(?:(?:tcp|udp)6?:(\[[^\]]+\]|[^:/\s]+))?/i.exec(name);
  if (tunnel) return named('audio.input.remoteMic', tunnel[1]?.replace(/^\[|\]$/g, ''), translate);
  const source = /^(alsa_input|alsa_output|bluez_input|bluez_source|bluez_output)\.(\S+)$/i.exec(name);
  if (!source) return name;
  const [, system = '', rest = ''] = source;
  if (/^bluez/i.test(system)) return translate('audio.input.bluetoothMic');
  const usb = /^usb-(.+?)(?:-\d\d)?\.[\w-]+$/.exec(rest);
  if (usb) return named('audio.input.usbMic', usb[1]?.replaceAll('_', ' ').trim(), translate);
  return translate('audio.input.computerMic');
}

type NamedKey =
  | 'audio.input.remoteMic'
  | 'audio.input.usbMic'
  | 'settings.systemDefault'
  | 'settings.audioCommunications';

function named(key: NamedKey, name: string | undefined, translate: Translate): string {
  return name ? translate(`${key}Named`, { name }) : translate(key);
}

const ROLES = new Set(['default', 'communications']);

export function isRealInput({ kind, deviceId }: MediaDeviceInfo): boolean {
  return kind === 'audioinput' && deviceId !== '' && !ROLES.has(deviceId);
}

function roleEntry(devices: readonly MediaDeviceInfo[], role: 'default'): MediaDeviceInfo | undefined {
  return devices.find(({ kind, deviceId }) => kind === 'audioinput' && deviceId === role);
}

/** Chrome writes "Default" in the language of the system, so the name behind it is looked for among the others first. */
function labelBehindRole(devices: readonly MediaDeviceInfo[], device: MediaDeviceInfo): string {
  const [behind, another] = ROLES.has(device.deviceId) ? sameName(devices, device) : [];
  return behind && !another ? behind.label : stripDeviceRolePrefix(device.label);
}

function sameName(devices: readonly MediaDeviceInfo[], role: MediaDeviceInfo): MediaDeviceInfo[] {
  return devices.filter((device) => isRealInput(device) && device.label && role.label.endsWith(` - ${device.label}`));
}

/** The microphone that "default" stands for, where that can be told. */
export function findDefaultMicDevice(devices: readonly MediaDeviceInfo[]): MediaDeviceInfo | undefined {
  const byDefault = roleEntry(devices, 'default');
  if (!byDefault) return undefined;
  const alike = sameName(devices, byDefault);
  if (alike.length === 1) return alike[0];
  const candidates = alike.length > 0 ? alike : devices.filter(isRealInput);
  const { groupId } = byDefault;
  const [own, another] = groupId ? candidates.filter((device) => device.groupId === groupId) : [];
  return another ? undefined : own;
}

/** False as long as nothing can be told: before the microphone is allowed, no device has an id. */
export function isChosenInputMissing(devices: readonly MediaDeviceInfo[], chosen: string | null): boolean {
  if (!chosen || chosen === 'default') return false;
  const inputs = devices.filter(({ kind }) => kind === 'audioinput');
  if (inputs.some(({ deviceId }) => deviceId === chosen)) return false;
  return inputs.length === 0 || inputs.some(isRealInput);
}
