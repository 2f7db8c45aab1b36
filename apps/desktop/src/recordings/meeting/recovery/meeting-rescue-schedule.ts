/**
 * When meetings that broke off are brought back: at the sign-in, and then again and again, ever more rarely, as long as something is
 * left. One pass runs at a time.
 */
import { registerAccountSteps } from '@/foundation/account/account-session';
import { reportError } from '@/foundation/failures/report-error';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import type { RunningMeeting } from './running-meetings';

const BACK_OFF_MS = [15_000, 30_000, 60_000, 120_000];
const LONGEST_MS = 300_000;

let runningMeeting = (): RunningMeeting => ({ active: false, recordingId: null });

/** For the meeting's session: the one that runs in this window. */
export function setMeetingRescueState(state: () => RunningMeeting): void {
  runningMeeting = state;
}

let timer: ReturnType<typeof setTimeout> | undefined;
let dueAt = Infinity;
/** How many passes in a row have left something. */
let step = 0;
let isAtWork = false;
let isAskedAgain = false;

/** Asks for a pass after so many milliseconds, unless one comes earlier. */
export function scheduleMeetingRescue(delay = 0): void {
  listen();
  const at = Date.now() + delay;
  if (dueAt <= at) return;
  clearTimeout(timer);
  dueAt = at;
  timer = setTimeout(() => void run(), delay);
}

async function run(): Promise<void> {
  dueAt = Infinity;
  if (isAtWork) {
    isAskedAgain = true;
    return;
  }
  isAtWork = true;
  const isAnyLeft = await rescueAll();
  isAtWork = false;
  if (isAnyLeft) scheduleMeetingRescue(BACK_OFF_MS[step] ?? LONGEST_MS);
  step = isAnyLeft ? step + 1 : 0;
  if (isAskedAgain) scheduleMeetingRescue();
  isAskedAgain = false;
}

async function rescueAll(): Promise<boolean> {
  try {
    // It is much to load, and no window waits for it.
    const { recoverOrphanedMeetings } = await import('./meeting-rescue');
    return (await recoverOrphanedMeetings(runningMeeting())) > 0;
  } catch (failure) {
    reportError('meeting.rescue', failure);
    return true;
  }
}

let isListening = false;

function listen(): void {
  if (isListening) return;
  isListening = true;
  window.addEventListener('online', () => scheduleMeetingRescue());
  useDocumentsStore.subscribe(({ currentDocument }, before) => {
    // A meeting may wait for that note to be closed.
    if (step > 0 && currentDocument?.id !== before.currentDocument?.id) scheduleMeetingRescue();
  });
}

registerAccountSteps({
  start(owner) {
    if (owner !== null) scheduleMeetingRescue();
    return () => undefined;
  },
});
