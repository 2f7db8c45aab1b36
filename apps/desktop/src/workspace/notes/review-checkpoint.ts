/**
 * How far the assistant's work on a note's text has come, kept on this device so that the person's review of it outlives the page.
 * It follows its note to another id.
 */
import { fieldsOf, isRecord, listOf, textOrNull } from '@/domain/unknown-value';
import { accountScopedKey, getOwnerInUse } from '@/foundation/account/account-local';
import { tryStorage } from '@/foundation/storage/try-storage';

const STATUSES = ['running', 'interrupted', 'finished'] as const;

export interface ReviewCheckpoint {
  readonly version: 1;
  /** The id of the note. */
  readonly entityId: string;
  readonly noteTitle: string;
  /** What the person asked for. */
  readonly request: string;
  readonly status: (typeof STATUSES)[number];
  readonly session: {
    readonly id?: unknown;
    /** The text before the assistant began. */
    readonly original: string;
    /** The text as the assistant has it now. */
    readonly working: string;
  };
  /** Of the text that the assistant works on. */
  readonly revision: number;
  readonly toolCalls: readonly unknown[];
  readonly updatedAt: string;
  readonly ownerAccountId?: string;
  readonly hunkDecisions: readonly HunkDecision[];
}

/** What the person said to one of the changes. */
export interface HunkDecision {
  readonly oldText: string;
  readonly newText: string;
  readonly from: number;
  readonly to: number;
  readonly stableId: string | null;
}

/** As it is stored: an older record may have no decisions. */
type StoredCheckpoint = Omit<ReviewCheckpoint, 'hunkDecisions'> & { readonly hunkDecisions?: unknown };

export function isReviewCheckpoint(value: unknown): value is StoredCheckpoint {
  if (!isRecord(value)) return false;
  const { version, entityId, noteTitle, request, status, session, revision, toolCalls, updatedAt } = value;
  const { original, working } = fieldsOf(session);
  const areTexts = [entityId, noteTitle, request, original, working, updatedAt].every(
    (text) => typeof text === 'string',
  );
  return (
    version === 1 &&
    areTexts &&
    STATUSES.some((known) => known === status) &&
    typeof revision === 'number' &&
    Array.isArray(toolCalls) &&
    !Number.isNaN(Date.parse(String(updatedAt))) &&
    ['string', 'undefined'].includes(typeof value['ownerAccountId'])
  );
}

const KEY = 'quenvarlis-editorial-checkpoint-v1';

/** Loads the state of a review, if it belongs to the account that is signed in. */
export function loadReviewCheckpoint(entityId: string): ReviewCheckpoint | null {
  const stored = tryStorage<unknown>(() => JSON.parse(localStorage.getItem(keyOf(entityId)) ?? 'null'));
  if (!isReviewCheckpoint(stored)) return null;
  const { ownerAccountId } = stored;
  if (ownerAccountId !== undefined && ownerAccountId !== getOwnerInUse()) return null;
  return { ...stored, hunkDecisions: listOf(stored.hunkDecisions).flatMap(hunkDecision) };
}

/** In letters. Of a longer note nothing is kept: what the person writes needs the room more. */
const LONGEST_RECORD = 500_000;

/** In the place of the one before. A note without room for it is reviewed all the same, as long as it stays open. */
export function saveReviewCheckpoint(checkpoint: Omit<ReviewCheckpoint, 'ownerAccountId'>): void {
  const { entityId } = checkpoint;
  const owner = getOwnerInUse();
  const key = owner === null ? `${KEY}:${entityId}` : accountKeyOf(entityId, owner);
  const record = JSON.stringify({ ...checkpoint, ...(owner !== null && { ownerAccountId: owner }) });
  clearReviewCheckpoint(entityId);
  if (record.length <= LONGEST_RECORD) tryStorage(() => localStorage.setItem(key, record));
}

/** The record of a note that goes by another id from now on. A younger one that is there already stays. */
export function moveReviewCheckpoint(fromId: string, toId: string): void {
  if (!fromId || !toId || fromId === toId) return;
  const source = loadReviewCheckpoint(fromId);
  if (!source) return;
  const target = loadReviewCheckpoint(toId);
  tryStorage(() => {
    if (!target || Date.parse(source.updatedAt) > Date.parse(target.updatedAt)) {
      const { ownerAccountId: owner } = source;
      const key = owner === undefined ? keyOf(toId) : accountKeyOf(toId, owner);
      // When there is no room for it, the old one stays.
      localStorage.setItem(key, JSON.stringify({ ...source, entityId: toId }));
    }
    localStorage.removeItem(keyOf(fromId));
  });
}

export function clearReviewCheckpoint(entityId: string): void {
  tryStorage(() => localStorage.removeItem(keyOf(entityId)));
}

/** Records from before somebody signed in name no account in their keys. */
function keyOf(entityId: string): string {
  const owner = getOwnerInUse();
  const ownKey = owner === null ? null : accountKeyOf(entityId, owner);
  return ownKey !== null && localStorage.getItem(ownKey) !== null ? ownKey : `${KEY}:${entityId}`;
}

function accountKeyOf(entityId: string, owner: string): string {
  return `${accountScopedKey(`${KEY}:account`, owner)}:${entityId}`;
}

function hunkDecision(value: unknown): HunkDecision[] {
  const { oldText, newText, from, to, stableId } = fieldsOf(value);
  const isDecision =
    typeof oldText === 'string' && typeof newText === 'string' && typeof from === 'number' && typeof to === 'number';
  return isDecision ? [{ ...fieldsOf(value), oldText, newText, from, to, stableId: textOrNull(stableId) }] : [];
}
