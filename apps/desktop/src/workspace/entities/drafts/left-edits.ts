/**
 * Edits that a window couldn't put into the drafts before it ended. Local storage takes them at once, where the drafts answer
 * later. From there they come into the drafts with the next start, or soon where another window is open.
 */
import { isRecord, listOf, numberFrom, parseRecord, textOrNull } from '@/domain/unknown-value';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { holdLock } from '@/foundation/storage/held-lock';
import { draftKeyPrefix, entityOfDraftKey } from './draft-key';
import { type DraftEdit, pendingDraftKeys, pendingEdits, stageEntityDraft, stagingsSettled } from './draft-staging';
import { retryEntityDrafts } from './draft-state';
import { DRAFTS_WINDOW_ID, unstoredKeys, unstoredRecord } from './draft-storage';
import { editsOfRecord } from './unsent-edits';

const PREFIX = 'quenvarlis:left-edits:';
/** Each window has an item of its own for each draft, so that none takes the place of another's. */
const itemOf = (key: string) => `${PREFIX}${key}#${DRAFTS_WINDOW_ID}`;

type NamedEdit = DraftEdit & { readonly name: string };

/** The keys of the drafts for which this window has left something. */
const left = new Set<string>();

/**
 * Leaves what isn't in the drafts yet. To be called last when a window hides or ends. False when storage has no room for it:
 * nobody but this window has it then.
 */
export function leavePendingEdits(): boolean {
  let isLeft = true;
  for (const key of new Set([...unstoredKeys(), ...pendingDraftKeys('')])) {
    try {
      const edits = notOnDisk(key).map(withoutSpareFields);
      if (edits.length === 0) continue;
      localStorage.setItem(itemOf(key), JSON.stringify({ key, at: Date.now(), edits }));
      left.add(key);
    } catch (failure) {
      logErrorOnly('entity.desired.leave', failure);
      isLeft = false;
    }
  }
  // A window that ends doesn't come so far.
  for (const key of left) void stagingsSettled(key).then(() => forgetStored(key));
  return isLeft;
}

function notOnDisk(key: string): readonly NamedEdit[] {
  const record = unstoredRecord(key);
  const unstored = (record ? editsOfRecord(record) : []).map(({ desired: patch, ...edit }) => ({
    ...edit,
    patch,
    snapshot: { fields: { title: record?.title }, revision: null },
  }));
  return [...unstored, ...pendingEdits(key)];
}

/** The drafts need what the window held of the fields that change. A row may hold a long text besides. */
function withoutSpareFields({ snapshot, sitting = DRAFTS_WINDOW_ID, ...edit }: NamedEdit): NamedEdit {
  const isNeeded = (field: string) =>
    field === 'title' || field === 'name' || (Object.hasOwn(edit.patch, field) && !edit.basis?.[field]);
  const fields = Object.fromEntries(Object.entries(snapshot.fields).filter(([field]) => isNeeded(field)));
  const unknownFields = [...(snapshot.unknownFields ?? []), ...Object.keys(edit.basis ?? {})];
  return { ...edit, sitting, snapshot: { ...snapshot, fields, unknownFields } };
}

/** For a host that waits before it quits. */
export async function pendingEditsStored(): Promise<void> {
  await Promise.all(pendingDraftKeys('').map(stagingsSettled));
}

function forgetStored(key: string): void {
  if (notOnDisk(key).length > 0) return;
  localStorage.removeItem(itemOf(key));
  left.delete(key);
}

// What others left

/** How long a window that is ending may take until its edits are free. */
const GONE_WITHIN_MS = 500;

let taking: Promise<unknown> = Promise.resolve();

/** Ends when the drafts have what the windows of this account left that are gone. */
export async function takeLeftEdits(): Promise<void> {
  const own = taking.then(takeAll, takeAll);
  taking = own;
  await own;
}

async function takeAll(): Promise<void> {
  const prefix = PREFIX + draftKeyPrefix();
  const items = Object.keys(localStorage)
    .filter((item) => item.startsWith(prefix) && windowOf(item) !== DRAFTS_WINDOW_ID)
    .map((item) => ({ item, ...readItem(item) }));
  for (const { item } of items.toSorted((a, b) => a.at - b.at)) {
    const signal = AbortSignal.timeout(GONE_WITHIN_MS);
    try {
      await navigator.locks.request(lockOf(windowOf(item)), { signal }, () => take(item));
    } catch (failure) {
      // A window that lives stores its edits itself.
      if (failure !== signal.reason) throw failure;
    }
  }
}

async function take(item: string): Promise<void> {
  // Another window may have been faster.
  const { key, edits } = readItem(item);
  for (const { name, ...edit } of edits) await stageEntityDraft(entityOfDraftKey(key), name, edit, key);
  localStorage.removeItem(item);
}

function readItem(item: string) {
  const { key, at, edits } = parseRecord(localStorage.getItem(item) ?? '') ?? {};
  const isEdit = (edit: unknown) => isRecord(edit) && isRecord(edit['patch']) && isRecord(edit['snapshot']);
  return { key: textOrNull(key) ?? '', at: numberFrom(at) ?? 0, edits: listOf(edits).filter(isEdit) as NamedEdit[] };
}

const windowOf = (item: string) => item.slice(item.lastIndexOf('#') + 1);

/** Held by each window for as long as it lives. */
const lockOf = (windowId: string) => `quenvarlis:window:${windowId}`;

holdLock(lockOf(DRAFTS_WINDOW_ID));

registerAccountSteps({ recall: takeLeftEdits });

window.addEventListener('storage', ({ key: item, newValue }) => {
  if (newValue === null || !item?.startsWith(PREFIX + draftKeyPrefix())) return;
  navigator.locks
    .request(lockOf(windowOf(item)), () => undefined)
    .then(takeLeftEdits)
    .then(() => retryEntityDrafts())
    .catch((failure: unknown) => reportError('entity.desired.take', failure));
});
