/** Which meetings some window records now. Nobody else may take them for broken off. */
import { holdLock } from '@/foundation/storage/held-lock';

/** The one of this window, if it has any. */
export interface RunningMeeting {
  readonly active: boolean;
  readonly recordingId: string | null;
}

const PREFIX = 'quenvarlis-meeting:';

/** Pages that weren't loaded over a secure connection have none. */
const locks = navigator.locks as LockManager | undefined;

/** Those of this window that are over. The browser takes a moment to let go of their locks. */
const over = new Set<string>();

/** Until the window ends, or the function is called that this gives. */
export function holdRunningMeeting(recordingId: string): () => void {
  const letGo = holdLock(PREFIX + recordingId);
  return () => {
    over.add(recordingId);
    letGo();
  };
}

export async function findRunningMeetings(): Promise<(recordingId: string) => boolean> {
  const running = new Set((await locks?.query())?.held?.map(({ name }) => name));
  return (recordingId) => running.has(PREFIX + recordingId) && !over.has(recordingId);
}

/** One window at a time brings meetings back. Undefined when another one is at it. */
export async function asOnlyRescuer<Result>(rescue: () => Promise<Result>): Promise<Result | undefined> {
  if (!locks) return rescue();
  return locks.request(`${PREFIX}rescue`, { ifAvailable: true }, (lock) => (lock ? rescue() : undefined));
}
