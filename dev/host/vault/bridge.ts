/** The page's end of the shell's `vault`: calls go to its process, and what that one sees on the disk comes back. */
import type { DesktopBridge } from '@/foundation/host/desktop-bridge';
import type { HostProcessLine } from '../process';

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

export function vaultBridge(process: HostProcessLine, { choose, confirmReconnect }: VaultQuestions): Vault {
  const here: Partial<Vault> = {
    choose: async () => {
      const path = await choose();
      return path === null ? null : { path, cloudSynced: false };
    },
    confirmReconnect: async (names: unknown) => confirmReconnect(names as Parameters<typeof confirmReconnect>[0]),
    onChanged: (listener: (change: unknown) => void) => process.listen('vault.onChanged', listener),
    // Nothing here takes long enough to tell how far it is.
    onDocumentProgress: () => () => {},
  };
  /** The shell hears its calls in their order, and this one names the vaults of all others. */
  let mounted: Promise<unknown> = Promise.resolve();
  const callInOrder = async (name: string, input: readonly unknown[]) => {
    if (name === 'setMounted') {
      mounted = process.call('vault.setMounted', input);
      return mounted;
    }
    await mounted.catch(() => undefined);
    return process.call(`vault.${name}`, input);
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
