/** Has a stretch of a recording written down while it is recorded. */
import { raiseMeetingAlert } from '@/recordings/capture/meeting-alerts';
import type { LiveRun } from '../live-run';
import type { LivePorts } from '../live-state';
import { warnWhenQuiet } from './quiet-warning';
import { chooseRealtimeStream } from '../stream-choice';
import type { OnAudioGap } from '../stream/audio-gaps';
import { noteCapturedEnd, timelineEndMs } from '../stream/connection-epochs';
import { openLiveClient } from '../stream/live-clients';
import { createLiveRouting } from '../stream/live-event-routing';
import { type LiveStretch, takeOf } from '../stream/live-stretch';

export function startLiveText(ports: LivePorts, run: LiveRun, stretch: LiveStretch, stream: MediaStream): void {
  const { runId, ending } = stretch;
  const { translation } = ports.get();
  const isRealtime = translation?.enabled !== true && chooseRealtimeStream();
  const onAudioGap: OnAudioGap = (...told) => {
    const take = takeOf(stretch);
    if (told[0] === 'close') return run.gaps.close(told[1], take);
    run.gaps.open(told[1], take, stretch.endedAt);
    // Both sides of a call are heard again, also the one whose text is there already.
    const { timelineMs = Infinity } = told[1];
    for (const { id, start_ms: start } of ports.get().segments) if ((start ?? -1) >= timelineMs) run.gaps.supersede(id);
  };
  const routing = createLiveRouting(runId, ports, {
    onText: () => void (run.textAt = performance.now()),
    supersede: run.gaps.supersede,
    resumeText: () => resumeLiveText(run),
    onRefused(code) {
      void stretch.client?.pauseTransmission();
      if (stretch.lease?.waitsForLease()) return false;
      run.guard?.pauseForLease();
      if (TAKEN_CODES.has(code)) raiseMeetingAlert('otherDevice');
      return true;
    },
  });
  run.routing = routing;
  noteUnheardStart(stretch, onAudioGap, isRealtime);
  const translateTo = () => {
    const { enabled = false, targetLanguage } = ports.get().translation ?? {};
    return enabled ? targetLanguage : undefined;
  };
  const hooks = { sessionId: run.textSessionId, translateTo, onEvent: routing.route, onAudioGap };
  stretch.client = openLiveClient(stretch, isRealtime, hooks);
  stretch.client.start(stream);
  warnWhenQuiet(ports, run, ending.signal);
}

/** Another device has the lease. */
const TAKEN_CODES = new Set(['CAPTURE_CONFLICT', 'CAPTURE_REVOKED']);

/** For who has been away, or was paused by another device. */
export async function resumeLiveText({ stretch }: LiveRun): Promise<void> {
  await stretch?.lease?.ensureActive();
  await stretch?.client?.resumeTransmission();
}

const USUAL_START_MS = 2000;

/**
 * The file begins before the text does: its times count from there, so that a turn can be played. Where a slow disk held up the start,
 * what was said meanwhile is on it, and nobody has written it down.
 */
function noteUnheardStart(stretch: LiveStretch, tell: OnAudioGap, isRealtime: boolean): void {
  const startedAt = takeOf(stretch)?.startedAt;
  if (startedAt === undefined) return;
  const unheardMs = Math.round(performance.now() - startedAt);
  const timelineMs = timelineEndMs();
  if (unheardMs >= USUAL_START_MS) {
    const place = isRealtime ? {} : { timelineMs };
    tell('open', { audioMs: 0, pumpStartedAt: startedAt, wallMs: Date.now() - unheardMs, ...place });
    tell('close', { audioMs: unheardMs, pumpStartedAt: startedAt });
  }
  noteCapturedEnd(timelineMs + unheardMs);
}
