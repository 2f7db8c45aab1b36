/**
 * Puts a picture of the screen into the note of a meeting, with the moment at which it was taken. One that couldn't be put in is kept for
 * the next try, with its moment.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { create } from 'zustand';
import { formatMsClock } from '@/domain/durations';
import { makeTranscriptId } from '@/domain/sound/transcription-provenance';
import { fieldsOf } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { findMeetingRecordingBlock } from '@/recordings/inline-processing/meeting-block';
import { translateNow } from '@/recordings/translate';
import { isNode } from '@/text/note-schema/note-types';
import { isItalicCaption } from '@/text/transcript/shots/extract';
import { formatMeetingShotMarker } from '@/text/transcript/shots/marker';
import { shotInsertPosition, shotTimeOf } from '@/text/transcript/shots/timeline';
import { insertImageFiles } from '../images/insert-image-files';
import { meetingScreenshotTimeMark } from './meeting-time';

const CONTEXT = 'meeting.screenshot';

/**
 * `errorKey` is set only together with the status "error"; the other two states carry null.
 */
interface ScreenshotStatus {
  readonly recordingId: string | null;
  readonly status: 'idle' | 'capturing' | 'error';
  readonly errorKey: TextKey | null;
}

const IDLE = { status: 'idle', errorKey: null } as const;

/** Of the meeting that took a screenshot last. */
export const useMeetingRecordingStatusStore = create<ScreenshotStatus>()(() => ({ recordingId: null, ...IDLE }));

/**
 * The store knows one meeting. Any other reads as idle, so an error never shows in a block it
 * doesn't belong to. In that case each call builds a new object, so results can't be compared by
 * identity.
 */
export function screenshotStatusOf(state: ScreenshotStatus, recordingId: string): ScreenshotStatus {
  return state.recordingId === recordingId ? state : { recordingId, ...IDLE };
}

/**
 * Caption and moment are fixed when the picture is taken, so a later try puts in the same ones.
 */
interface KeptScreenshot {
  readonly recordingId: string;
  readonly file: File;
  readonly caption: string;
  readonly atMs: number;
}

/**
 * There is one place for all meetings: a newer picture, also of another meeting, replaces the one
 * that was kept.
 */
let keptMeetingScreenshot: KeptScreenshot | null = null;

/**
 * Drops only what belongs to this meeting; the picture and the status of another stay.
 */
export function dismissMeetingScreenshot(recordingId: string): void {
  if (keptOf(recordingId)) keptMeetingScreenshot = null;
  show(recordingId, IDLE);
}

function keptOf(recordingId: string): KeptScreenshot | null {
  return keptMeetingScreenshot?.recordingId === recordingId ? keptMeetingScreenshot : null;
}

/** A later meeting may have taken one meanwhile. */
function show(recordingId: string, change: Pick<ScreenshotStatus, 'status' | 'errorKey'>): void {
  if (useMeetingRecordingStatusStore.getState().recordingId === recordingId) {
    useMeetingRecordingStatusStore.setState(change);
  }
}

interface ScreenshotRequest {
  /**
   * Null or a destroyed view counts as a failed insertion: the picture is still taken, and kept.
   */
  readonly view: EditorView | null;
  readonly recordingId: string;
  /** The meeting's. */
  readonly startedAt: number | null;
}

/** Answers whether it is in the note. It never fails: what does is shown. */
export async function insertMeetingScreenshot({ view, recordingId, startedAt }: ScreenshotRequest): Promise<boolean> {
  const { getState, setState } = useMeetingRecordingStatusStore;
  // No `await` stands between this check and the next line, so two calls can't both get past it
  // for one meeting. The second answers false and leaves the status alone.
  if (screenshotStatusOf(getState(), recordingId).status === 'capturing') return false;
  setState({ recordingId, status: 'capturing', errorKey: null });
  try {
    // A kept picture goes first, and the host isn't asked again until it is in the note or
    // dismissed.
    const shot = keptOf(recordingId) ?? (await takeScreenshot(recordingId, startedAt));
    // Kept before the insertion is tried, so that whatever fails from here on leaves it for the
    // next try.
    keptMeetingScreenshot = shot;
    const { file, caption, atMs } = shot;
    const options = { caption, title: formatMeetingShotMarker(recordingId, atMs), keepsScroll: true };
    const isInserted =
      view !== null &&
      !view.isDestroyed &&
      (await insertImageFiles(view, [file], meetingScreenshotPosition(view, recordingId, atMs), options));
    if (!isInserted) throw new ScreenshotFailure('editor.meeting.screenshotInsertFailed');
    // Another meeting may have put its own picture here during the insertion. That one must not be
    // lost, hence the comparison by identity.
    if (keptMeetingScreenshot === shot) keptMeetingScreenshot = null;
    show(recordingId, IDLE);
    useNotificationsStore
      .getState()
      .push({ message: translateNow('editor.meeting.screenshotAdded'), context: CONTEXT }, 'success');
    return true;
  } catch (failure) {
    const errorKey = failure instanceof ScreenshotFailure ? failure.key : usualError(recordingId);
    // A refusal by the host carries a cause and is reported, as is any unexpected error. A failed
    // insertion has none and only shows in the status.
    if (!(failure instanceof ScreenshotFailure) || failure.cause) {
      reportError(CONTEXT, failure, { message: translateNow(errorKey) });
    }
    show(recordingId, { status: 'error', errorKey });
    return false;
  }
}

/** The picture may exist already. */
function usualError(recordingId: string): TextKey {
  // What the capture throws comes before the picture is kept, what `insertImageFiles` throws comes
  // after, so the kept picture tells which step failed.
  return keptOf(recordingId) ? 'editor.meeting.screenshotInsertFailed' : 'editor.meeting.screenshotFailed';
}

/**
 * A failure whose text for the person is already known. Its `cause` decides whether it is reported
 * as well.
 */
class ScreenshotFailure extends Error {
  readonly key: TextKey;

  constructor(key: TextKey, options?: ErrorOptions) {
    super(key, options);
    this.key = key;
  }
}

/** By the reasons that the host gives. */
const MEETING_SCREENSHOT_ERRORS: ReadonlyMap<unknown, TextKey> = new Map<unknown, TextKey>([
  ['permission', 'editor.meeting.screenshotPermission'],
  ['cancelled', 'editor.meeting.screenshotCancelled'],
  ['portal', 'editor.meeting.screenshotPortal'],
]);

async function takeScreenshot(recordingId: string, startedAt: number | null): Promise<KeptScreenshot> {
  const { captureCursorDisplay } = getDesktopBridge()?.screenCapture ?? {};
  if (!captureCursorDisplay) throw new Error('Screen capture bridge is unavailable');
  // Read before the host is asked, since the person may first have to choose a screen. Afterwards
  // the moment would be too late by that wait.
  const atMs = meetingScreenshotTimeMark(startedAt);
  const { ok, pngBase64, reason, message } = fieldsOf(await captureCursorDisplay());
  if (ok !== true || typeof pngBase64 !== 'string') {
    // A reason that isn't in the table gets the general text, while the cause keeps the host's own
    // words.
    const key = MEETING_SCREENSHOT_ERRORS.get(reason) ?? 'editor.meeting.screenshotFailed';
    throw new ScreenshotFailure(key, { cause: new Error(String(message ?? reason)) });
  }
  const caption = `${translateNow('editor.meeting.screenshotCaption')} · ${formatMsClock(atMs)}`;
  return { recordingId, file: meetingScreenshotFile(pngBase64, new Date()), caption, atMs };
}

function meetingScreenshotFile(pngBase64: string, date: Date): File {
  // The time is UTC, without fractions: `T07:08:09` becomes `-07-08-09`, as a colon isn't allowed
  // in file names everywhere.
  const time = date.toISOString().slice(0, 19).replace(/[T:]/g, '-');
  // `atob` gives one character for each byte, so the character codes are the bytes of the picture.
  // It throws on text that isn't base64, which ends as a failed screenshot.
  const bytes = Uint8Array.from(atob(pngBase64), (letter) => letter.charCodeAt(0));
  return new File([bytes], `captura-reunion-${time}.png`, { type: 'image/png' });
}

/**
 * The place for a screenshot: in the meeting's own section if there is one, otherwise below its block, which then stays
 * where the person sees it.
 */
function meetingScreenshotPosition(view: EditorView, recordingId: string, atMs: number): number {
  const { doc, selection } = view.state;
  const blockId = makeTranscriptId(recordingId);
  let inSection: number | null = null;
  doc.descendants((node, pos) => {
    if (isNode(node, 'transcription_block') && node.attrs.blockId === blockId) {
      inSection ??= shotInsertPosition(node, pos, atMs);
    }
    // False keeps the walk out of this node only; its siblings are still visited. That is why
    // `??=` above holds on to the first section found.
    return inSection === null && !node.isTextblock;
  });
  const block = findMeetingRecordingBlock(view, recordingId);
  // With neither a section nor a block, the picture goes to the selection.
  return inSection ?? (block ? behindShots(doc, block.pos + block.size) : selection.from);
}

/** The position behind the screenshots, with their captions, that begin here. */
function behindShots(doc: Node, position: number): number {
  // Goes on node by node, so a new picture lands behind the earlier ones and their captions. From
  // position 6, a picture of size 3 and a caption of size 16 lead to 25. The end of the parent has
  // no node after it and stops the search.
  const { nodeAfter } = doc.resolve(position);
  const isShot = nodeAfter !== null && (shotTimeOf(nodeAfter) !== null || isItalicCaption(nodeAfter));
  return isShot ? behindShots(doc, position + nodeAfter.nodeSize) : position;
}
