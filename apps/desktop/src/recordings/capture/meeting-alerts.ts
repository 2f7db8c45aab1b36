/**
 * Notifications of the system about what a running meeting needs: its microphone is gone, another device took it over, the disk is full.
 * Each comes at most once a minute, and only while the app's window is behind others.
 */
import { closeSystemNotices, isWindowInFront, showSystemNotice } from '@/recordings/audio/outside-notices';
import { translateNow } from '@/recordings/translate';

/** All but "stopped", which stays until it is closed by its name: it tells of a meeting that is over. */
const OF_A_RUNNING_MEETING = [
  'inputLost',
  'inputPaused',
  'systemLost',
  'systemLostMuted',
  'suspended',
  'slept',
  'otherDevice',
  'diskFull',
  'resumeFailed',
  'hiddenToTray',
  'hiddenToTrayPaused',
  'quitPaused',
] as const;

export type MeetingAlert = (typeof OF_A_RUNNING_MEETING)[number] | 'stopped';

const REPEAT_MS = 60_000;

const sentAt = new Map<MeetingAlert, number>();

/** `evenIfFocused` is for what a person should read who has just hidden the window. */
export function raiseMeetingAlert(
  kind: MeetingAlert,
  { evenIfFocused = false }: { readonly evenIfFocused?: boolean } = {},
): void {
  const now = Date.now();
  if (now - (sentAt.get(kind) ?? -Infinity) < REPEAT_MS || (!evenIfFocused && isWindowInFront())) return;
  sentAt.set(kind, now);
  showSystemNotice({
    title: translateNow(`meetingAlert.${kind}.title`),
    body: translateNow(`meetingAlert.${kind}.body`),
    tag: tagOf(kind),
    urgent: true,
  });
}

/** A kind that is closed may come again at once. */
export function closeMeetingAlerts(kinds: readonly MeetingAlert[] = OF_A_RUNNING_MEETING): void {
  const sent = kinds.filter((kind) => sentAt.delete(kind));
  if (sent.length > 0) closeSystemNotices(sent.map(tagOf));
}

const tagOf = (kind: MeetingAlert) => `meeting.${kind}`;
