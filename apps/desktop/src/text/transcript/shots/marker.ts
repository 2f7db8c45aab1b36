/**
 * A screenshot taken during a meeting is an image whose title names the recording and the moment. The marker may stand
 * beside words of the person's own.
 */

const MARKER_START = 'quenvarlis-meeting-shot:';
const MARKER = new RegExp(`(?<!\\S)${MARKER_START}([^\\s:"]+):(\\d{1,12})(?!\\S)`);

export interface MeetingShotMarker {
  readonly recordingId: string;
  /** On the same timeline as the turns of the transcript. */
  readonly atMs: number;
}

export function formatMeetingShotMarker(recordingId: string, ms: number): string {
  return `${MARKER_START}${recordingId}:${wholeMs(ms)}`;
}

export function parseMeetingShotMarker(title: unknown): MeetingShotMarker | null {
  const found = typeof title === 'string' ? MARKER.exec(title) : null;
  return found ? { recordingId: found[1] ?? '', atMs: Number(found[2]) } : null;
}

export function hasMeetingShotMarker(title: unknown): boolean {
  return parseMeetingShotMarker(title) !== null;
}

/** The title with the marker of the other one, if that has any. */
export function appendMeetingShotMarker(title: string, otherTitle: unknown): string {
  const marker = parseMeetingShotMarker(otherTitle);
  return marker ? `${title} ${formatMeetingShotMarker(marker.recordingId, marker.atMs)}` : title;
}

/** Zero for what is no time. */
export function wholeMs(ms: number): number {
  return Number.isFinite(ms) ? Math.max(0, Math.round(ms)) : 0;
}
