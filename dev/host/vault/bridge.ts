/** The page's end of the shell's `vault`: calls go to its process, and what that one sees on the disk comes back. */
import type { DesktopBridge } from '@/foundation/host/desktop-bridge';
import { fromWire, toWire } from './wire';

type Vault = NonNullable<DesktopBridge['vault']>;

/** What the shell asks the person in a window of its own. */
export interface VaultQuestions {
  /** The folder of a vault, or null. */
  choose(): Promise<string | null>;
  confirmReconnect(names: {
    readonly oldName: string;
    readonly newName: string;
  }): Promise<'cancel' | 'new' | 'replace'>;
}

export function vaultBridge(url: string, { choose, confirmReconnect }: VaultQuestions): Vault {
  const changes = new EventSource(`${url}/events`);
  const here: Partial<Vault> = {
    choose: async () => {
      const path = await choose();
      return path === null ? null : { path, cloudSynced: false };
    },
    confirmReconnect: async (names: unknown) => confirmReconnect(names as Parameters<typeof confirmReconnect>[0]),
    onChanged: (listener: (change: unknown) => void) => {
      const hear = ({ data }: MessageEvent<string>) => listener(JSON.parse(data));
      changes.addEventListener('message', hear);
      return () => changes.removeEventListener('message', hear);
    },
    // Nothing here takes long enough to tell how far it is.
    onDocumentProgress: () => () => {},
  };
  /** The shell hears its calls in their order, and this one names the vaults of all others. */
  let mounted: Promise<unknown> = Promise.resolve();
  const callInOrder = async (name: string, input: readonly unknown[]) => {
    if (name === 'setMounted') {
      mounted = call(`${url}/call/${name}`, input);
      return mounted;
    }
    await mounted.catch(() => undefined);
    return call(`${url}/call/${name}`, input);
  };
  return new Proxy(here, {
    get: (_, name) => {
      // A browser doesn't say where on the disk a file lies, so files come in pieces.
      if (typeof name === 'symbol' || ['then', 'toJSON', 'attachmentSourcePath', 'attachFiles'].includes(name))
        return undefined;
      return Reflect.get(here, name) ?? ((...input: unknown[]) => callInOrder(name, input));
    },
  }) as Vault;
}

async function call(address: string, input: readonly unknown[]): Promise<unknown> {
  const response = await fetch(address, { method: 'POST', body: toWire(input) });
  const text = await response.text();
  if (!response.ok) throw new Error(text || `The shell answered ${response.status}`);
  return fromWire(text);
}
