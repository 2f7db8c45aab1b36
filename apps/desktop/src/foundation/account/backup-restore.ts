/**
 * Lets one backup or restore run at a time, for one account. It can be cancelled until it begins to change what is on
 * this device. A change of account cancels it, waits for its end and forgets everything about it, passwords too.
 */
import { create } from 'zustand';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { plainText } from '@/foundation/failures/technical-text';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/foundation/i18n/translate';
import { registerAccountSteps } from './account-session';

interface Progress {
  readonly phase: string;
  readonly percent: number;
}

interface BackupRestoreFields {
  readonly ownerId: string | null;
  readonly operationId: string | null;
  /** "replace" and "merge" restore a backup. */
  readonly kind: string | null;
  readonly progress: Progress | null;
  readonly startedAt: number | null;
  readonly canceling: boolean;
  readonly scope: string;
  readonly preview: { readonly sourceScope?: string } | null;
  readonly protectBackup: boolean;
  readonly password: string;
  readonly passwordConfirmation: string;
  readonly restorePassword: string;
  readonly pendingProtected: unknown;
  readonly opened: { readonly sessionKey: string } | null;
  readonly impact: unknown;
  readonly rollbackAvailable: boolean;
  readonly message: unknown;
}

interface BackupRestoreState extends BackupRestoreFields {
  /** Gives the operation's id, or null when it may not start. The controller makes it possible to cancel. */
  readonly tryBegin: (kind: string, ownerId: string | null, abortController?: AbortController) => string | null;
  /** False when the operation is no longer the account's running one; then nothing changes. */
  readonly update: (operationId: string, ownerId: string, patch: Partial<BackupRestoreFields>) => boolean;
  readonly reportProgress: (operationId: string, progress: Progress) => void;
  readonly requestCancel: () => void;
  readonly clearCredentials: () => void;
  readonly finish: (operationId: string) => void;
}

const IDLE = { operationId: null, kind: null, progress: null, startedAt: null, canceling: false };
const NO_CREDENTIALS = { password: '', passwordConfirmation: '', restorePassword: '' };
const INITIAL: BackupRestoreFields = {
  ...IDLE,
  ...NO_CREDENTIALS,
  ownerId: null,
  scope: 'complete',
  preview: null,
  protectBackup: false,
  pendingProtected: null,
  opened: null,
  impact: null,
  rollbackAvailable: false,
  message: null,
};

/** From these on a restore changes what is on this device. */
const PHASES_OF_NO_RETURN = ['local', 'committing', 'done'];

let operationsBegun = 0;
let abortController: AbortController | undefined;
let isPastReturn = false;
let warnedOperation: string | null = null;

export const useBackupRestoreOperationStore = create<BackupRestoreState>()((set, get) => ({
  ...INITIAL,
  tryBegin(kind, ownerId, controller) {
    const { operationId, ownerId: served } = get();
    if (!ownerId || operationId || (served && served !== ownerId)) return null;
    const id = `backup-operation-${++operationsBegun}`;
    abortController = controller;
    isPastReturn = false;
    const progress = { phase: isRestore(kind) ? 'preparing' : 'starting', percent: 1 };
    set({ ownerId, operationId: id, kind, progress, startedAt: Date.now(), canceling: false });
    return id;
  },
  update(operationId, ownerId, patch) {
    const state = get();
    if (state.operationId !== operationId || state.ownerId !== ownerId) return false;
    set(patch);
    return true;
  },
  reportProgress(operationId, progress) {
    const state = get();
    if (state.operationId !== operationId) return;
    if (isRestore(state.kind) && PHASES_OF_NO_RETURN.includes(progress.phase)) isPastReturn = true;
    set({ progress });
  },
  requestCancel() {
    if (!get().operationId || !abortController || abortController.signal.aborted || isPastReturn) return;
    set({ canceling: true });
    abortController.abort();
  },
  clearCredentials: () => set(NO_CREDENTIALS),
  finish(operationId) {
    if (get().operationId !== operationId) return;
    abortController = undefined;
    set(IDLE);
  },
}));

export function waitForBackupOperationEnd(operationId: string): Promise<void> {
  return new Promise((resolve) => {
    const isOver = () => useBackupRestoreOperationStore.getState().operationId !== operationId;
    if (isOver()) return resolve();
    const stop = useBackupRestoreOperationStore.subscribe(() => {
      if (!isOver()) return;
      stop();
      resolve();
    });
  });
}

let lastSwitch = Promise.resolve();

/** One switch after another, so that a sign-out and a sign-in in quick succession apply in order. */
export function switchBackupOwner(ownerId: string | null): Promise<void> {
  lastSwitch = lastSwitch.catch(() => undefined).then(() => switchOwner(ownerId));
  return lastSwitch;
}

async function switchOwner(ownerId: string | null): Promise<void> {
  const { ownerId: before, operationId, requestCancel } = useBackupRestoreOperationStore.getState();
  if (before === ownerId) return;
  if (operationId) {
    requestCancel();
    await waitForBackupOperationEnd(operationId);
  }
  const { opened } = useBackupRestoreOperationStore.getState();
  useBackupRestoreOperationStore.setState({ ...INITIAL, ownerId });
  if (opened) await closeBackup(opened.sessionKey, 'backup.account-change.close');
}

registerAccountSteps({ reset: (owner) => void switchBackupOwner(owner) });

// A preview keeps its source open in the host until another one takes its place.
useBackupRestoreOperationStore.subscribe(({ preview }, before) => {
  const source = before.preview?.sourceScope;
  if (source && source !== preview?.sourceScope) void closeBackup(source, 'backup.preview.close');
});

async function closeBackup(key: string, context: string): Promise<void> {
  try {
    await getDesktopBridge()?.backup?.close?.(key);
  } catch (error) {
    appendErrorLog(context, plainText(error));
  }
}

/** Every path that saves a cloud note calls this first; the warning comes once for each restore. */
export function warnEditDuringRestore(ownerId?: string): void {
  const state = useBackupRestoreOperationStore.getState();
  if (!isRestore(state.kind) || state.operationId === warnedOperation) return;
  if (ownerId && state.ownerId && ownerId !== state.ownerId) return;
  warnedOperation = state.operationId;
  const message = translateNow('notes.editDuringBackupRestore');
  useNotificationsStore.getState().push({ message, context: 'backup.restore.edit' }, 'warning');
}

function isRestore(kind: string | null): boolean {
  return kind === 'replace' || kind === 'merge';
}
