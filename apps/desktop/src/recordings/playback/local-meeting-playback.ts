/** Plays a meeting from the sessions that the desktop host recorded of it. */
import { followAccount } from '@/foundation/account/account-action';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';

export interface LocalMeetingPlayback {
  readonly audioUrl: string;
  /** The host holds the sound ready until then. */
  release(): void;
}

/** Null without sessions, and when somebody else signed in while the host prepared them. */
export async function openLocalMeetingPlayback(sessions: readonly string[]): Promise<LocalMeetingPlayback | null> {
  if (sessions.length === 0) return null;
  const open = getDesktopBridge()?.media?.meetingPlayback;
  if (!open) throw new Error('MEETING_PLAYBACK_DESKTOP_ONLY');
  const isOurs = followAccount();
  const id = await open([...sessions]);
  if (typeof id !== 'string' || !id) throw new Error('The host gave no playback of the meeting.');

  let isReleased = false;
  const release = () => {
    if (!isReleased) void releasePlayback(id);
    isReleased = true;
  };
  if (isOurs()) return { audioUrl: `quenvarlis-local://meeting/${id}`, release };
  release();
  return null;
}

async function releasePlayback(id: string): Promise<void> {
  try {
    await getDesktopBridge()?.media?.releaseMeetingPlayback?.(id);
  } catch (failure) {
    reportError('editor.transcript.player.release', failure);
  }
}
