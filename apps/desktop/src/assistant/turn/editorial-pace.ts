/**
 * Keeps a turn that works on one note from going on without getting anywhere. Once it is stopped, only its last words may follow:
 * through the tool that ends such a turn when the note was changed, and else as text.
 */
import {
  PACE_LIMITS,
  paceWork,
  PROGRESS_NUDGE_NOTE,
  PROGRESS_STOP_ANSWER_NOTE,
  PROGRESS_STOP_FINISH_NOTE,
  type ProgressKind,
  progressKind,
  resetWorkPacing,
} from './progress/work-pacing';
import { translateNow } from '../translate';
import { adviseModel, hasChangedDocument, tellModel, type Turn } from './turn-state';

/** To be called after each round with calls. */
export function paceTurn(turn: Turn, kinds: readonly ProgressKind[]): void {
  const next = paceWork(turn.pace, progressKind(kinds));
  if (next === 'nudge') adviseModel(turn, PROGRESS_NUDGE_NOTE);
  if (next === 'stop') stopWork(turn);
}

function stopWork(turn: Turn): void {
  const { completing } = turn.tools;
  const canFinish = completing.length > 0 && hasChangedDocument(turn) && turn.finishRequests < PACE_LIMITS.closeRounds;
  if (canFinish) turn.finishRequests += 1;
  tellModel(turn, { role: 'user', content: canFinish ? PROGRESS_STOP_FINISH_NOTE : PROGRESS_STOP_ANSWER_NOTE });
  turn.stop = canFinish ? completing : [];
  turn.restriction = turn.stop;
  turn.done.add('answer');
  turn.emit({ type: 'status', text: translateNow('assistant.pace.stopped') });
}

/** When the person says something, the turn has something to work on again. */
export function leavePacedStop(turn: Turn): void {
  resetWorkPacing(turn.pace);
  turn.stop = undefined;
  turn.finishRequests = 0;
  turn.restriction = undefined;
}
