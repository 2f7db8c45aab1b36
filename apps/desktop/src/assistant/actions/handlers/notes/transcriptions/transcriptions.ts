/**
 * What the assistant does with the transcriptions of an open note, as the person's own hands would. What can't be done now is refused,
 * with what the model should do instead.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { booleanOr, fieldsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { raceAbort } from '@/foundation/failures/abort';
import { reportError } from '@/foundation/failures/report-error';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import {
  type LinkTranscriptionRunner,
  linkTranscriptionRunnerFor,
} from '@/recordings/transcription/links/link-runners';
import { openTranscriptionSourceMenu, withTranscriptionSourceAnchor } from '@/recordings/transcription/source-menu';
import { runSpeakerSeparation, speakerSeparationState } from '@/recordings/transcription/speaker-separation';
import { countUncertainSpeakerTurns, transcriptTurnStats } from '@/text/transcript/voices/speaker-voices';
import { findOpenNoteEditor } from '@/workspace/open-editors/note-editors';
import { AssistantRefusal } from '../../../assistant-refusal';
import type { PageActionContext } from '../../../page-actions';
import { retranscriptionControllerFor, useRetranscriptionJobsStore } from './retranscriptions';
import { isSeparated, renameSpeaker, resolveRename, resolveSeparation, sectionWithId } from './speakers';

type Handler = (input: UnknownRecord, context: Pick<PageActionContext, 'signal'>) => Promise<UnknownRecord>;

export const NOTE_TRANSCRIPTION_HANDLERS = {
  quenvarlis_separate_note_speakers: separateNoteSpeakers,
  quenvarlis_rename_note_speaker: renameNoteSpeaker,
  quenvarlis_transcribe_into_note: transcribeIntoNote,
  quenvarlis_retranscribe_note_audio: retranscribeNoteAudio,
} as const satisfies Readonly<Record<string, Handler>>;

/** Why the action can't run now, or null. Changes nothing. */
export function checkNoteTranscriptionCall(actionId: string, input: UnknownRecord): string | null {
  try {
    const { noteId, view } = requireOpenEditableNote(input);
    CHECKS.get(actionId)?.(view, input, noteId);
    return null;
  } catch (failure) {
    if (failure instanceof AssistantRefusal) return failure.message;
    throw failure;
  }
}

const CHECKS = new Map<string, (view: EditorView, input: UnknownRecord, noteId: string) => unknown>([
  ['note_transcriptions.separate_speakers', resolveSeparation],
  ['note_transcriptions.rename_speaker', resolveRename],
  ['note_transcriptions.transcribe_here', resolveTranscription],
  ['note_transcriptions.retranscribe', (_view, _input, noteId) => requireRetranscription(noteId)],
]);

interface OpenNote {
  readonly noteId: string;
  readonly view: EditorView;
  readonly persist: () => Promise<void>;
}

function requireOpenEditableNote(input: UnknownRecord): OpenNote {
  const noteId = trimmedText(input['documentId']);
  const open = findOpenNoteEditor(noteId);
  if (!open) {
    throw new AssistantRefusal(
      `Note ${noteId} is not open on the person's screen. Open it with open_note. If you just opened it, call again in a moment.`,
    );
  }
  if (open.view.editable) return { noteId, ...open };
  throw new AssistantRefusal(`Note ${noteId} is read only right now, so its transcription cannot change.`);
}

/** Saves the open note; false when that failed, and the text stays in the editor. */
async function saveOpenNote(persist: OpenNote['persist']): Promise<boolean> {
  try {
    await persist();
    return true;
  } catch (failure) {
    reportError('assistant.noteTranscription.save', failure);
    return false;
  }
}

// Speakers

async function renameNoteSpeaker(input: UnknownRecord) {
  const { view, persist } = requireOpenEditableNote(input);
  const target = resolveRename(view, input);
  const { updated, isWhole } = renameSpeaker(view, target);
  return {
    applied: updated > 0,
    persisted: await saveOpenNote(persist),
    verified: isWhole,
    name: target.name,
    turns: updated,
  };
}

async function separateNoteSpeakers(input: UnknownRecord, { signal }: Pick<PageActionContext, 'signal'>) {
  const { noteId, view } = requireOpenEditableNote(input);
  const { blockId, key, offer } = resolveSeparation(view, input);
  // It goes on when the turn ends.
  await raceAbort(runSpeakerSeparation({ key, ...offer }), signal);
  const { error } = speakerSeparationState(key);
  if (error !== '') throw new Error(error);

  const open = findOpenNoteEditor(noteId);
  const section = open && sectionWithId(open.view.state.doc, blockId);
  if (!open || !section) {
    const message = 'The note was closed meanwhile. Its speakers land in the meeting the next time the note opens.';
    return { applied: true, persisted: false, verified: false, message };
  }
  const { placed, total } = transcriptTurnStats(section.node);
  return {
    applied: placed > 0,
    persisted: await saveOpenNote(open.persist),
    verified: placed > 0 || isSeparated(section),
    wordsWithSpeaker: placed,
    words: total,
    turnsWithoutSpeaker: countUncertainSpeakerTurns(section.node),
    message: 'Below the transcription the note says how many turns have no speaker. Those turns keep their text.',
  };
}

// Transcribing into the note

interface TranscriptionTarget {
  readonly position: number;
  /** Missing for a file, which the person picks. */
  readonly link?: { readonly url: string; readonly run: LinkTranscriptionRunner['run'] };
}

function resolveTranscription(view: EditorView, input: UnknownRecord): TranscriptionTarget {
  const position = resolvePlace(view, input['place']);
  if (input['source'] === 'file') return { position };
  const url = trimmedText(input['url']);
  if (url === '') throw new AssistantRefusal('source link needs url.');
  const runner = linkTranscriptionRunnerFor(view);
  if (!runner) throw new AssistantRefusal('This note cannot take a transcription from a link.');
  if (useTranscriptionStore.getState().loading) {
    throw new AssistantRefusal('Another transcription is running in this window. Try again when it ends.');
  }
  return { position, link: { url, run: runner.run } };
}

function resolvePlace({ state: { doc, selection } }: EditorView, place: unknown): number {
  const { position, afterText } = fieldsOf(place);
  if (position === 'start') return 0;
  if (position === 'end') return doc.content.size;
  const passage = trimmedText(afterText);
  if (passage === '') return selection.from;

  const ends: number[] = [];
  doc.forEach((block, offset) => {
    if (block.textContent.includes(passage)) ends.push(offset + block.nodeSize);
  });
  const [end] = ends;
  if (end === undefined) {
    throw new AssistantRefusal(`The passage "${passage}" is not in the note. Copy it exactly from the note.`);
  }
  const count = doc.textContent.split(passage).length - 1;
  if (count <= 1) return end;
  throw new AssistantRefusal(
    `The passage "${passage}" appears ${count} times in the note. Send a longer one that appears once.`,
  );
}

async function transcribeIntoNote(input: UnknownRecord, { signal }: Pick<PageActionContext, 'signal'>) {
  const { view } = requireOpenEditableNote(input);
  const { position, link } = resolveTranscription(view, input);
  if (!link) {
    openTranscriptionSourceMenu(view, position);
    const message =
      'The note shows its Transcribe menu at that place. Tell the person to choose Upload a file there: the text lands at that place.';
    return { menuOpened: true, message };
  }
  const chosen = useTranscriptionStore.getState();
  const language = trimmedText(input['language']) || chosen.language;
  const diarization = booleanOr(input['diarization'], chosen.diarization);
  const begin = () => link.run(link.url, { language, diarization });
  await raceAbort(withTranscriptionSourceAnchor(view, position, begin), signal);
  return {
    applied: true,
    started: true,
    url: link.url,
    diarization,
    message: 'Started. A progress block sits at that place in the note and the text lands there when it is ready.',
  };
}

const ALREADY_RUNNING = 'A retranscription of this note is already running.';

function requireRetranscription(noteId: string) {
  const controller = retranscriptionControllerFor(noteId);
  if (!controller) throw new AssistantRefusal('This note has no audio of its own to transcribe again.');
  const { jobs } = useRetranscriptionJobsStore.getState();
  if (Object.hasOwn(jobs, noteId) && jobs[noteId]?.status === 'running') throw new AssistantRefusal(ALREADY_RUNNING);
  return controller;
}

async function retranscribeNoteAudio(input: UnknownRecord) {
  const { noteId } = requireOpenEditableNote(input);
  const controller = requireRetranscription(noteId);
  const language = trimmedText(input['language']) || 'auto';
  const diarization = booleanOr(input['diarization'], true);
  if (!controller.start({ language, diarization })) throw new AssistantRefusal(ALREADY_RUNNING);
  return {
    applied: true,
    started: true,
    language,
    diarization,
    message:
      'Started. The new text arrives as a version in the note transcription history, which the note opens when it is ready. It never replaces the note by itself.',
  };
}
