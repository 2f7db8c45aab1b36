/**
 * The bookmarks of a note, as the assistant may change them: by the same words by which the person's own are found again. What can't
 * be met as it was asked is refused, with what the model should send instead.
 */
import { messageOf } from '@quenvarlis/connector-core/results/connector-errors';
import { fieldsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { backendQuery } from '@/foundation/cloud/backend/backend-client';
import { recordId } from '@/foundation/cloud/backend/row-values';
import { reportError } from '@/foundation/failures/report-error';
import { lazyFoldedText } from '@/text/note-text/fold-text';
import { createBookmarkAnchor } from '@/workspace/bookmarks/anchor';
import {
  type BookmarkRow,
  createNoteBookmark,
  NOTE_BOOKMARKS_LIST,
  readBookmarkRows,
  removeNoteBookmark,
  updateNoteBookmark,
} from '@/workspace/bookmarks/backend';
import { resolveBookmarkAnchor } from '@/workspace/bookmarks/resolve-anchor';
import { isNoteOpen } from '@/workspace/open-editors/note-editors';
import { shownNote } from '@/workspace/processes/entity-origin';
import { captureAccountBackend } from '../../assistant-connector';
import { AssistantRefusal } from '../../assistant-refusal';
import { readableNoteText, withoutMarkdown } from './readable-text';

/**
 * Input arrives unchecked, so a handler reads its fields through helpers such as noteIdOf and
 * trimmedText, and throws an AssistantRefusal for what it can't use.
 */
type Handler = (input: UnknownRecord) => Promise<UnknownRecord>;

export const NOTE_BOOKMARK_HANDLERS = {
  quenvarlis_list_note_bookmarks: listBookmarks,
  quenvarlis_create_note_bookmark: createBookmark,
  quenvarlis_update_note_bookmark: updateBookmark,
  quenvarlis_delete_note_bookmark: deleteBookmark,
} as const satisfies Readonly<Record<string, Handler>>;

/** What a proposal is about, for its card. Refuses what the action would refuse, so that nobody is asked for it. */
export async function noteBookmarkLabel(actionId: string, input: UnknownRecord): Promise<string | null> {
  // These are action ids, not the handler names above. An action without a case here, such as
  // listing, gets null.
  switch (actionId) {
    case 'note_bookmarks.create': {
      // The same search that createBookmark runs later, so a passage that is missing or appears
      // twice is refused before a card is shown.
      const { text, start, end } = await findPassage(noteIdOf(input), input['passage']);
      // Without a name, the card shows the words as they stand in the note, not as the model sent
      // them: for "**Two words**" it can say "Two words".
      return trimmedText(input['name']) || text.slice(start, end);
    }
    case 'note_bookmarks.update':
    case 'note_bookmarks.delete': {
      const bookmark = await findBookmark(input);
      // Only a change needs a mark. The reading place may be deleted, so the delete action passes
      // without this check.
      if (actionId === 'note_bookmarks.update') requireMark(bookmark);
      return bookmark.name || bookmark.quote;
    }
    default:
      return null;
  }
}

async function listBookmarks(input: UnknownRecord) {
  const noteId = noteIdOf(input);
  const rows = await bookmarksOf(noteId);
  const place = rows.find(({ kind }) => kind === 'place');
  const marks = rows.filter(({ kind }) => kind === 'mark');
  // Null means that the passages couldn't be checked. All marks are then listed, and
  // passagesChecked: false tells the model that some of their words may be gone from the note.
  const standing = await withWordsInNote(noteId, marks);
  return {
    noteId,
    bookmarks: (standing ?? marks).toSorted((one, other) => one.hint - other.hint).map(shownMark),
    ...(!standing && { passagesChecked: false }),
    readingPlace: place ? { id: place.id, passage: place.quote, savedAt: isoOf(place.updatedAt) } : null,
  };
}

async function createBookmark(input: UnknownRecord) {
  // Taken before the first await and asserted after the note has been read, so that the check
  // covers the time the reading took and comes before anything is stored.
  const { assertOurs } = captureAccountBackend();
  const noteId = noteIdOf(input);
  const { text, start, end } = await findPassage(noteId, input['passage']);
  assertOurs();
  const anchor = createBookmarkAnchor(text, start, end);
  // Blank texts become null here and are then left out of what is sent, while the answer still
  // shows them as null.
  const [name, note] = [trimmedText(input['name']) || null, trimmedText(input['note']) || null];
  const texts = { ...(name !== null && { name }), ...(note !== null && { note }) };
  const id = recordId(fieldsOf(await createNoteBookmark(noteId, anchor, texts)));
  // The bookmark is read back rather than assumed. If the list doesn't have it, verified is false
  // and the answer is put together from what was sent.
  const made = (await bookmarksOf(noteId)).find((row) => row.id === id);
  return {
    applied: true,
    persisted: true,
    verified: made?.quote === anchor.quote,
    bookmark: made ? shownMark(made) : { id, passage: anchor.quote, name, note },
  };
}

async function updateBookmark(input: UnknownRecord) {
  // A field that wasn't sent stays as it is; one sent as null or blank is removed. So { name: '
  // Start ', note: null } gives the patch { name: 'Start', note: null }, and { name: 'Start' }
  // leaves the note alone.
  const texts = (['name', 'note'] as const).filter((name) => input[name] !== undefined);
  if (texts.length === 0) throw new AssistantRefusal('Send name, note or both. An empty value or null removes it.');
  const patch = Object.fromEntries(texts.map((name) => [name, trimmedText(input[name]) || null]));
  const bookmark = await findBookmark(input);
  requireMark(bookmark);
  // Compares only the fields that were sent. It serves twice: before the write to find that
  // nothing would change, and after it to verify the stored row.
  const isSame = (row: BookmarkRow) => texts.every((name) => row[name] === patch[name]);
  if (isSame(bookmark)) return { applied: false, unchanged: true, bookmark: shownMark(bookmark) };
  await updateNoteBookmark(bookmark.id, patch);
  const changed = (await bookmarksOf(noteIdOf(input))).find(({ id }) => id === bookmark.id);
  return {
    applied: true,
    persisted: true,
    verified: changed !== undefined && isSame(changed),
    bookmark: changed ? shownMark(changed) : null,
  };
}

/**
 * Takes marks and the reading place alike. An id that is already gone is refused by findBookmark,
 * so a repeated delete doesn't report success.
 */
async function deleteBookmark(input: UnknownRecord) {
  const bookmark = await findBookmark(input);
  await removeNoteBookmark(bookmark.id);
  const left = await bookmarksOf(noteIdOf(input));
  return {
    applied: true,
    persisted: true,
    verified: left.every(({ id }) => id !== bookmark.id),
    removed: shownMark(bookmark),
    ...(bookmark.kind === 'place' && { readingPlace: true }),
  };
}

function shownMark({ id, quote: passage, name, note, createdAt }: BookmarkRow) {
  return { id, passage, name, note, createdAt: isoOf(createdAt) };
}

/**
 * ISO text in UTC. A time that is no valid date makes toISOString throw a RangeError.
 */
const isoOf = (time: number) => new Date(time).toISOString();

// Finding them

function noteIdOf({ id }: UnknownRecord): string {
  const noteId = trimmedText(id);
  if (noteId === '') throw new AssistantRefusal('Send the note id.');
  return noteId;
}

/**
 * The handlers that write call this again after their change, and base verified on what it returns
 * then.
 */
async function bookmarksOf(noteKey: string): Promise<readonly BookmarkRow[]> {
  return readBookmarkRows(await backendQuery(NOTE_BOOKMARKS_LIST, { noteKey }));
}

async function findBookmark(input: UnknownRecord): Promise<BookmarkRow> {
  const noteId = noteIdOf(input);
  const wanted = trimmedText(input['bookmark_id']);
  // Looks only among the bookmarks of the given note, so the id of a bookmark in another note is
  // refused, even though it exists.
  const bookmark = (await bookmarksOf(noteId)).find(({ id }) => id === wanted);
  if (bookmark) return bookmark;
  throw new AssistantRefusal(`Note ${noteId} has no bookmark ${wanted}. List them with note_bookmarks.list.`);
}

function requireMark({ kind }: BookmarkRow): void {
  if (kind === 'mark') return;
  throw new AssistantRefusal('That is Where you were, which reading keeps by itself. It has no name or note.');
}

/** The bookmarks whose words still stand in the note; null when that can't be told. */
async function withWordsInNote(noteId: string, marks: readonly BookmarkRow[]): Promise<readonly BookmarkRow[] | null> {
  // Returning the empty list instead of null keeps passagesChecked out of the answer, and no note
  // text has to be read for nothing.
  if (marks.length === 0) return marks;
  // Listing doesn't fetch the text of a note that is neither open nor shown; the answer says
  // instead that it wasn't checked.
  if (!isNoteOpen(noteId) && !shownNote(noteId)) return null;
  try {
    const text = await readableNoteText(noteId);
    // Shared by all marks, so that the text needn't be folded anew for each one.
    const folded = lazyFoldedText(text);
    // A mark whose words are gone is only left out of the list. Its row stays stored, and it can
    // still be changed or deleted by its id.
    return marks.filter((mark) => resolveBookmarkAnchor(text, mark, folded) !== null);
  } catch (failure) {
    // A failed check must not cost the model the whole list, so it is reported and the marks are
    // listed unchecked.
    reportError('noteBookmarks.assistantList', failure);
    return null;
  }
}

/**
 * The offsets count in this very text, with end exclusive: text.slice(start, end) gives the
 * passage. They mean nothing in the note's Markdown or in a text read later.
 */
interface FoundPassage {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

async function findPassage(noteId: string, given: unknown): Promise<FoundPassage> {
  const text = await readableNoteText(noteId).catch((failure: unknown) => {
    const told = messageOf(failure);
    throw new AssistantRefusal(
      `Note ${noteId} is not on the person's screen and could not be read (${told}). The note of a task or Flow card must be open on screen.`,
    );
  });
  const passage = trimmedText(given);
  // Models copy the marks along.
  for (const words of new Set([passage, withoutMarkdown(passage)])) {
    // The empty string would be found at 0 in any text, so it has to count as not found.
    const start = words === '' ? -1 : text.indexOf(words);
    if (start < 0) continue;
    // Searching on from start + 1 also finds an overlapping repeat: "aa" in "aaa" stands at 0 and
    // at 1, and is refused as ambiguous.
    if (text.indexOf(words, start + 1) < 0) return { text, start, end: start + words.length };
    throw new AssistantRefusal(
      'That passage appears more than once in the note. Send a longer passage that appears only once.',
    );
  }
  throw new AssistantRefusal(
    'That passage is not in the note. Copy its exact words from the note, a sentence or a short passage, without Markdown marks.',
  );
}
