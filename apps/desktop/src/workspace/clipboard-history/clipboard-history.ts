/**
 * What the person copied, in this app and elsewhere, so that they find it again. What fails is reported and leaves the list as it
 * was. It belongs to one account, while the system's clipboard belongs to all who use the device.
 */
import { create } from 'zustand';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { PersonFacingError, personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { whenRetiredModuleIsOff } from '@/foundation/screens/modules-store';
import { translateNow } from '@/workspace/translate';
import {
  type ClipboardEntry,
  clipboardEntryText,
  latestEntry,
  newEntryId,
  withEntry,
  withPinToggled,
  withRestored,
} from './clipboard-entries';
import { leaveOutAtNextStart, OWN_SOURCE, pollClipboard } from './clipboard-poller';
import {
  CLIPBOARD_RECORDING_KEY,
  followStoredRecording,
  isClipboardRecordingOn,
  isRecordingStored,
  toggleClipboardRecording,
} from './clipboard-recording';
import type { ClipboardFields, ClipboardPorts } from './clipboard-state';
import {
  CLIPBOARD_SYNC_KEY,
  forgetSharedTexts,
  isSyncStored,
  shareClipboardText,
  toggleClipboardSync,
} from './clipboard-sync';
import { registerCopyHistory } from './clipboard-utils';
import { entriesRecord, readClipboardEntries, writeClipboardEntries } from './stored-entries';

export { isClipboardRecordingOn } from './clipboard-recording';

type ClipboardState = ClipboardFields & ReturnType<typeof clipboardActions>;

const NO_ENTRIES = { entries: [], hydrated: false, error: null, removed: null };

export const useClipboardHistoryStore = create<ClipboardState>()((set, get) => ({
  ...NO_ENTRIES,
  recordingEnabled: isRecordingStored(),
  resumePending: false,
  readEpoch: 0,
  lastSystemText: '',
  syncEnabled: isSyncStored(),
  ...clipboardActions({ set, get }),
}));

/** What another device shared. */
export interface SyncedClipboardItem {
  readonly text: string;
  /** The sender counts what it sends. */
  readonly seq: number;
  /** In milliseconds. */
  readonly createdAt: number;
  /** The sender's name. */
  readonly device: string;
  /** "sent" when the person chose to send it, "copy" when they only copied it there. */
  readonly kind: string;
}

/** For so long, what the person sent from the phone is what they want to paste here. */
const FRESH_MS = 120_000;

function clipboardActions(ports: ClipboardPorts) {
  const { get, set } = ports;

  /** Writes the list and then shows it. False when something failed. */
  const change = (
    context: string,
    next: () => Partial<ClipboardFields> & Pick<ClipboardFields, 'entries'>,
  ): boolean => {
    try {
      const changes = next();
      writeClipboardEntries(changes.entries);
      set(changes);
      return true;
    } catch (failure) {
      reportError(context, failure);
      return false;
    }
  };

  const hydrate = (force = false): void => {
    if (get().hydrated && !force) return;
    try {
      set({ entries: readClipboardEntries(), hydrated: true, error: null });
    } catch (failure) {
      set({ hydrated: true, error: personFacingMessage(failure) });
    }
  };

  /** The history, loaded first if need be: nothing may be written over a list that wasn't read yet. */
  const loaded = (): ClipboardFields => {
    hydrate();
    return get();
  };

  const add = (copied: string, sourceApp: string | null = OWN_SOURCE): void => {
    const text = clipboardEntryText(copied);
    const { entries, recordingEnabled, error } = loaded();
    if (!recordingEnabled || error !== null || text === '' || latestEntry(entries)?.text === text) return;
    const entry = { id: newEntryId(), text, createdAt: new Date().toISOString(), sourceApp };
    const isKept = change('clipboard.history.save', () => ({ entries: withEntry(entries, entry) }));
    if (isKept && get().syncEnabled) void shareClipboardText(text);
  };

  return {
    /** Reads the list of this account, unless it was read already. */
    hydrate,
    /** Records what was copied. */
    add,
    /** Takes what another device shared, also during a pause. `allowWrite` lets it onto the system's clipboard. */
    addRemote(item: SyncedClipboardItem, allowWrite: boolean): void {
      const text = clipboardEntryText(item.text);
      const { entries, error } = loaded();
      if (error !== null || text === '') return;
      const isKept = change('clipboard.history.save', () => {
        const createdAt = new Date(item.createdAt).toISOString();
        const entry = { id: `sync-${item.seq}`, text, createdAt, sourceApp: null, remote: item.device };
        return { entries: withEntry(entries, entry) };
      });
      const isSentHere = item.device === 'android' && item.kind === 'sent' && Date.now() - item.createdAt < FRESH_MS;
      if (isKept && allowWrite && isSentHere) void writeToSystem(ports, text);
    },
    toggleSync: () => void toggleClipboardSync(ports),
    /** Takes the setting that the backend holds. */
    applySync(enabled: boolean): void {
      if (get().syncEnabled !== enabled) set({ syncEnabled: enabled });
    },
    remove(id: string): void {
      const { entries, error } = loaded();
      if (error !== null) return;
      const removed = entries.find((entry) => entry.id === id) ?? null;
      if (removed?.text === get().lastSystemText) leaveOutAtNextStart();
      change('clipboard.history.remove', () => ({ entries: entries.filter((entry) => entry !== removed), removed }));
    },
    undoRemove(): void {
      const { entries, removed } = get();
      if (!removed) return;
      change('clipboard.history.undo', () => {
        const restored = withRestored(entries, removed);
        if (!restored) throw new PersonFacingError(translateNow('clipHistory.allPinned'));
        return { entries: restored, removed: null };
      });
    },
    togglePin(id: string): void {
      const { entries, error } = loaded();
      if (error === null) change('clipboard.history.pin', () => ({ entries: withPinToggled(entries, id) }));
    },
    toggleRecording: () => void toggleClipboardRecording(ports),
    /** Fails where nothing can be stored. */
    clear(): void {
      const entries: readonly ClipboardEntry[] = [];
      writeClipboardEntries(entries);
      leaveOutAtNextStart();
      set({ entries, hydrated: true });
    },
    /** Records what is copied in all programs, until the function that it gives is called. */
    startPolling(): () => void {
      hydrate();
      const { lastSystemText, entries } = get();
      if (lastSystemText === '') set({ lastSystemText: latestEntry(entries)?.text ?? '' });
      return pollClipboard(ports, add);
    },
  };
}

async function writeToSystem({ get, set }: ClipboardPorts, text: string): Promise<void> {
  const write = getDesktopBridge()?.writeClipboard;
  if (!write) return;
  const { lastSystemText } = get();
  // First, or the next look at the clipboard would record it once more.
  set({ lastSystemText: text });
  try {
    await write(text);
  } catch (failure) {
    if (get().lastSystemText === text) set({ lastSystemText });
    reportError('clipboard.sync.write', failure);
  }
}

registerCopyHistory((text) => useClipboardHistoryStore.getState().add(text));

registerAccountSteps({
  reset() {
    forgetSharedTexts();
    useClipboardHistoryStore.setState({ ...NO_ENTRIES, syncEnabled: isSyncStored() });
  },
  recall: () => useClipboardHistoryStore.getState().hydrate(true),
});

whenRetiredModuleIsOff('clipboard', () => {
  const state = useClipboardHistoryStore.getState();
  if (isClipboardRecordingOn(state)) state.toggleRecording();
});

// Other windows change the same list and settings.
entriesRecord.subscribe((change) => change === 'elsewhere' && useClipboardHistoryStore.getState().hydrate(true));
window.addEventListener('storage', ({ key }) => {
  const store = useClipboardHistoryStore;
  if (key === CLIPBOARD_RECORDING_KEY) followStoredRecording({ get: store.getState, set: store.setState });
  if (key === CLIPBOARD_SYNC_KEY) store.setState({ syncEnabled: isSyncStored() });
});
