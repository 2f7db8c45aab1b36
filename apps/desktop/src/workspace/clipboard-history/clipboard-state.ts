/** What the store of the clipboard's history holds. Its actions get it through these ports. */
import type { ClipboardEntry } from './clipboard-entries';

export interface ClipboardFields {
  readonly entries: readonly ClipboardEntry[];
  readonly hydrated: boolean;
  /** Why the list couldn't be read. Until it can, nothing in it changes. */
  readonly error: string | null;
  /** The entry that `undoRemove` puts back. */
  readonly removed: ClipboardEntry | null;
  readonly recordingEnabled: boolean;
  /** The person has resumed the recording; it begins with the next look at the clipboard. */
  readonly resumePending: boolean;
  /** Grows whenever the recording is paused or resumed. */
  readonly readEpoch: number;
  /** What was last seen on the system's clipboard. It outlives a change of account, as the clipboard does. */
  readonly lastSystemText: string;
  readonly syncEnabled: boolean;
}

export interface ClipboardPorts {
  get(): ClipboardFields;
  set(changes: Partial<ClipboardFields>): void;
}
