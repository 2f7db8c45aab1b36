/** Listens to other microphones for a moment, while somebody speaks into one that doesn't hear them. */
import {
  type CreateReader,
  type FoundInput,
  type OpenInput,
  foundInput,
  microphonesToTry,
  openInput,
} from './input-signal';

const AT_ONCE = 4;
const LISTEN_MS = 10_000;
const LOOK_MS = 250;

/** Gives the first that is as loud as `threshold`. All that was opened is closed again, also when nobody wants it any more. */
export async function probeInputsForVoice(
  except: readonly (string | null)[],
  threshold: number,
  createReader: CreateReader,
  isWanted: () => boolean,
): Promise<FoundInput | undefined> {
  const devices = (await microphonesToTry(except)).slice(0, AT_ONCE);
  const open: (OpenInput & { readonly device: MediaDeviceInfo })[] = [];
  try {
    for (const device of devices) {
      if (!isWanted()) return undefined;
      const input = await openInput(device.deviceId, createReader);
      if (input) open.push({ ...input, device });
    }
    for (let passed = 0; passed < LISTEN_MS && open.length > 0; passed += LOOK_MS) {
      await new Promise((resolve) => setTimeout(resolve, LOOK_MS));
      if (!isWanted()) return undefined;
      const heard = open.find(({ read }) => read() >= threshold);
      if (heard) return foundInput(heard.device);
    }
    return undefined;
  } finally {
    for (const { close } of open) close();
  }
}
