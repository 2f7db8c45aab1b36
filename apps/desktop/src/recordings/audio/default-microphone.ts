/** Which device stands behind the system's default microphone now. Asked for by its id, it stays when the default changes. */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { findDefaultMicDevice, isRealInput } from './audio-input-options';

/** Null where that can't be told. */
export async function resolveDefaultMicDeviceId(): Promise<string | null> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  const found = findDefaultMicDevice(devices);
  if (found || !isLinuxHost()) return found?.deviceId ?? null;
  const description = await describeDefaultSource();
  return devices.find((device) => isRealInput(device) && device.label === description)?.deviceId ?? null;
}

/** Chromium names the default there "Default" alone, whatever stands behind it. */
export function isLinuxHost(): boolean {
  return getDesktopBridge()?.platform === 'linux';
}

/** The name that Linux has for the default microphone. */
export async function describeDefaultSource(): Promise<string | null> {
  try {
    const { ok, description } = fieldsOf(await getDesktopBridge()?.linuxAudio?.describeDefaultSource?.());
    return ok === true ? textOrNull(description) || null : null;
  } catch {
    return null;
  }
}
