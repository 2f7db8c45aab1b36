/** What the tour does beside going on: it tidies up, keeps the first text that somebody dictates, and opens what was made. */
import { isVaultId } from '@host-shared/vault-ids';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { useUiStore } from '@/foundation/screens/ui-store';
import { startNotesCapture } from '@/recordings/transcription/jobs/start-notes-capture';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { rememberedTranscribeAdvanced } from '@/recordings/transcription/options/remembered-choice';
import { textToHtmlParagraphs } from '@/text/note-text/text-to-html';
import { isEntityGone } from '@/workspace/entities/drafts/draft-gone-copy';
import { htmlToPlainText } from '@/text/note-text/html-to-text';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import type { DocumentRow } from '@/workspace/notes/rows/document-row';
import { useDiscoverStore } from './discover-store';
import { guideTexts } from './guide-texts';
import { useOnboardingStore } from './onboarding-store';
import { SCENE_DISCOVERIES, type TourScene } from './tour-scenes';
import { translateNow } from './translate';

const onboarding = useOnboardingStore.getState;

export function startTour(scene?: TourScene): boolean {
  if (!onboarding().startTour(scene)) return false;
  useDiscoverStore.getState().markHintsSeen(['note_dictation', 'outside_dictation']);
  tidyLeftoverPracticeNote().catch((failure: unknown) => reportError('practice.leftover', failure));
  return true;
}

/** Archives the note of an earlier practice, if nobody wrote anything into it. */
export async function tidyLeftoverPracticeNote(): Promise<'none' | 'kept' | 'trashed'> {
  const { mission, accountId } = onboarding();
  if (!mission?.noteId || mission.practiceNoteChecked || !(mission.practice || mission.tour)) return 'none';
  const { noteId } = mission;
  const note = isVaultId(noteId) ? null : await findNote(noteId);
  // Meanwhile somebody else may have signed in.
  if (onboarding().accountId !== accountId) return 'none';
  const isLeftover = note && !note.archived_at && isPracticeTitle(note.title) && isEmptyText(note.content);
  if (isLeftover) await useDocumentsStore.getState().archiveDocument(noteId);
  const isOurs = onboarding().accountId === accountId;
  if (isOurs) onboarding().update({ practiceNoteChecked: true, ...(isLeftover && { noteId: null }) });
  return isLeftover ? 'trashed' : 'kept';
}

/** Null for one that was deleted. */
async function findNote(id: string): Promise<DocumentRow | null> {
  try {
    return await documentsBackend.get(id);
  } catch (failure) {
    if (isEntityGone(failure, 'note')) return null;
    throw failure;
  }
}

function isPracticeTitle(title: string): boolean {
  return guideTexts['tour.firstNote.title'].some((practice) => practice === title.trim());
}

/** A picture or a block without words is something, too. */
function isEmptyText(content: string): boolean {
  if (/<(?:img|svg|audio|video|iframe|object|embed)\b|data-quenvarlis-block/i.test(content)) return false;
  return htmlToPlainText(content).replaceAll('&nbsp;', ' ').trim() === '';
}

export function finishTour(): void {
  const tour = onboarding().mission?.tour;
  if (!tour) return;
  for (const id of tour.done.flatMap((scene) => SCENE_DISCOVERIES[scene] ?? [])) {
    useDiscoverStore.getState().markDone(id);
  }
  onboarding().finishTour();
}

let creating: Promise<string | undefined> | undefined;

/** Makes one note of the first text, however long somebody goes on dictating. For the scenes of the tour. Answers its id. */
export async function saveFirstDictation(text: string): Promise<string | undefined> {
  onboarding().tourFirstText(text);
  const tour = onboarding().mission?.tour;
  if (!tour?.firstText) return undefined;
  if (tour.firstNoteId) return tour.firstNoteId;
  creating ??= createFirstNote(tour.firstText).finally(() => (creating = undefined));
  return creating;
}

async function createFirstNote(text: string): Promise<string | undefined> {
  const { accountId } = onboarding();
  const tell = (act: () => void) => onboarding().accountId === accountId && act();
  try {
    const title = translateNow('tour.firstNote.title');
    const content = textToHtmlParagraphs(text) || '<p></p>';
    const { id } = await useDocumentsStore.getState().createDocument({ title, content, source: 'manual' });
    tell(() => onboarding().tourFirstNote(id));
    return id;
  } catch (failure) {
    reportError('tour.firstNote', failure);
    tell(() => onboarding().tourError(personFacingMessage(failure)));
    return undefined;
  }
}

type GuideRecording = { readonly diarization: boolean } & ({ readonly file: File } | { readonly url: string });

/** The example of the tour, in a note of its own. What is refused throws, for the scene to tell. */
export async function startGuideTranscription(recording: GuideRecording): Promise<true> {
  const { accountId } = onboarding();
  const { diarization } = recording;
  const usual = { language: useTranscriptionStore.getState().language, diarization };
  const options = { language: rememberedTranscribeAdvanced(usual).language, diarization };
  const source =
    'file' in recording
      ? ({ kind: 'file', file: recording.file } as const)
      : ({ kind: 'link', url: recording.url } as const);
  const { noteId, processId } = await startNotesCapture({ ...source, ...options });
  if (onboarding().accountId === accountId) onboarding().tourTranscript(noteId, processId);
  return true;
}

export function openTourNote(noteId?: string): void {
  finishTour();
  if (!noteId) return;
  useUiStore.getState().requestPage('dictate');
  useDocumentsStore.getState().setPendingOpen(noteId);
}

/** Opens the note that the tour made. For its last scene. */
export function openFirstNote(): void {
  openTourNote(onboarding().mission?.tour?.firstNoteId);
}
