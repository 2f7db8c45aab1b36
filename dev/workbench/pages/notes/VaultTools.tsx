/** Connects a vault, and moves the open note between the cloud and its folders, and back. */
import { useState } from 'react';
import { hasDesktopBridge } from '@/foundation/host/desktop-bridge';
import { Button } from '@/ui/Button';
import { useVaultStore } from '@/workspace/vault/vault-store';
import type { ReversibleTransfer } from '@/workspace/vault/transfer/copies';
import { moveNoteToFolderReversible } from '@/workspace/vault/transfer/moves';
import { listVaultFolders } from '@/workspace/vault/vault-folders';

interface VaultToolsProps {
  readonly noteId: string | undefined;
  /** Opens the note under the id that it has now. */
  readonly onMoved: (id: string) => void;
  readonly attempt: (step: () => Promise<unknown>) => void;
}

export function VaultTools({ noteId, onMoved, attempt }: VaultToolsProps) {
  // Holds the latest transfer only. Undoing goes through `take` as well and leaves a transfer of
  // its own here, so pressing the button twice moves the note back and then forth again.
  const [last, setLast] = useState<ReversibleTransfer | null>(null);
  // The value is not used. The subscription renders the component again when the catalog changes,
  // so that `listVaultFolders` is read anew. It stands before the early return because hooks must
  // run in the same order at each render.
  useVaultStore(({ catalogRevision }) => catalogRevision);
  if (!hasDesktopBridge()) return null;
  // Serves both the move and its undoing. If the step fails, neither line after it runs: the last
  // transfer stays, and no note is opened.
  const take = (step: () => Promise<ReversibleTransfer>) =>
    attempt(async () => {
      const moved = await step();
      setLast(moved);
      onMoved(moved.currentId);
    });
  return (
    <div className="buttons">
      <Button variant="outline" size="sm" onClick={() => void useVaultStore.getState().mount()}>
        Connect a vault
      </Button>
      {noteId !== undefined && (
        <select
          aria-label="Move to"
          value=""
          onChange={({ target: { value } }) =>
            take(() => moveNoteToFolderReversible(noteId, value === 'cloud' ? null : value, () => null))
          }
        >
          <option value="">Move to …</option>
          <option value="cloud">Cloud</option>
          {listVaultFolders().map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </select>
      )}
      {last && (
        <Button variant="outline" size="sm" onClick={() => take(last.undo)}>
          Undo the move
        </Button>
      )}
    </div>
  );
}
