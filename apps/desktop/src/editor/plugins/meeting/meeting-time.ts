/** How far the recording of a meeting has come, on the same timeline as its turns: a pause takes no time. */
import { activeLiveStream, activeStreamIsResumable } from '@/recordings/live/live-run';
import { timelineEndMs } from '@/recordings/live/stream/connection-epochs';
import { LiveStreamClient } from '@/recordings/live/stream/live-stream-client';

/** `startedAt` is the time of the clock at the meeting's start, for services that know no other time. */
export function meetingScreenshotTimeMark(startedAt: number | null): number {
  const stream = activeLiveStream();
  if (stream instanceof LiveStreamClient) return stream.timelineNowMs;
  const isByTheClock = stream !== undefined || !activeStreamIsResumable();
  return isByTheClock ? Math.max(0, Date.now() - (startedAt ?? Date.now())) : timelineEndMs();
}
