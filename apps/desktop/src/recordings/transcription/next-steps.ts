/**
 * For which transcripts the person is still to be offered next steps, such as a summary. What is owed is stored for each
 * account, so an offer that came while nobody looked, or whose run a closed page cut off, is made again.
 */
import { create } from 'zustand';
import type { TranscriptionProvenance } from '@/domain/sound/transcription-provenance';
import { isRecord, listOf } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';
import { onDocumentIdAlias } from '@/workspace/notes/document-id-alias';

export interface OwedNextSteps extends SummaryRun {
  readonly noteId: string;
  /** The section in the note. */
  readonly blockId: string;
  /** The offer may run without a question. */
  readonly automatic: boolean;
  /** The name of the source file without its extension. */
  readonly fileTitle: string | null;
  readonly meeting?: true;
  /** When it was noted, in milliseconds since the epoch. */
  readonly at: number;
  /** They are being written. */
  readonly writing?: true;
}

/** What became of a run: at most one of the two is set. */
interface SummaryRun {
  readonly inserted?: unknown;
  readonly failed?: unknown;
}

interface Offer {
  /** The editor that shows it. */
  readonly view: object;
  /** The note that the editor shows. */
  readonly ownerId: string;
  readonly blockId: string;
  readonly summaryRun?: SummaryRun;
}

interface InNote {
  readonly noteId: string;
}

interface NextStepsState {
  readonly offers: readonly Offer[];
  readonly owed: readonly OwedNextSteps[];
  readonly working: InNote | null;
  readonly finishing: readonly InNote[];
  setSummaryRun(view: object, run: SummaryRun): void;
  clear(view: object): void;
}

const DISMISSED = 'quenvarlis.transcriptNextSteps.dismissed';
const MOST_OWED = 200;
const LONGEST_OWED_MS = 30 * 24 * 60 * 60 * 1000;

const owedRecord = accountRecord({
  key: 'quenvarlis.transcriptNextSteps.owed',
  read: (stored): readonly OwedNextSteps[] => listOf(stored).filter(isOwed),
  onFailure: (_step, failure) => reportError('transcriptNext.owed', failure),
});

export const useTranscriptNextStepsStore = create<NextStepsState>((set, get) => ({
  offers: [],
  owed: loadOwedNextSteps(),
  working: null,
  finishing: [],
  setSummaryRun: (view, run) => {
    const offer = get().offers.find((each) => each.view === view);
    if (!offer) return;
    set(({ offers }) => ({ offers: offers.map((each) => (each === offer ? { ...each, summaryRun: run } : each)) }));
    updateOwedSummaryRun(offer.ownerId, offer.blockId, run);
  },
  clear: (view) => {
    const offer = get().offers.find((each) => each.view === view);
    if (!offer) return;
    set(({ offers }) => ({ offers: offers.filter((each) => each !== offer) }));
    const isSettled = ({ noteId, blockId, inserted }: OwedNextSteps) =>
      noteId === offer.ownerId && (blockId === offer.blockId || inserted !== undefined);
    saveOwedNextSteps(get().owed.filter((record) => !isSettled(record)));
  },
}));

registerAccountSteps({
  reset: () => useTranscriptNextStepsStore.setState({ owed: loadOwedNextSteps(), working: null, finishing: [] }),
});

export function loadOwedNextSteps(): readonly OwedNextSteps[] {
  return owedRecord.get().filter(({ at }) => at >= Date.now() - LONGEST_OWED_MS);
}

function isOwed(record: unknown): record is OwedNextSteps {
  if (!isRecord(record)) return false;
  const { noteId, blockId, at } = record;
  return typeof noteId === 'string' && typeof blockId === 'string' && typeof at === 'number';
}

export function saveOwedNextSteps(records: readonly OwedNextSteps[]): void {
  const owed = records.slice(-MOST_OWED);
  useTranscriptNextStepsStore.setState({ owed });
  owedRecord.set(owed);
}

/** Whether the person wants no such offers for this note. */
function nextStepsDismissed(noteId: string): boolean {
  return dismissedNotes().includes(noteId);
}

function dismissedNotes(): readonly unknown[] {
  const stored = tryStorage<unknown>(() => JSON.parse(localStorage.getItem(DISMISSED) ?? '[]'));
  return Array.isArray(stored) ? stored : [];
}

/** An offer that nobody took gives way to the next one for the same note. */
function rememberNextStepsOwed(
  noteId: string,
  blockId: string,
  fields: Pick<OwedNextSteps, 'automatic' | 'fileTitle' | 'meeting'>,
): void {
  const { owed } = useTranscriptNextStepsStore.getState();
  const isKnown = owed.some((record) => record.noteId === noteId && record.blockId === blockId);
  if (isKnown || nextStepsDismissed(noteId)) return;
  const isUnderway = ({ writing, automatic, inserted, failed }: OwedNextSteps) =>
    writing || (automatic && inserted === undefined && failed === undefined);
  const kept = owed.filter((record) => record.noteId !== noteId || isUnderway(record));
  saveOwedNextSteps([...kept, { noteId, blockId, ...fields, at: Date.now() }]);
}

interface FileDelivery {
  readonly blockId?: string | null;
  readonly provenance?: TranscriptionProvenance | null;
  /** The note got the words alone, without a section. */
  readonly plainText?: boolean;
  /** The file came together with others. */
  readonly batch?: boolean;
}

/** For the transcript of a file or a link. */
export function rememberFileNextSteps(noteId: string, { blockId, provenance, plainText, batch }: FileDelivery): void {
  const isSource = provenance?.source_type === 'file' || provenance?.source_type === 'url';
  if (!noteId || !blockId || plainText || !isSource) return;
  rememberNextStepsOwed(noteId, blockId, {
    automatic: !batch && provenance.ingestion_mode !== 'batch',
    fileTitle: provenance.original_file_name?.replace(/\.[^.]*$/, '').trim() || null,
  });
}

export function rememberMeetingNextSteps(
  noteId: string,
  { blockId, automatic }: { readonly blockId?: string | null; readonly automatic: boolean },
): void {
  if (noteId && blockId) rememberNextStepsOwed(noteId, blockId, { automatic, fileTitle: null, meeting: true });
}

function updateOwedSummaryRun(noteId: string, blockId: string, { inserted, failed }: SummaryRun): void {
  const { owed } = useTranscriptNextStepsStore.getState();
  const isEnded = inserted !== undefined || failed !== undefined;
  const updated = owed.map((record) => {
    if (record.noteId !== noteId || record.blockId !== blockId) return record;
    const { writing, inserted: _inserted, failed: _failed, ...rest } = record;
    return {
      ...rest,
      ...(inserted !== undefined && { inserted }),
      ...(failed !== undefined && { failed }),
      ...(writing && !isEnded && { writing }),
    };
  });
  if (JSON.stringify(updated) !== JSON.stringify(owed)) saveOwedNextSteps(updated);
}

onDocumentIdAlias((oldId, newId) => {
  try {
    moveNote(oldId, newId);
  } catch (failure) {
    reportError('transcriptNext.move', failure);
  }
});

function moveNote(oldId: string, newId: string): void {
  const renamed = (id: string) => (id === oldId ? newId : id);
  const moved = <Place extends InNote>(place: Place): Place => ({ ...place, noteId: renamed(place.noteId) });
  useTranscriptNextStepsStore.setState(({ offers, working, finishing }) => ({
    offers: offers.map((offer) => ({ ...offer, ownerId: renamed(offer.ownerId) })),
    working: working && moved(working),
    finishing: finishing.map(moved),
  }));

  const { owed } = useTranscriptNextStepsStore.getState();
  const arriving = new Set(owed.filter(({ noteId }) => noteId === oldId).map(({ blockId }) => blockId));
  if (arriving.size > 0) {
    saveOwedNextSteps(owed.filter(({ noteId, blockId }) => noteId !== newId || !arriving.has(blockId)).map(moved));
  }
  const dismissed = dismissedNotes();
  if (dismissed.includes(oldId)) {
    const ids = new Set(dismissed.map((id) => (id === oldId ? newId : id)));
    localStorage.setItem(DISMISSED, JSON.stringify([...ids]));
  }
}
