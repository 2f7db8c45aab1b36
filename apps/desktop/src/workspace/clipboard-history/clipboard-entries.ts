/** The texts that a person copied, as a list: those that they pinned first, then from the latest to the oldest. */
import { fieldsOf, nonEmptyTextOr, textOrNull } from '@/domain/unknown-value';
import { wholeCharacters } from '@/domain/whole-characters';

export interface ClipboardEntry {
  /** Stays the same when the text is copied again. */
  readonly id: string;
  readonly text: string;
  /** When the text was last copied, as an ISO text. */
  readonly createdAt: string;
  /** Null when nobody can say which program it came from. */
  readonly sourceApp: string | null;
  readonly pinned: boolean;
  /** The name of the device that sent it. */
  readonly remote?: string;
}

type Entries = readonly ClipboardEntry[];

export const MOST_ENTRIES = 80;
const LONGEST_TEXT = 20_000;

/** The form in which texts are kept and compared. */
export function clipboardEntryText(text: unknown): string {
  return typeof text === 'string'
    ? wholeCharacters(text.replaceAll('\r\n', '\n').trim().slice(0, LONGEST_TEXT)).trimEnd()
    : '';
}

export function newEntryId(): string {
  const random = Math.random().toString(36).slice(2, 7).padEnd(5, '0');
  return `clip-${Date.now()}-${random}`;
}

/** The entry that was copied last, which a pinned one may stand above. */
export function latestEntry(entries: Entries): ClipboardEntry | undefined {
  return entries.toSorted(byTime)[0];
}

/** Puts a copied text into the list. One that is there already keeps its id and its pin. */
export function withEntry(entries: Entries, { id, ...copied }: Omit<ClipboardEntry, 'pinned'>): Entries {
  const known = entries.find(({ text }) => text === copied.text);
  const others = entries.filter(({ text }) => text !== copied.text);
  // Devices count what they send, and one that was set up anew begins again.
  const freeId = others.some((entry) => entry.id === id) ? newEntryId() : id;
  const entry = { ...copied, id: known?.id ?? freeId, pinned: known?.pinned ?? false };
  return inOrder([entry, ...others]).slice(0, MOST_ENTRIES);
}

/** Puts a removed entry back, in place of the oldest when the list is full. Null when all others are pinned. */
export function withRestored(entries: Entries, removed: ClipboardEntry): Entries | null {
  const others = entries.filter(({ id, text }) => id !== removed.id && text !== removed.text);
  const list = [...inOrder([...others, removed])];
  while (list.length > MOST_ENTRIES) {
    const oldest = list.findLastIndex((entry) => !entry.pinned && entry !== removed);
    if (oldest < 0) return null;
    list.splice(oldest, 1);
  }
  return list;
}

export function withPinToggled(entries: Entries, id: string): Entries {
  return inOrder(entries.map((entry) => (entry.id === id ? { ...entry, pinned: !entry.pinned } : entry)));
}

function inOrder(entries: Entries): Entries {
  return entries.toSorted((one, other) => Number(other.pinned) - Number(one.pinned) || byTime(one, other));
}

function byTime(one: ClipboardEntry, other: ClipboardEntry): number {
  if (one.createdAt === other.createdAt) return 0;
  return one.createdAt > other.createdAt ? -1 : 1;
}

/** Reads a stored entry; none when it lacks what makes one. */
export function readClipboardEntry(value: unknown): ClipboardEntry | undefined {
  const { id, text, createdAt, sourceApp, pinned, remote } = fieldsOf(value);
  if (typeof id !== 'string' || typeof text !== 'string' || typeof createdAt !== 'string') return undefined;
  const device = nonEmptyTextOr(remote, '');
  const entry = { id, text, createdAt, sourceApp: textOrNull(sourceApp), pinned: pinned === true };
  return device ? { ...entry, remote: device } : entry;
}
