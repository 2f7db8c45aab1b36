/**
 * Meetings in what is open on the screen, be it a note, a task or a card: they begin there, their block stands there, and at the end
 * their text takes its place. A meeting goes on when that is closed, and its rescue brings the text. Nothing is drawn here.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { isVaultId } from '@host-shared/vault-ids';
import { parseMeetingLink } from '@/domain/meeting-links';
import { validateTranscriptionUrl } from '@/domain/sound/transcription-provenance';
import { within } from '@/foundation/failures/abort';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { keepInOpenText } from '@/recordings/inline-processing/keep-in-open-text';
import { type LiveDelivery, registerLiveDelivery } from '@/recordings/inline-processing/live-deliveries';
import {
  findMeetingRecordingBlock,
  insertMeetingRecordingBlock,
  removeMeetingRecordingBlock,
} from '@/recordings/inline-processing/meeting-block';
import { isLiveAudioSaved } from '@/recordings/live/backup/live-audio-backup';
import { isOver } from '@/recordings/live/live-state';
import { useLiveStore } from '@/recordings/live/live-store';
import { translateNow } from '@/recordings/translate';
import { insertTranscriptTurnsBlock } from '@/text/transcript/insert-block';
import { meetingShotTimes } from '@/text/transcript/shots/extract';
import type { MeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { type MeetingType, useNotesActionsStore } from '@/workspace/notes/notes-actions';
import { hasMovedIntoVault } from '@/workspace/notes/rows/document-row';
import { addToOpenEditor } from '@/workspace/open-editors/entity-locks';
import { type EntityTarget, noteTarget } from '@/workspace/open-editors/open-editors';
import {
  endMeetingWithoutText,
  finishMeetingAway,
  hasMeetingFailed,
  leaveToRescue,
  meetingIsClosing,
} from './meeting-finish';
import { startMeeting } from './meeting-recording';
import {
  cancelCurrentMeetingRecovery,
  meetingLeftNothing,
  meetingOwnsLiveCapture,
  meetingSnapshotOf,
  snapshotCurrentMeetingRecovery,
} from './meeting-snapshot';
import { type InsertionProgress, type MeetingJoinLink, useMeetingStore } from './meeting-store';
import { transcriptOfMeeting } from './meeting-transcript';
import { keepTranscriptRecord, meetingLabel } from './recovery/rescue-places';
import type { MeetingSnapshot, MeetingTarget } from './recovery/snapshot';

/** What is open in an editor. */
export interface MeetingPlace {
  readonly targetType: MeetingTarget;
  readonly id: string;
  readonly title: () => string;
  readonly view: EditorView;
  /** Ends once all that stands in it now is saved, or it shows another device's text instead. Fails when it can't be saved. */
  readonly saveNow: () => Promise<void>;
}

const meeting = useMeetingStore.getState;

/** In the order in which they were opened. */
const places = new Set<MeetingPlace>();

/**
 * For each editor that a meeting may belong to, for as long as it is open. Notes take the meetings that other features ask for. Gives the
 * function that ends it.
 */
export function takeMeetings(place: MeetingPlace): () => void {
  places.add(place);
  const isOwn = () => meeting().active && isOwnerOf(place);
  let leave = isOwn() ? showMeeting(place) : undefined;
  const stopFollowing = useMeetingStore.subscribe(({ recordingId }, before) => {
    if (recordingId === before.recordingId) return;
    leave?.();
    leave = isOwn() ? showMeeting(place) : undefined;
  });
  takeRequest();
  return () => {
    places.delete(place);
    stopFollowing();
    leave?.();
  };
}

function isOwnerOf({ targetType, id }: MeetingPlace): boolean {
  const { ownerDocumentId, targetType: type } = meeting();
  return ownerDocumentId === id && type === targetType;
}

/** Puts in the block of the meeting that runs, and lets its text land here. Gives what ends it. */
function showMeeting(place: MeetingPlace): () => void {
  const { recordingId, anchorPos } = meeting();
  if (recordingId === null) return () => undefined;
  const { view } = place;
  const shownAt = insertMeetingRecordingBlock(view, anchorPos ?? view.state.selection.head, recordingId);
  if (shownAt !== null) useMeetingStore.setState({ anchorPos: shownAt });
  const end = registerLiveDelivery(recordingId, deliveryTo(place, recordingId));
  return () => {
    end();
    const block = findMeetingRecordingBlock(view, recordingId);
    if (block && meeting().recordingId === recordingId) useMeetingStore.setState({ anchorPos: block.pos });
    else removeMeetingRecordingBlock(view, recordingId);
  };
}

// Its start

/** Where the caret stands. The link is that of the call, if there is one. */
export async function startMeetingIn(
  place: MeetingPlace,
  type: MeetingType,
  link: string | null = null,
): Promise<void> {
  const { push } = useNotificationsStore.getState();
  const tell = (tone: 'info' | 'error') => (message: string) => void push({ message, context: 'meeting.start' }, tone);
  if (meeting().active && !meetingIsClosing() && !hasMeetingFailed()) {
    if (!isOwnerOf(place)) tell('info')(translateNow('editor.meeting.alreadyActive'));
    return;
  }
  await startMeeting(type, {
    persistNote: async () => {
      await place.saveNow();
      return place.id;
    },
    needsSaveMsg: translateNow('editor.meeting.needsSave'),
    title: place.title(),
    targetType: place.targetType,
    anchorPos: place.view.state.selection.head,
    joinLink: joinLinkOf(link),
    stillCurrent: () => places.has(place),
    onError: tell('error'),
    onNotice: tell('info'),
  });
}

function joinLinkOf(link: string | null): MeetingJoinLink | null {
  const call = link === null ? null : parseMeetingLink(link);
  return link !== null && call?.kind === 'call' ? { app: call.app, url: validateTranscriptionUrl(link).href } : null;
}

/** A request waits until a note is open. One for a new note waits for that. */
function takeRequest(): void {
  const { pendingMeetingType: type, pendingMeetingLink, pendingMeetingForNewNote } = useNotesActionsStore.getState();
  const place = [...places].findLast(({ targetType }) => targetType === 'document');
  if (type === null || pendingMeetingForNewNote || !place) return;
  useNotesActionsStore.getState().clearPendingMeeting();
  void startMeetingIn(place, type, pendingMeetingLink);
}

useNotesActionsStore.subscribe(takeRequest);

// Its end

function deliveryTo(place: MeetingPlace, recordingId: string): LiveDelivery {
  const isRunning = () => meeting().active && meeting().recordingId === recordingId;
  return {
    async stop() {
      if (!isRunning() || !meeting().claimFinalization()) return;
      try {
        await finishIn(place, recordingId);
      } catch (failure) {
        if (!isRunning()) return;
        noteProgress({ stage: 'error' });
        meeting().releaseFinalization();
        // It was closed meanwhile, and may be open again elsewhere.
        if (!places.has(place)) return finishMeetingAway();
        reportError('meeting.insert', failure, { message: translateNow('editor.meeting.insertFailed') });
      }
    },
    background: () => meeting().setMinimized(true),
    async cancel() {
      if (!isRunning() || !meeting().claimFinalization()) return;
      cancelCurrentMeetingRecovery();
      // First, because what the end of a recording keeps of its meeting doesn't know that it was cancelled.
      meeting().endMeeting({ keepRecovery: true });
      await useLiveStore.getState().stop(null, 'cancel');
    },
  };
}

function noteProgress(progress: Partial<InsertionProgress>): void {
  const { insertionProgress } = meeting();
  const before = insertionProgress ?? { stage: 'stopping', transcriptSaved: false, inserted: false };
  useMeetingStore.setState({ insertionProgress: { ...before, ...progress } });
}

/** After a failure it can be called again: each step finds what is done already. */
async function finishIn(place: MeetingPlace, recordingId: string): Promise<void> {
  /** Throws if the meeting has ended elsewhere, such as when another account signed in during a wait. */
  const check = () => {
    if (meeting().recordingId !== recordingId) throw new Error('The meeting has ended elsewhere');
  };
  noteProgress({ stage: 'stopping' });
  if (!isOver(useLiveStore.getState())) await useLiveStore.getState().stop();
  check();
  const state = meeting();
  // Another recording has begun since the last try, and its words are those on the screen.
  if (!meetingOwnsLiveCapture(state)) return leaveToRescue(recordingId);
  if (meetingLeftNothing()) return endMeetingWithoutText();
  const snapshot = meetingSnapshotOf(state);
  const transcriptSaved = await snapshotCurrentMeetingRecovery();
  check();
  noteProgress({ stage: 'inserting', transcriptSaved });
  const isElsewhere = transcriptSaved && (await hasMovedAway(place));
  check();
  if (isElsewhere) return leaveToRescue(recordingId);
  // Behind whatever the assistant is changing there now: that takes the place of what the editor shows meanwhile.
  await addToOpenEditor(entityOf(place), place.view, async () => {
    check();
    if (!places.has(place)) throw new Error('The place of the meeting was closed');
    await insertText(place, recordingId, snapshot, check);
  });
}

function entityOf({ targetType, id }: MeetingPlace): EntityTarget {
  return targetType === 'document' ? noteTarget(id) : { kind: targetType === 'lead' ? 'flow_card' : 'task', id };
}

async function insertText(
  place: MeetingPlace,
  recordingId: string,
  snapshot: MeetingSnapshot,
  check: () => void,
): Promise<void> {
  const { view, targetType, id } = place;
  const { startedAt } = snapshot;
  const now = Date.now();
  const durationMs = startedAt === null ? null : (useLiveStore.getState().endedAt ?? now) - startedAt;
  const { section, record } = transcriptOfMeeting(snapshot, now, meetingShotTimes(view.state.doc, recordingId));
  const meetingAudio = { ...section.meetingAudio, ...interruption(snapshot) };
  const finished = { ...section, label: meetingLabel(durationMs ?? 0), meetingAudio };
  const put = async () => {
    check();
    const position = findMeetingRecordingBlock(view, recordingId)?.pos ?? view.state.doc.content.size;
    const isInserted = await insertTranscriptTurnsBlock(view, position, finished, recordingId);
    check();
    if (!isInserted) throw new PersonFacingError(translateNow('editor.meeting.insertFailed'));
    noteProgress({ inserted: true });
  };
  await keepInOpenText(view, section.blockId, put, () => place.saveNow());
  check();
  await keepTranscriptRecord(targetType, id, record);
  check();
  meeting().openSummary(record.text, { durationMs, blockId: section.blockId });
}

/** On a slow line the text doesn't wait longer to be seen. */
const ASKED_FOR_MS = 3_000;

/** Whether another window has moved the open note into a vault. False when the cloud can't be asked. */
async function hasMovedAway({ targetType, id }: MeetingPlace): Promise<boolean> {
  if (targetType !== 'document' || isVaultId(id)) return false;
  return within(documentsBackend.get(id), ASKED_FOR_MS, 'meeting_note_unknown').then(hasMovedIntoVault, () => false);
}

const MINUTE_MS = 60_000;

/** For a recording that ended by a failure. */
function interruption({ startedAt }: MeetingSnapshot): Partial<MeetingAudioMetadata> {
  const { endReason, endedAt } = useLiveStore.getState();
  if (endReason === null || endedAt === null || startedAt === null) return {};
  return {
    interruptedAtMin: Math.max(1, Math.round((endedAt - startedAt) / MINUTE_MS)),
    stoppedAt: endedAt,
    stopReason: endReason === 'microphone' ? 'microphone' : 'other',
    audioSaved: isLiveAudioSaved(),
  };
}

// A recording that ends by itself, or from the list of all that is at work, ends its meeting.
useLiveStore.subscribe((state, before) => {
  const { active, captureRun, finalizing } = meeting();
  const isEnded = isOver(state) && !isOver(before);
  if (isEnded && active && captureRun !== null && !finalizing) void finishMeetingAway();
});
