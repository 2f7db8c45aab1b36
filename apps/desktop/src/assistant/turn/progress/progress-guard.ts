/**
 * Notices when a turn of the assistant runs in circles, and tells the model how else to go on: after calls that failed again and
 * again, after many things opened one by one, and after rounds that brought nothing new. One guard serves one turn.
 */
import { type AskedCall, callKey, itemOf, queryOf, stepKey } from './asked';
import { looksInternal } from '../../calls/internal-words';

export const PROGRESS_GUARD_LIMITS = {
  idleRounds: 3,
  /** So many things may be opened one by one without a search. */
  sweepItems: 15,
  failures: 3,
  /** So many equal calls end a turn that isn't bound to one note. */
  degenerateRepeat: 8,
  /** The same for an engine that the person pays for. */
  ownEngineRepeat: 3,
} as const;

export interface ProgressGuard {
  /** Every call, by what it asked for. */
  readonly seen: Set<string>;
  /** Rounds in a row that brought nothing new. */
  idle: number;
  /** The turn has looked through many notes at once. */
  searched: boolean;
  /** By the tool and its action: what was opened with it, and how often it failed. */
  readonly items: Map<string, Set<string>>;
  readonly failures: Map<string, number>;
  /** The advice that was given. */
  readonly noted: Set<string>;
}

export function createProgressGuard(): ProgressGuard {
  return { seen: new Set(), idle: 0, searched: false, items: new Map(), failures: new Map(), noted: new Set() };
}

interface RecordedStep {
  /** It asked for something new. */
  readonly covered: boolean;
  /** Advice for the model. */
  readonly note?: string;
}

const SEARCHES = ['search_workspace', 'read_notes', 'run_registry_action:workspace.search'];

export function recordProgressStep(
  guard: ProgressGuard,
  { failed, ...call }: AskedCall & { readonly failed: boolean },
): RecordedStep {
  const key = callKey(call);
  const covered = !guard.seen.has(key) && !looksInternal(queryOf(call));
  guard.seen.add(key);
  const step = stepKey(call);
  if (SEARCHES.includes(step)) guard.searched = true;
  const note = failed ? failureNote(guard, step) : sweepNote(guard, step, itemOf(call));
  return note === undefined ? { covered } : { covered, note };
}

function failureNote(guard: ProgressGuard, step: string): string | undefined {
  const times = (guard.failures.get(step) ?? 0) + 1;
  guard.failures.set(step, times);
  if (times < PROGRESS_GUARD_LIMITS.failures || !isFirst(guard, `fail:${step}`)) return undefined;
  return `Strategy note: ${step} failed ${times} times in this turn. Read its input schema with describe_registry_action or reach the goal another way instead of retrying the same shape.`;
}

function sweepNote(guard: ProgressGuard, step: string, item: string | undefined): string | undefined {
  if (item === undefined) return undefined;
  const items = guard.items.get(step) ?? new Set();
  guard.items.set(step, items.add(item));
  const isSweep = items.size > PROGRESS_GUARD_LIMITS.sweepItems && !guard.searched;
  if (!isSweep || !isFirst(guard, `sweep:${step}`)) return undefined;
  return `Strategy note: you have opened ${items.size} different items one by one with ${step}. Check once whether search_workspace (searches the text of every note at once), read_notes (several notes per call) or several run_subagent calls in the same round, each with its own slice, cover the rest faster. If none fits, go on and say how far you are, for example "reviewed ${items.size} of N".`;
}

function isFirst({ noted }: ProgressGuard, note: string): boolean {
  return noted.size < noted.add(note).size;
}

/** To be asked after each round, with what the turn has found and written so far. */
export function replanAfterIdleRounds(guard: ProgressGuard, covered: boolean, workLog: string): string | undefined {
  const { idleRounds } = PROGRESS_GUARD_LIMITS;
  guard.idle = covered ? 0 : guard.idle + 1;
  if (guard.idle < idleRounds) return undefined;
  guard.idle = 0;
  const advice = `Re-plan: the last ${idleRounds} rounds covered nothing new (the same calls, or items already seen). Do not repeat them. Change strategy with what you already have: search_workspace for text across all notes, read_notes for several notes at once, or run_subagent calls in one round for independent slices. Then keep going until the request is done.`;
  return workLog === '' ? advice : `${advice}\n${workLog}`;
}
