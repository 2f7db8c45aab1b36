/**
 * Looks at the system's clipboard every two seconds and records what is new there, unless the host says that it must not be
 * kept. A text that lay there while another account was signed in is never recorded.
 */
import { nonEmptyTextOr } from '@/domain/unknown-value';
import { getOwnerInUse } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/workspace/translate';
import { tryStorage } from '@/foundation/storage/try-storage';
import { latestEntry } from './clipboard-entries';
import { canReadClipboard, clipboardReader } from './clipboard-reader';
import { resumeRecording } from './clipboard-recording';
import type { ClipboardPorts } from './clipboard-state';

/** The source of what is copied in this app. */
export const OWN_SOURCE = 'Quenvarlis';

const READ_EVERY_MS = 2_000;
const OWN_COPY_MS = 2 * READ_EVERY_MS;

/** Gives the function that ends it. */
export function pollClipboard(
  ports: ClipboardPorts,
  add: (text: string, sourceApp: string | null) => void,
): () => void {
  const { get, set } = ports;
  const read = clipboardReader();
  const isExcluded = exclusionCheck();
  let isStopped = false;
  let isBusy = false;
  let copiedHereAt = -Infinity;

  const look = async () => {
    const { readEpoch } = get();
    const owner = getOwnerInUse();
    const isCurrent = () => !isStopped && readEpoch === get().readEpoch && owner === getOwnerInUse();

    const text = await read();
    if (!isCurrent()) return;
    if (isFirstLookFor(owner)) set({ lastSystemText: text });
    if (get().resumePending) return resumeRecording(ports, text);
    const { lastSystemText, recordingEnabled, entries } = get();
    if (text === '' || text === lastSystemText) return;
    set({ lastSystemText: text });
    rememberLookFor(owner);
    if (!recordingEnabled || latestEntry(entries)?.text === text) return;

    const isOwnCopy = Date.now() - copiedHereAt < OWN_COPY_MS;
    const excluded = await isExcluded(text, isOwnCopy);
    if (excluded === undefined) {
      // The next look checks it again.
      if (get().lastSystemText === text) set({ lastSystemText });
      return;
    }
    // It counts for one text: the next may come from a program that the host excludes.
    copiedHereAt = -Infinity;
    if (excluded) return;
    const sourceApp = isOwnCopy ? OWN_SOURCE : await sourceOf(text);
    if (isCurrent()) add(text, sourceApp);
  };

  const lookUnlessBusy = async () => {
    if (isBusy || !canReadClipboard()) return;
    isBusy = true;
    try {
      await look();
    } catch {
      // Another program may hold the clipboard for a moment.
    } finally {
      isBusy = false;
    }
  };

  const noteCopy = () => {
    copiedHereAt = Date.now();
  };
  document.addEventListener('copy', noteCopy, true);
  document.addEventListener('cut', noteCopy, true);
  const timer = setInterval(() => void lookUnlessBusy(), READ_EVERY_MS);
  void lookUnlessBusy();
  return () => {
    isStopped = true;
    clearInterval(timer);
    document.removeEventListener('copy', noteCopy, true);
    document.removeEventListener('cut', noteCopy, true);
  };
}

/** Asks the host whether a text must not be kept. Undefined when it can't say, of which the person hears once in a row. */
function exclusionCheck() {
  let isFailureTold = false;
  return async (text: string, isOwnCopy: boolean): Promise<boolean | undefined> => {
    const check = getDesktopBridge()?.clipboardHistoryExcluded;
    try {
      const answer = isOwnCopy ? await check?.(text, { secretOnly: true }) : await check?.(text);
      isFailureTold = false;
      return Boolean(answer);
    } catch (failure) {
      const message = translateNow('clipboard.exclusionCheckFailed');
      if (!isFailureTold) reportError('clipboard.historyExcluded', failure, { message });
      isFailureTold = true;
      return undefined;
    }
  };
}

async function sourceOf(text: string): Promise<string | null> {
  try {
    return nonEmptyTextOr(await getDesktopBridge()?.clipboardSourceApp?.(text), '') || null;
  } catch {
    return null;
  }
}

// Whose clipboard it is

const LOOKED_FOR_KEY = 'quenvarlis-clipboard-looked-for-v1';

/** The account for which the last look was. Undefined after a start without one: who copied what lies there is unknown. */
let lookedFor: string | null | undefined = tryStorage(() => localStorage.getItem(LOOKED_FOR_KEY)) ?? undefined;

/** Remembers the account across a restart, because signing in through the browser starts the page anew. */
function isFirstLookFor(owner: string | null): boolean {
  if (owner === lookedFor) return false;
  lookedFor = owner;
  rememberLookFor(owner);
  return true;
}

function rememberLookFor(owner: string | null): void {
  tryStorage(() =>
    owner === null ? localStorage.removeItem(LOOKED_FOR_KEY) : localStorage.setItem(LOOKED_FOR_KEY, owner),
  );
}

/** For a text that the person removed while it lies on the clipboard: the next start must not find it there as a new one. */
export function leaveOutAtNextStart(): void {
  rememberLookFor(null);
}
