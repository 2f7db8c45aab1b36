/** Keeps a turn from filling notes with pictures, or with the same one twice. */
import { fieldsOf, trimmedText } from '@/domain/unknown-value';
import { AssistantNoteImageError } from './image-error';

const NOTE_IMAGE_TURN_LIMIT = 5;

const takenBySignal = new WeakMap<AbortSignal, number>();
/** When they were taken, for calls that belong to no turn. */
const takenByScope = new Map<string, number[]>();
const SCOPE_MS = 60_000;

/** Gives what frees the slot again. */
export function reserveAssistantNoteImageTurnSlot(signal: AbortSignal | undefined, scope = ''): () => void {
  return signal ? reserveInTurn(signal) : reserveInScope(scope);
}

function reserveInTurn(signal: AbortSignal): () => void {
  const taken = takenBySignal.get(signal) ?? 0;
  requireFree(taken);
  takenBySignal.set(signal, taken + 1);
  return once(() => takenBySignal.set(signal, Math.max(0, (takenBySignal.get(signal) ?? 0) - 1)));
}

function reserveInScope(scope: string): () => void {
  const now = Date.now();
  const times = (takenByScope.get(scope) ?? []).filter((time) => now - time < SCOPE_MS);
  requireFree(times.length);
  takenByScope.set(scope, [...times, now]);
  return once(() => {
    const left = takenByScope.get(scope) ?? [];
    takenByScope.set(scope, left.toSpliced(left.indexOf(now), left.includes(now) ? 1 : 0));
  });
}

function requireFree(taken: number): void {
  if (taken >= NOTE_IMAGE_TURN_LIMIT) throw new AssistantNoteImageError('turnLimit');
}

function once(run: () => void): () => void {
  let isDone = false;
  return () => {
    if (!isDone) run();
    isDone = true;
  };
}

const claimed = new WeakMap<AbortSignal, Set<string>>();

/** For a picture that a turn proposes. Gives what lets it be proposed again. */
export function claimProposedNoteImageSource(signal: AbortSignal | undefined, input: unknown): () => void {
  const key = requestedSourceKey(input);
  if (!signal || key === null) return () => undefined;
  const keys = claimed.get(signal) ?? new Set();
  if (keys.has(key)) throw new AssistantNoteImageError('duplicate');
  claimed.set(signal, keys.add(key));
  return () => void keys.delete(key);
}

function requestedSourceKey(input: unknown): string | null {
  const { id, source } = fieldsOf(input);
  const { kind, id: attachmentId, url } = fieldsOf(source);
  const [noteId, name] = [trimmedText(id), trimmedText(kind === 'attachment' ? attachmentId : url)];
  if (noteId === '' || name === '') return null;
  return `${noteId}|${kind === 'attachment' ? 'attachment' : 'request'}:${name}`;
}

// What was inserted lately

const MOST_INSERTED = 500;

/** By the note and the source: the address under which the note shows the picture. The latest is the last. */
const inserted = new Map<string, string>();

export function rememberInsertedImage(sourceKey: string, src: string): void {
  inserted.delete(sourceKey);
  inserted.set(sourceKey, src);
  const [oldest] = inserted.keys();
  if (inserted.size > MOST_INSERTED && oldest !== undefined) inserted.delete(oldest);
}

/** Throws while the picture stands in the note. Once somebody took it out, it may come again. */
export function requireNotInserted(sourceKey: string, text: string): void {
  const src = inserted.get(sourceKey);
  if (src !== undefined && text.includes(src)) throw new AssistantNoteImageError('duplicate');
}
