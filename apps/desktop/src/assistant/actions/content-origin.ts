/**
 * Who wrote what stands in a note. Text that a turn of the assistant put there is marked until the note's next save, which tells
 * the cloud. When the person takes that text out again the mark rests, and an undo wakes it.
 */
import { onDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import { randomId } from '@quenvarlis/api-client';

/** Two marks are the same only as the same record. */
interface ContentOriginMark {
  readonly aiTurnId?: string;
  /** The mark holds while the note has this text. */
  readonly bodyIncludes?: string;
}

// Turns

const sessionTurns = new Map<string, string>();

export function newAssistantTurnId(): string {
  return `turn:${randomId()}`;
}

/** A new turn, also that of the session under which it hands over files. */
export function beginAssistantTurn(deliverySessionId?: string): string {
  const turnId = newAssistantTurnId();
  if (deliverySessionId) sessionTurns.set(deliverySessionId, turnId);
  return turnId;
}

export function currentAssistantTurn(deliverySessionId?: string): string | undefined {
  return deliverySessionId ? sessionTurns.get(deliverySessionId) : undefined;
}

// Marks

const active = new Map<string, ContentOriginMark>();
const resting = new Map<string, ContentOriginMark>();
/** Their text is still on its way into the note. */
const held = new Set<ContentOriginMark>();

/** A mark of a turn stays when another one comes without a turn. */
export function markContentOrigin(noteId: string | undefined, mark: ContentOriginMark): void {
  if (!noteId || (!mark.aiTurnId && active.get(noteId)?.aiTurnId)) return;
  active.set(noteId, mark);
  resting.delete(noteId);
}

export function pendingContentOrigin(noteId: string | undefined): ContentOriginMark | undefined {
  return noteId ? active.get(noteId) : undefined;
}

function markAppliesToBody(mark: ContentOriginMark | undefined, body: string): boolean {
  return mark !== undefined && (!mark.bodyIncludes || body.includes(mark.bodyIncludes));
}

/** Keeps the mark awake while its text is on its way. For the screen that puts a reply into the note. */
export function holdContentOriginDuringDelivery(mark: ContentOriginMark, hold: boolean): void {
  if (hold) held.add(mark);
  else held.delete(mark);
}

/** To be called when the text of a note changed. */
export function syncContentOriginWithBody(noteId: string | undefined, body: string): void {
  if (!noteId) return;
  const mark = active.get(noteId);
  if (mark) {
    if (markAppliesToBody(mark, body) || held.has(mark)) return;
    active.delete(noteId);
    resting.set(noteId, mark);
    return;
  }
  const rested = resting.get(noteId);
  if (!rested?.bodyIncludes || !markAppliesToBody(rested, body)) return;
  resting.delete(noteId);
  active.set(noteId, rested);
}

/** Takes away this mark, but none that has taken its place. */
export function clearContentOrigin(noteId: string | undefined, mark: ContentOriginMark): void {
  if (!noteId) return;
  for (const marks of [active, resting]) if (marks.get(noteId) === mark) marks.delete(noteId);
}

export function dropContentOrigin(noteId: string | undefined): void {
  if (!noteId) return;
  active.delete(noteId);
  resting.delete(noteId);
}

/** For a note that goes by another id now. */
function moveContentOrigin(from: string | undefined, to: string | undefined): void {
  const mark = pendingContentOrigin(from);
  if (!mark || !from || !to || from === to) return;
  active.delete(from);
  markContentOrigin(to, mark);
}

onDocumentIdAlias(moveContentOrigin);

// Saves by the person

const manualSaves = new Map<string, number>();

export function noteManualContentSave(noteId: string | undefined): void {
  if (noteId) manualSaves.set(noteId, manualContentSaveCount(noteId) + 1);
}

export function manualContentSaveCount(noteId: string | undefined): number {
  return (noteId && manualSaves.get(noteId)) || 0;
}
