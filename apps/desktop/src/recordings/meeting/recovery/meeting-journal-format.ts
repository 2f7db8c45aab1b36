/**
 * The journal of a meeting: lines of JSON, each with what has changed since the one before, so that hours of talk cost no more than
 * the last sentence. Read from its start, it gives the meeting as it was last.
 */
import { fieldsOf, numberFrom, parseRecord, textOrNull, textsOf } from '@/domain/unknown-value';
import type { LiveSegment } from '@/text/transcript/turns';
import { type MeetingRecoverySnapshot, type MeetingSnapshot, storedSnapshot } from './snapshot';

/** Names a file of the host. */
export function isJournalId(id: string | undefined): id is string {
  return id !== undefined && /^[\w-]{1,200}$/.test(id);
}

export const CLOSED_LINE = JSON.stringify({ t: 'closed' });

/**
 * Gives what tells the lines for the next state of one meeting, beginning with all of it. A segment counts as changed when it is
 * another object.
 */
export function followSnapshots(): (snapshot: MeetingSnapshot, now: number) => readonly string[] {
  const written = new Map<string, LiveSegment>();
  let order: readonly string[] | undefined;
  let meta: string | undefined;
  return ({ segments, ...rest }, now) => {
    const lines: string[] = [];
    const line = (record: object) => void lines.push(JSON.stringify(record));
    const restText = JSON.stringify(rest);
    if (restText !== meta) line({ t: 'meta', v: rest, at: now });
    meta = restText;

    const ids = segments.map(({ id }) => id);
    for (const segment of segments) {
      if (written.get(segment.id) === segment) continue;
      line({ t: 'seg', v: segment });
      written.set(segment.id, segment);
    }
    const present = written.size > segments.length ? new Set(ids) : null;
    for (const id of present ? written.keys() : []) {
      if (present?.has(id)) continue;
      line({ t: 'del', id });
      written.delete(id);
    }
    const isContinued = order !== undefined && order.every((id, index) => id === ids[index]);
    if (!isContinued && ids.length > 0) line({ t: 'order', ids });
    order = ids;
    const isDated = lines.length === 0 || lines[0]?.startsWith('{"t":"meta"');
    return isDated ? lines : [JSON.stringify({ t: 'at', at: now }), ...lines];
  };
}

/** For what became known of a meeting that is over. */
export function metaLine({ segments: _segments, ...rest }: MeetingSnapshot, at: number): string {
  return JSON.stringify({ t: 'meta', v: rest, at });
}

/** In letters. */
const MAX_PIECE = 1_048_576;

/** Whole lines, as many at a time as the host takes. */
export function journalPieces(lines: readonly string[]): string[] {
  const pieces: string[] = [];
  let piece = '';
  for (const line of lines) {
    if (piece !== '' && piece.length + line.length + 1 > MAX_PIECE) {
      pieces.push(piece);
      piece = '';
    }
    piece += `${line}\n`;
  }
  return piece === '' ? pieces : [...pieces, piece];
}

/** Null for a meeting that was closed. Lines that were cut off are left out. */
export function parseMeetingJournal(text: string): MeetingRecoverySnapshot | null {
  const segments = new Map<string, unknown>();
  /** A set keeps the order, too. */
  let order: Set<string> | undefined;
  let meta: unknown;
  let at = 0;
  for (const line of text.split('\n')) {
    const record = line.trim() === '' ? undefined : parseRecord(line);
    if (!record) continue;
    const { t: kind, v: value } = record;
    const id = textOrNull(kind === 'seg' ? fieldsOf(value)['id'] : record['id']);
    if (kind === 'closed') return null;
    if (kind === 'meta') meta = value;
    if (kind === 'meta' || kind === 'at') at = numberFrom(record['at']) ?? at;
    if (kind === 'order') order = new Set(textsOf(record['ids']));
    if (id === null) continue;
    if (kind === 'seg') {
      segments.set(id, value);
      order?.add(id);
    } else if (kind === 'del') {
      segments.delete(id);
      order?.delete(id);
    }
  }
  if (meta === undefined) return null;
  const inOrder = [...(order ?? segments.keys())].flatMap((id) => segments.get(id) ?? []);
  return storedSnapshot({ ...fieldsOf(meta), segments: inOrder, version: 1, savedAt: at });
}
