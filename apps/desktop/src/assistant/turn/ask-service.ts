/** Sends the rounds of a turn to the service, and mends what can be mended when it refuses one. */
import { ApiError, randomId } from '@quenvarlis/api-client';
import { api } from '@/foundation/cloud/api/api';
import { isAbortError, raceAbort, throwIfAborted } from '@/foundation/failures/abort';
import type { IsGiven } from '../activity/calls/given-texts';
import { countTurnChanges } from '../approval/turn-write-outcomes';
import { translateNow } from '../translate';
import { followStream, type ModelAnswer, readModelAnswer } from './agent-stream';
import type { AgentMessage } from './agent-types';
import {
  hasImages,
  IMAGE_NOTES,
  isRequestRejectedError,
  isVisionUnsupportedError,
  withoutImages,
} from './image-fallback';
import type { Turn } from './turn-state';
import type { FunctionTool } from './turn-types';

interface Request {
  /** From 1. */
  readonly round: number;
  /** Asked anew for each attempt. */
  readonly messages: () => readonly AgentMessage[];
  readonly tools: readonly FunctionTool[];
  /** Tells a call that the model writes into its text from one that it reads out. */
  readonly isGiven: IsGiven;
}

export async function askService(turn: Turn, request: Request): Promise<ModelAnswer> {
  throwIfAborted(turn.signal);
  turn.streamed = followStream(request.round, request.isGiven, turn.emit);
  const { signal, streamed } = turn;
  try {
    const sent = api.assistant.agentTurn(bodyOf(turn, request), { signal, onStreamEvent: streamed.take });
    const answer = readModelAnswer(await raceAbort(sent, signal), request.round);
    turn.raisedBound = undefined;
    return answer;
  } catch (failure) {
    throwIfAborted(signal);
    if (isAbortError(failure) || !(await mendRequest(turn, failure))) throw failure;
    return askService(turn, request);
  }
}

function bodyOf(turn: Turn, { round, messages: messagesNow, tools }: Request): object {
  const messages = messagesNow();
  const { system, engine = 'normal', profile, practice, diagnosticPhase, cacheKey } = turn.options;
  const { resolveMaxTokens, maxTokens } = turn.options;
  return {
    practice: practice || undefined,
    turn_changes: turn.isSubagent ? undefined : countTurnChanges(turn.key),
    system,
    messages,
    tools: tools.length > 0 ? tools : undefined,
    engine,
    profile,
    stream: true,
    max_tokens: turn.raisedBound ?? resolveMaxTokens?.() ?? maxTokens,
    operation_id: operationIdFor(turn, messages),
    step_id: String(round),
    diagnostic_run_id: turn.runId,
    diagnostic_round: round,
    diagnostic_phase: diagnosticPhase,
    cache_key: cacheKey,
  };
}

/** For the service a turn whose first request was changed is another one. */
function operationIdFor(turn: Turn, messages: readonly AgentMessage[]): string {
  const first = messages.find(({ role }) => role === 'user');
  if (turn.firstRequest && turn.firstRequest !== first) turn.operationId = derivedRunId(turn.runId);
  turn.firstRequest = first;
  return turn.operationId;
}

const LONGEST_RUN_ID = 80;

function derivedRunId(base: string): string {
  const end = `:sub-${randomId().replaceAll('-', '').slice(0, 12)}`;
  return base.slice(0, LONGEST_RUN_ID - end.length) + end;
}

// Refused requests

async function mendRequest(turn: Turn, failure: unknown): Promise<boolean> {
  if (turn.raisedBound !== undefined && failure instanceof ApiError && failure.status === 429) {
    turn.raisedBound = undefined;
    return true;
  }
  if (!hasImages(turn.messages)) return false;
  if (isRequestRejectedError(failure)) {
    leaveOutImages(turn, IMAGE_NOTES.rejected);
    turn.emit({ type: 'status', text: translateNow('assistant.status.imagesRejected') });
    return true;
  }
  if (!isVisionUnsupportedError(failure)) return false;
  const extraction = await raceAbort(Promise.resolve(turn.options.onVisionFallback?.()), turn.signal);
  if (!extraction?.trim()) return false;
  leaveOutImages(turn, IMAGE_NOTES.vision, extraction);
  turn.emit({ type: 'status', text: translateNow('assistant.status.visionFallback') });
  return true;
}

function leaveOutImages(turn: Turn, note: string, extraction?: string): void {
  turn.messages = withoutImages(turn.messages, note, extraction);
  turn.canShowImages = false;
}
