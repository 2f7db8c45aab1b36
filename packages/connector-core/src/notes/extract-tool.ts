/**
 * Brings a part of a note into another one. The copy is written and read back before the original is touched, so whatever breaks
 * on the way, the part stands somewhere; the answer says where.
 */
import type { ActionInput } from '@quenvarlis/action-registry';
import { requireLoadedContent } from '@quenvarlis/api-client';
import { failureText, isDefiniteRejection } from '../results/connector-errors';
import { ToolRefusal } from '../results/tool-refusal';
import { toolResult, type ToolResult } from '../results/tool-result';
import type { DocumentRow, DocumentsAdapter } from './documents-adapter';
import { type ExtractedRange, extractRange } from './extract-range';
import { placeIntoTarget } from './place-into-target';
import { holdsAllPieces, isExactCut, sameNoteText } from './note-text-compare';
import { failedResult, guardedText, withoutContent } from './rewrite-note';
import { characterStart, cutText } from './whole-characters';

type Input = ActionInput<'notes.extract'>;

/** What was written, and what has to be there. */
interface Copy {
  /**
   * The note that holds the copy; failure messages name it so that the part can be found.
   */
  readonly id: string;
  /**
   * Decides how strictly the copy is checked: a new note has to hold the pieces, an existing
   * target has to match content as a whole.
   */
  readonly isNew: boolean;
  /** False where the target held the part already. */
  readonly isAdded: boolean;
  /**
   * The full text expected in the note, not just the part that was added.
   */
  readonly content: string;
  /**
   * Fields about where the part went, spread into the final answer.
   */
  readonly placement: object;
}

/**
 * Reads the source, cuts in memory, writes the copy, then lets finish read it back and, for a
 * move, cut the source. Failures before the copy exists are thrown; later ones become a result
 * that points to the copy, since a caller who simply tried again would make a second one.
 */
export async function extractDocument(documents: DocumentsAdapter, input: Input): Promise<ToolResult> {
  const source = await documents.get(input.id);
  const text = requireLoadedContent(source, input.id);
  const range = extractRange(text, input);
  if (!range.ok) throw new ToolRefusal(`${range.code}: ${range.message}`);
  // Checked before anything is written, so a cut that would alter other text can be refused
  // without leaving a copy behind. A plain copy doesn't need it, as the source isn't rewritten.
  if (input.move && !isExactCut(text, range.remaining, range.pieces)) {
    throw new ToolRefusal(
      'cut_not_exact: The part could not be separated without touching other text. Nothing was changed.',
    );
  }
  const copy = input.targetId
    ? await copyIntoTarget(documents, source, range, input.targetId, input)
    : await copyIntoNewNote(documents, source, range, input);
  // The copy is there. A plain failure would have it made once more.
  const ended = await finish(documents, source, range, copy, input.move === true).catch((failure: unknown) => ({
    code: 'copy_not_verified',
    message: `The part is in note ${copy.id}, but that could not be verified. ${failureText(failure)} The original was not changed. Read note ${copy.id} before you continue.`,
  }));
  // A Fault is told apart by its code field, which the successful answer from finish doesn't have.
  if (!('code' in ended)) return toolResult(ended);
  // Speaks of the copy, not the move: where the target held the part already, nothing was written
  // and both are false.
  const done = { applied: copy.isAdded, persisted: copy.isAdded, verified: false };
  return failedResult({ ...ended, document: { id: copy.id }, ...done, retry: 'read_existing_copy' });
}

/** What went wrong when the copy was there already. */
interface Fault {
  readonly code: string;
  readonly message: string;
}

const TRANSCRIPTION = 'data-quenvarlis-block="transcription"';

async function copyIntoNewNote(
  documents: DocumentsAdapter,
  source: DocumentRow,
  { extracted }: ExtractedRange,
  { title, folderId }: Input,
): Promise<Copy> {
  if (!title?.trim()) {
    throw new ToolRefusal('title_required: Give a title for the new note, or targetId to use an existing note.');
  }
  // The new note takes over source, tags and, unless another is given, the folder. The recording
  // comes along only when the part holds a transcription, whose times need it.
  const created = await documents.create({
    title: cutText(title, 500),
    content: extracted,
    source: source.source ?? undefined,
    audio_url: (extracted.includes(TRANSCRIPTION) && source.audio_url) || undefined,
    tags: source.tags,
    folder_id: folderId ?? source.folder_id ?? undefined,
  });
  const placement = { placement: 'new_note' };
  return { id: created.id, isNew: true, isAdded: true, content: extracted, placement };
}

async function copyIntoTarget(
  documents: DocumentsAdapter,
  source: DocumentRow,
  { extracted }: ExtractedRange,
  id: string,
  { targetFromText, targetToText, allowDuplicate = false }: Input,
): Promise<Copy> {
  // Checked before the target is read. Within one note, the later cut would be written from the
  // text read at the start and undo the insertion.
  if (id === source.id) {
    throw new ToolRefusal('same_note: The target must be a different note. Nothing was changed.');
  }
  const target = await documents.get(id);
  if (target.archived_at) {
    throw new ToolRefusal(
      `target_in_trash: Note ${id} is in Papelera. Restore it or choose another note. Nothing was changed.`,
    );
  }
  const text = requireLoadedContent(target, id);
  const placed = placeIntoTarget(text, extracted, targetFromText, targetToText, { allowDuplicate });
  if (!placed.ok) throw new ToolRefusal(`${placed.code}: ${placed.message} Nothing was changed.`);
  const { content, replaced, alreadyPresent = false } = placed;
  const isVoice = extracted.includes(TRANSCRIPTION) && Boolean(source.audio_url);
  // A part that is there already is not written again, yet a move still goes on to verify it and
  // cut the source.
  if (!alreadyPresent) {
    // The recording is handed over only to a target that has none; an existing one is never
    // replaced.
    const audio_url = isVoice && !target.audio_url ? source.audio_url : undefined;
    const saved = await documents.update(id, { ...guardedText('extract', target, content), audio_url });
    // A conflict means that the update was not applied. The source hasn't been touched at this
    // point, so a plain refusal is right.
    if (saved.save_conflict) {
      throw new ToolRefusal(
        `concurrent_edit: The target note ${id} changed while it was being read, so nothing was changed in either note.`,
      );
    }
  }
  // Two different recordings: the added turns keep times that belong to the source's audio, which
  // the target can't play.
  const isSilent = isVoice && Boolean(target.audio_url) && target.audio_url !== source.audio_url;
  return {
    id,
    isNew: false,
    isAdded: !alreadyPresent,
    content,
    placement: {
      ...(replaced === null ? { placement: 'append' } : { placement: 'replace', replaced }),
      ...(alreadyPresent && { alreadyPresent, notice: NOTHING_ADDED }),
      ...(isSilent && !alreadyPresent && { notice: OTHER_RECORDING }),
    },
  };
}

const NOTHING_ADDED =
  'Nothing was added: the target already ends with exactly this part. Tell the user. Call again with allowDuplicate true only if they want a second copy.';
const OTHER_RECORDING =
  'The target note has a recording of its own, so the times of the added transcription do not play there. Its recording stays with the original note. Tell the user.';

/** Reads the copy back, and only then takes the part out of the original. */
async function finish(
  documents: DocumentsAdapter,
  source: DocumentRow,
  { pieces, remaining }: ExtractedRange,
  copy: Copy,
  isMove: boolean,
): Promise<object | Fault> {
  const row = await documents.get(copy.id);
  const held = requireLoadedContent(row, copy.id);
  // An existing target must equal the whole expected text, so that damage to its other content is
  // noticed, too.
  const isVerified = holdsAllPieces(held, pieces) && (copy.isNew || sameNoteText(held, copy.content));
  // Only a move stops here. For a copy, a mismatch is reported as verified: false, since nothing
  // is about to be removed.
  if (isMove && !isVerified) {
    const message = `Note ${copy.id} does not hold exactly the extracted part as expected. The original was not changed.`;
    return { code: 'copy_not_verified', message };
  }
  const cut = isMove ? await cutSource(documents, source, remaining, copy.id) : undefined;
  if (cut && 'code' in cut) return cut;
  // False when the part was there already and nothing was to be moved: then the call changed
  // neither note.
  const isDone = copy.isAdded || isMove;
  return {
    applied: isDone,
    persisted: isDone,
    verified: isVerified && (cut?.verified ?? true),
    copy: { id: copy.id, applied: copy.isAdded, persisted: copy.isAdded, verified: isVerified },
    ...(cut && { source: cut }),
    document: withoutContent(row),
    moved: isMove,
    parts: pieces.length,
    endsWith: lastWords(pieces),
    ...copy.placement,
  };
}

const LAST_WORDS_CHARS = 100;

/** Shows a model whether it named the end that it meant: its quote may stand earlier, too. */
function lastWords(pieces: readonly string[]): string {
  // The last piece may end with the closing tag of a turn, which says nothing about its words. 300
  // characters are kept first, the tag is removed, and the last 100 of what remains are used: of
  // 292, those from 192 on. The start is then set so that it doesn't split a character.
  const end =
    pieces
      .at(-1)
      ?.slice(-3 * LAST_WORDS_CHARS)
      .replace(/\s*<\/div>$/, '') ?? '';
  return end.slice(characterStart(end, Math.max(0, end.length - LAST_WORDS_CHARS)));
}

/**
 * Takes the part out of the source once the copy is verified. Each fault says where the part
 * stands now: in both notes, or in the copy and perhaps still in the original.
 */
async function cutSource(
  documents: DocumentsAdapter,
  source: DocumentRow,
  remaining: string,
  copyId: string,
): Promise<
  Fault | { readonly id: string; readonly applied: true; readonly persisted: true; readonly verified: boolean }
> {
  const { id } = source;
  const where = `The copy is in note ${copyId}.`;
  try {
    const saved = await documents.update(id, guardedText('extract', source, remaining));
    if (saved.save_conflict) {
      const message = `The original changed while it was being read, so it was not modified. ${where}`;
      return { code: 'concurrent_edit', message };
    }
  } catch (failure) {
    // After a definite rejection the original is known to be whole. Any other failure may have
    // come after the write, so the caller is told to read first and not to extract again.
    if (isDefiniteRejection(failure)) {
      const message = `${where} The part is still in the original, too. ${failureText(failure)}`;
      return { code: 'original_not_changed', message };
    }
    const message = `${where} It is not known whether the part has left the original note ${id}. Read the original before you continue, and do not extract the part again.`;
    return { code: 'original_not_confirmed', message };
  }
  // A failed read must not escape here: extractDocument would answer that the original was not
  // changed, although the cut has been saved. It ends as verified: false instead.
  const text = await documents.get(id).then(
    (row) => requireLoadedContent(row, id),
    () => undefined,
  );
  const verified = text !== undefined && sameNoteText(text, remaining);
  return { id, applied: true, persisted: true, verified };
}
