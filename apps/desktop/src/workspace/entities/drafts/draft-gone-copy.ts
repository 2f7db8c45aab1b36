/**
 * Keeps what people wrote when the place for it is gone: the texts go into a new note, and a notification leads there. How a
 * note is made is told by the module that has the notes.
 */
import { trimmedText } from '@/domain/unknown-value';
import { registerNotificationActions, useNotificationsStore } from '@/foundation/failures/notifications';
import { rememberItem } from '@/foundation/failures/report-error';
import { plainText } from '@/foundation/failures/technical-text';
import { translateNow } from '@/workspace/translate';
import { openNoteOnNotesPage } from '@/foundation/screens/open-on-page';
import { draftKeyOf, requireDraftOwner } from './draft-key';
import { mergeEntityDraft } from './draft-merge';
import type { EntityDraftRecord, EntityFields, EntityRef } from './draft-record';
import { isWrittenHere, nameOfLine, WRITTEN_FIELDS } from './draft-staging';
import { readDraftRecord, updateDraftRecord } from './draft-storage';

/** The notes, as far as keeping a text needs them. */
export interface KeptNotes {
  /** A repeated request with the same `capture_request_id` gives the note that the first one made. */
  create(note: {
    readonly title: string;
    readonly content: string;
    readonly folder_id?: string;
    readonly capture_request_id: string;
    readonly file_format?: string | undefined;
  }): Promise<{ readonly id: string }>;
  update(id: string, changes: { readonly title?: string; readonly content?: string }): Promise<unknown>;
}

let registeredNotes: KeptNotes | null = null;

export function registerKeptNotes(notes: KeptNotes): void {
  registeredNotes = notes;
}

function keptNotes(): KeptNotes {
  // Whoever keeps a text tries again later, and the draft stays until then.
  if (!registeredNotes) throw new Error(translateNow('draftState.openEntity'));
  return registeredNotes;
}

interface KeptCopy {
  readonly noteId: string;
  readonly parts: KeptParts;
}

/** Texts, by what they change. */
type KeptParts = ReadonlyMap<string, string>;

/** What this window has kept already, by draft key: a second loss of the same entity goes into the same note. */
const keptCopies = new Map<string, KeptCopy>();

/** The draft keys of what the person deletes in this window. */
const deletedHere = new Set<string>();

/** Runs a deletion that the person asked for. What was written into the entity in this window goes with it. */
export async function withEntityDeletion<Result>(entity: EntityRef, run: () => Promise<Result>): Promise<Result> {
  const key = draftKeyOf(entity);
  deletedHere.add(key);
  try {
    return await run();
  } catch (failure) {
    deletedHere.delete(key);
    throw failure;
  }
}

/** Drops the drafts of an entity that is gone, once their texts are in a note. `current` is what the window still shows. */
export async function keepGoneEdits(entity: EntityRef, key: string, current: EntityFields = {}): Promise<void> {
  const record = await readDraftRecord(key);
  requireDraftOwner(entity, key);
  const isDeletedHere = deletedHere.has(key);
  const lost = lostEdits(record, isDeletedHere);
  const drafts = [...lost.values()];
  const draftTitle = firstTitle(drafts);
  const title = draftTitle ?? firstTitle([current, record]) ?? translateNow('entityEdits.goneUntitled');
  const earlier = keptCopies.get(key);
  const texts = writtenTexts(record, lost);

  const isWorthKeeping = draftTitle !== undefined || texts.length > 0;
  // The same for a repeated attempt, and another one on each device that had drafts of the entity.
  const requestId = `entity-copy:${entity.type}:${entity.id}:${record.version ?? 0}:${record.windowId}`;
  const kept = isWorthKeeping
    ? await keepCopy(
        earlier,
        texts,
        translateNow('entityEdits.goneCopy', { title }),
        draftTitle !== undefined,
        requestId,
      )
    : undefined;
  if (kept) keptCopies.set(key, kept);

  await updateDraftRecord(key, ({ channels }) => {
    for (const [name, { counter }] of Object.entries(record.channels)) {
      if (channels[name]?.counter === counter) delete channels[name];
    }
  });
  if (kept && kept.noteId === earlier?.noteId) return;
  const context = 'entity.desired.gone';
  const { push } = useNotificationsStore.getState();
  if (kept) {
    push(
      { message: translateNow('entityEdits.goneKept', { title }), context, actionId: OPEN + kept.noteId },
      'warning',
    );
  } else if (!isDeletedHere) push({ message: translateNow('entityEdits.goneDropped', { title }), context }, 'info');
}

/**
 * The fields that are lost with a deleted entity, by channel. If it was deleted here, what this window wrote went on
 * purpose.
 */
function lostEdits({ channels }: EntityDraftRecord, isDeletedHere: boolean): ReadonlyMap<string, EntityFields> {
  return new Map(
    Object.entries(channels).map(([name, channel]) => {
      const fields = Object.entries(channel.desired);
      const lost = isDeletedHere ? fields.filter(([field]) => !isWrittenHere(channel, field)) : fields;
      return [name, Object.fromEntries(lost)];
    }),
  );
}

function firstTitle(all: readonly { readonly title?: unknown; readonly name?: unknown }[]): string | undefined {
  const names = all.flatMap(({ title, name }) => [title, name]);
  return names.find((name): name is string => trimmedText(name) !== '');
}

interface WrittenText {
  /** The same for all sittings. */
  readonly name: string;
  readonly field: string;
  readonly base: unknown;
  readonly text: string;
}

function writtenTexts(
  { channels }: EntityDraftRecord,
  lost: ReadonlyMap<string, EntityFields>,
): readonly WrittenText[] {
  return WRITTEN_FIELDS.flatMap((field) =>
    Array.from(lost).flatMap(([line, { [field]: text }]) => {
      const name = `${nameOfLine(line)}.${field}`;
      return typeof text === 'string' && text.trim() !== ''
        ? [{ name, field, base: channels[line]?.base[field], text }]
        : [];
    }),
  );
}

/** Adds a text to the parts that are kept. If several sittings wrote into one field, it holds the words of all. */
function withText(parts: KeptParts, { name, field, base, text }: WrittenText): KeptParts {
  const kept = parts.get(name) ?? text;
  const { desired, conflicts } = mergeEntityDraft({ [field]: base }, { [field]: kept }, { [field]: text });
  const longer = [kept, text].find((one) => one.includes(kept.trim()) && one.includes(text.trim()));
  return new Map(parts).set(
    name,
    conflicts[field] ? (longer ?? `${kept.trimEnd()}\n\n${text}`) : String(desired[field]),
  );
}

async function keepCopy(
  earlier: KeptCopy | undefined,
  newTexts: readonly WrittenText[],
  title: string,
  isNewTitle: boolean,
  requestId: string,
): Promise<KeptCopy> {
  const parts = newTexts.reduce(withText, earlier?.parts ?? new Map<string, string>());
  const content = [...parts.values()].join('\n\n');
  if (earlier) {
    try {
      await keptNotes().update(earlier.noteId, {
        ...(isNewTitle && { title }),
        ...(newTexts.length > 0 && { content }),
      });
      return { noteId: earlier.noteId, parts };
    } catch (failure) {
      if (!isEntityGone(failure, 'note')) throw failure;
    }
  }
  const { id } = await keptNotes().create({ title, content, capture_request_id: requestId });
  return { noteId: id, parts };
}

interface UndeliveredText {
  readonly title: string;
  readonly content: string;
  /** Where the new note lies; by default at the top of the cloud's. */
  readonly folderId?: string;
  /** Of a file of plain text in a vault. */
  readonly fileFormat?: string | undefined;
  /** The same text keeps the same id, so that a repeated attempt makes no second note. */
  readonly requestId: string;
  readonly message: string;
  readonly context: string;
  /** Why the text isn't where it was written. The notification tells of it, too. */
  readonly failure?: unknown;
  /** False once another account has signed in. */
  readonly stillOwner?: () => boolean;
}

/** Gives the note's id, or null when the text belongs to another account. */
export async function keepTextInNewNote(text: UndeliveredText): Promise<string | null> {
  const { title, content, folderId, fileFormat, requestId, message, context, failure, stillOwner = () => true } = text;
  if (!stillOwner()) return null;
  const { id } = await keptNotes().create({
    title,
    content,
    ...(folderId && { folder_id: folderId }),
    capture_request_id: requestId.slice(0, 200),
    file_format: fileFormat,
  });
  if (stillOwner()) {
    const item = useNotificationsStore.getState().push({ message, context, actionId: OPEN_KEPT + id }, 'warning');
    rememberItem(failure, item);
  }
  return id;
}

const NOT_AVAILABLE = /entidad(?: ya)? no está disponible/i;
const GONE = new Map([
  ['note', /document not found/i],
  ['task', /task not found/i],
  ['lead', /flow card not found|tarjeta(?: ya)? no está disponible/i],
]);

/** True when the failure says that the entity is no longer there. */
export function isEntityGone(error: unknown, type: string): boolean {
  const text = plainText(error);
  return NOT_AVAILABLE.test(text) || GONE.get(type)?.test(text) === true;
}

// What the notifications offer

const OPEN = 'open-note:';
const OPEN_CONFLICT = 'open-note-conflict:';
const OPEN_KEPT = 'open-kept-note:';

const LABELS = new Map([
  [OPEN, 'entityEdits.openCopy'],
  [OPEN_CONFLICT, 'notes.saveConflictReview'],
  [OPEN_KEPT, 'editor.keptNote.open'],
] as const);

/** The action of a notification that leads to a note. */
export function keptCopyAction(actionId: string) {
  for (const [prefix, labelKey] of LABELS) {
    if (actionId.startsWith(prefix)) {
      return { labelKey, run: () => openNoteOnNotesPage(actionId.slice(prefix.length)) };
    }
  }
  return undefined;
}

registerNotificationActions(keptCopyAction);

export function conflictReviewAction(noteId: string): string {
  return OPEN_CONFLICT + noteId;
}
