/**
 * Switches the meeting's microphone on, with no more than three presses. One that already reads on is switched off
 * first, because a meeting can send silence although its button shows the microphone on.
 */
import { post } from '../../frame';
import { beginMicRequest, endMicRequest, isRunning, type MicRequest } from '../page/mic-request';
import { micWhich, mutedState } from '../page/readings';
import { report } from '../page/report';
import { pause, pressControl } from './press';

const AFTER_OFF_MS = 800;
const AFTER_ON_MS = 600;
const TRIES = 2;

export async function unmute(): Promise<void> {
  const request = beginMicRequest(mutedState());
  if (!request) return;
  if (request.was === 0) await press(request, AFTER_OFF_MS);

  for (let tries = 0; isRunning(request); tries += 1) {
    const muted = mutedState();
    if (muted === 1) request.wentOff = true;
    if (muted !== 1 || tries === TRIES) return answer(request);
    await press(request, AFTER_ON_MS);
  }
}

async function press(request: MicRequest, thenMs: number): Promise<void> {
  request.taps += 1;
  await pressControl('MUTE');
  report(true);
  await pause(thenMs);
}

function answer({ was, taps, wentOff }: MicRequest): void {
  const now = mutedState();
  const r = now === 0 && (was === 1 || wentOff) ? 'on' : now === 1 && was === 0 ? 'off' : 'none';
  endMicRequest(r === 'on' || (r === 'none' && taps > 0 && now !== 1));
  post({ k: 'unmute', r, was, now, taps, mb: micWhich() });
}
