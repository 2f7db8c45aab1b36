/**
 * Writes the text of a recording that has no note into one of its own: every five minutes, at each pause and at the end. One save waits
 * for the other, so that there is one note. An edit in it is never written over: both are joined, and where that can't be, the text gets
 * another note. What has no text at the end is listed there, too, because the next recording forgets it.
 */
import { makeTranscriptId } from '@/domain/sound/transcription-provenance';
import { fieldsOf } from '@/domain/unknown-value';
import { warnEditDuringRestore } from '@/foundation/account/backup-restore';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { reportError } from '@/foundation/failures/report-error';
import { describeError } from '@/foundation/failures/technical-text';
import { formatCrmDateTime } from '@/foundation/i18n/number-date-labels';
import { openNoteOnNotesPage } from '@/foundation/screens/open-on-page';
import { startCaptureTextBackup } from '@/recordings/audio/backup/text-backup';
import { translateNow } from '@/recordings/translate';
import { parseMissingGaps } from '@/text/transcript/meeting-audio';
import { buildTranscriptSectionHtml } from '@/text/transcript/section-markdown';
import {
  isPendingSpeaker,
  parseSpeakerOrdinalLabel,
  speakerChannel,
  speakerOrder,
} from '@/text/transcript/speaker-labels';
import type { LiveSegment } from '@/text/transcript/turns';
import { isEntityGone } from '@/workspace/entities/drafts/draft-gone-copy';
import { DocumentSaveConflictError } from '@/workspace/notes/cloud-documents';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { toDocumentCreateArgs, toDocumentRow, toDocumentUpdateArgs } from '@/workspace/notes/rows/document-row';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { currentLiveRun, type LiveRun, type SavedNote } from './live-run';
import { spokenText } from './live-segments';
import type { LivePorts, LiveState } from './live-state';

type SaveKind = 'periodic' | 'final';

interface NoteText {
  readonly title: string;
  readonly content: string;
}

/** Never fails: what can't be saved is told, and the next save tries again. */
export function autoSaveLive(run: LiveRun, kind: SaveKind, { get, set }: LivePorts): Promise<void> {
  const { segments, targetTitle, targetDocumentId } = get();
  const missing = kind === 'final' ? missingTextSection(run, get()) : '';
  const content = [transcriptMarkdown(segments), missing].filter(Boolean).join('\n\n');
  if (content === '' || targetDocumentId !== null) return Promise.resolve();
  const note = { title: noteTitle(targetTitle, kind), content };
  run.saving = run.saving.then(async () => {
    try {
      await save(run, note);
    } catch (failure) {
      const description = describeError(failure);
      const message = `${translateNow(`live.autoSave.${kind}`)}: ${description}`;
      reportError('live.autoSave', failure, { message, mustSee: kind === 'final' });
      if (run === currentLiveRun() && isOurs(run)) set({ autoSaveError: description });
      // The next recording takes the place of this one.
      if (kind === 'final') await startCaptureTextBackup(run.sessionId, note.content).catch(() => undefined);
    }
  });
  return run.saving;
}

const isOurs = ({ accountOwner }: LiveRun) => accountOwner === null || accountOwner === currentApiTokenOwner();

async function save(run: LiveRun, text: NoteText): Promise<void> {
  if (!isOurs(run)) return saveForOwner(run, text);
  if (!run.note) {
    // A line that broke may have hidden that the note is there already, with the text of then.
    const { id, content } = await documentsBackend.create({ ...text, ...requestOf(run) });
    run.note = { id, content };
    // Nobody asked to see it, so it isn't opened.
    void useDocumentsStore.getState().refreshLists();
    const { setOwner, setProcessActions } = useProcessesStore.getState();
    setOwner(run.processId, id);
    setProcessActions(run.processId, { navigate: () => openNoteOnNotesPage(id) });
    return content === text.content ? undefined : save(run, text);
  }
  const { id, content: before } = run.note;
  const patch = { ...text, based_on: before, save_session_id: run.sessionId, content_origin: 'transcription' } as const;
  try {
    await useDocumentsStore.getState().updateDocument(id, patch, { conflictHandled: true });
    run.note = { id, content: text.content };
  } catch (failure) {
    // What was written into a note that is gone is kept in another one by itself.
    if (isEntityGone(failure, 'note')) return forgetNote(run);
    if (!(failure instanceof DocumentSaveConflictError)) throw failure;
    forgetNote(run);
    await save(run, text);
  }
}

function forgetNote(run: LiveRun): void {
  run.note = null;
  run.notesLeft += 1;
}

/** The fields by which the cloud knows the note again. */
function requestOf({ sessionId, notesLeft }: LiveRun) {
  return { source: 'live', capture_request_id: `live-${sessionId}-${notesLeft}` };
}

/** Saves the text for the account that recorded it, after another one has signed in. */
async function saveForOwner(run: LiveRun, text: NoteText): Promise<void> {
  const { backend, accountOwner, note } = run;
  if (!backend || backend.ownerId !== accountOwner) throw new Error(translateNow('liveNotice.localUntilSignIn'));
  const { query, mutation } = backend;
  const update = async ({ id, content: before }: SavedNote): Promise<boolean> => {
    const { content, updatedAt } = fieldsOf(await query('documents:get', { id }));
    if (content !== before) return false;
    warnEditDuringRestore(accountOwner ?? undefined);
    const changes = toDocumentUpdateArgs({ ...text, content_origin: 'transcription' });
    const answer = await mutation('documents:update', { id, ...changes, expectedUpdatedAt: updatedAt });
    return !fieldsOf(answer)['editConflict'];
  };

  if (note && (await update(note))) {
    run.note = { id: note.id, content: text.content };
    return;
  }
  // Somebody has written there, and nobody joins texts for an account that isn't here.
  if (note) forgetNote(run);
  const made = await mutation('documents:create', toDocumentCreateArgs({ ...text, ...requestOf(run) }));
  run.note = { id: toDocumentRow(made).id, content: text.content };
}

// The text

function noteTitle(target: string | null, kind: SaveKind): string {
  const mark = kind === 'final' ? '' : ' (auto-save)';
  if (target?.trim()) return `${target.trim()} — live transcript${mark}`;
  return `Meeting${mark} — ${formatCrmDateTime(new Date().toISOString(), 'en')}`;
}

/** The Markdown of a transcript, one block for each segment. */
export function transcriptMarkdown(segments: readonly LiveSegment[]): string {
  const isTranslated = segments.some(({ translated_text: text }) => text?.trim());
  const nameOf = speakerNames(segments);
  return segments.map((segment) => segmentMarkdown(segment, nameOf)).join(isTranslated ? '\n\n' : '\n');
}

function segmentMarkdown(segment: LiveSegment, nameOf: (label: string) => string): string {
  const { speaker, translated_text: translation } = segment;
  const said = spokenText(segment).trim();
  const name = nameOf(speaker?.trim() ?? '');
  const prefix = name ? `**${name}** ` : '';
  return translation?.trim() ? `${prefix}${translation}\n\n_Original:_ ${said}` : prefix + said;
}

/** Offers to make the text that couldn't be had at the end. Empty where nothing is missing. */
function missingTextSection(run: LiveRun, { untranscribedGaps, source }: LiveState): string {
  const missingGaps = parseMissingGaps(untranscribedGaps);
  if (!missingGaps) return '';
  return buildTranscriptSectionHtml({
    label: translateNow('editor.transcript.recLabel'),
    source,
    blockId: makeTranscriptId(`live-${run.sessionId}`),
    meetingAudio: { sessions: [...new Set(missingGaps.map(({ sessionId }) => sessionId))], missingGaps },
    turns: [],
  });
}

/** "mic0" says nothing to a reader. */
function speakerNames(segments: readonly LiveSegment[]): (label: string) => string {
  const word = translateNow('editor.meeting.speaker');
  const order = speakerOrder(segments.map(({ speaker }) => speaker?.trim() ?? '').filter(Boolean));
  return (label) => {
    if (isPendingSpeaker(label)) return '';
    return speakerChannel(label) ? `${word} ${order.indexOf(label) + 1}` : parseSpeakerOrdinalLabel(label, word);
  };
}
