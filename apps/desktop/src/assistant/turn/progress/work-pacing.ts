/**
 * Paces a turn that works on one note. Reading more of its text, finding something in it and changing it are work; looking around
 * elsewhere counts as work only twice.
 *
 *   at work ──two rounds without work──▶ nudged ──one more──▶ to be stopped
 *      ▲                                   │
 *      └──────── a round with work ────────┘
 */
import { fieldsOf, listOf, type UnknownRecord } from '@/domain/unknown-value';
import { mergeRanges, type TextRange } from '@/domain/text-ranges';
import { parseJson } from '../../calls/loose-json';
import { type AskedCall, canonicalArguments, queryOf } from './asked';
import { looksInternal } from '../../calls/internal-words';
import { unwrapToolResult } from '../../calls/tool-result-reading';

export const PACE_LIMITS = {
  nudgeRounds: 2,
  stopRounds: 3,
  /** So much of a note has to be new for a reading to count. */
  newReadChars: 200,
  explorationRounds: 2,
  /** Rounds in which a turn that has to be stopped may still sum up what it did. */
  closeRounds: 2,
} as const;

export const PROGRESS_NUDGE_NOTE =
  'Progress note: the last rounds did not move this note forward. They searched without finding anything new in it, reread what was already read, or were refused. Act now with what you already know: make the edit, or answer in plain text what is missing. Do not search the workspace or other notes to learn how the app works.';
export const PROGRESS_STOP_ANSWER_NOTE =
  'Stop working on the note now: several rounds went by without moving it forward. Answer in plain text, in the language of my request: what you found, what you could not do and why, and the next step you suggest. Changes you already proposed in this turn are waiting for my review: mention them as proposals. Do not claim any change you did not make.';
export const PROGRESS_STOP_FINISH_NOTE =
  'Stop working on the note now: several rounds went by without moving it forward. This turn already changed the working copy, so call finish now and write its summary in the language of my request: the changes you propose, what you found, what you could not do and why, and the next step you suggest. Describe the changes as proposals waiting for my review. Call no other tool.';

export interface WorkPace {
  /** Rounds in a row without work. */
  idle: number;
  nudged: boolean;
  /** Rounds of looking around that counted as work. */
  explored: number;
  readonly seen: Set<string>;
  /** What was looked at in the note as it is now, and which parts of its text were read. */
  readonly noteSeen: Set<string>;
  read: readonly TextRange[];
  /** The latest version of the note that this turn wrote. */
  revision: number;
}

export function createWorkPace(): WorkPace {
  return { idle: 0, nudged: false, explored: 0, seen: new Set(), noteSeen: new Set(), read: [], revision: 0 };
}

export type ProgressKind = 'work' | 'explore' | 'none';

/** The kind of a whole round: its most useful call decides. */
export function progressKind(kinds: readonly ProgressKind[]): ProgressKind {
  return (['work', 'explore'] as const).find((kind) => kinds.includes(kind)) ?? 'none';
}

/** To be asked once after each round. */
export function paceWork(pace: WorkPace, kind: ProgressKind): 'continue' | 'nudge' | 'stop' {
  if (kind === 'work') {
    pace.idle = 0;
    pace.nudged = false;
    return 'continue';
  }
  if (kind === 'explore' && pace.explored < PACE_LIMITS.explorationRounds) {
    pace.explored += 1;
    return 'continue';
  }
  pace.idle += 1;
  if (pace.idle >= PACE_LIMITS.stopRounds) return 'stop';
  if (pace.nudged || pace.idle < PACE_LIMITS.nudgeRounds) return 'continue';
  pace.nudged = true;
  return 'nudge';
}

/** When the person says something while the turn runs. */
export function resetWorkPacing(pace: WorkPace): void {
  pace.idle = 0;
  pace.nudged = false;
  pace.explored = 0;
}

// What one call brought

interface FinishedCall extends AskedCall {
  readonly result: unknown;
  readonly failed: boolean;
  /** It ran an action of the catalog that only reads. */
  readonly lookup: boolean;
}

const NOTHING_DONE = ['already_grouped', 'review_required', 'repair_required', 'unchanged', 'no_change'];
const READS_OF_NOTE = ['read_document_block', 'view_document_images', 'list_document_blocks'];
const SEARCHES_OF_NOTE = ['search_document', 'search_document_blocks'];
const LOOKS_AROUND = [
  'search_workspace',
  'search_in_note',
  'list_titles',
  'map_app',
  'list_registry_actions',
  'describe_registry_action',
];

export function classifyToolProgress(pace: WorkPace, call: FinishedCall): ProgressKind {
  const { tool, args, result, failed, lookup } = call;
  const answer = fieldsOf(typeof result === 'string' ? parseJson(result) : result);
  const told = fieldsOf(unwrapToolResult(result));
  const query = queryOf(call);
  if (failed || answer['ok'] === false || changedNothing(told, result) || looksInternal(query)) return 'none';

  const asked = canonicalArguments(args);
  const workIf = (isNew: boolean) => (isNew ? 'work' : 'none');
  if (tool === 'read_document') return workIf(readsMore(pace, args, told));
  if (READS_OF_NOTE.includes(tool)) return workIf(isFirst(pace.noteSeen, `${tool}|${asked}`));
  if (SEARCHES_OF_NOTE.includes(tool)) return workIf(findsMore(pace, tool, query, told));

  const exploreIf = (isNew: boolean) => (isNew ? 'explore' : 'none');
  if (query !== '' || LOOKS_AROUND.includes(tool)) {
    return exploreIf(hasHits(told) && isFirst(pace.seen, `${tool}|${query}|${asked}`));
  }
  if (lookup || tool.startsWith('read_') || tool === 'open_note')
    return exploreIf(isFirst(pace.seen, `${tool}|${asked}`));
  return workIf(isFirst(pace.seen, `write|${tool}|${asked}`) && writesNewer(pace, told['revision']));
}

function changedNothing(told: UnknownRecord, result: unknown): boolean {
  const { ok, status, code, staged, reverted, unchanged } = told;
  return (
    [ok, staged, reverted].includes(false) ||
    unchanged === true ||
    status === 'rejected' ||
    status === 'error' ||
    NOTHING_DONE.some((each) => each === code) ||
    (typeof result === 'string' && result.includes('SIN CAMBIOS.'))
  );
}

function isFirst(seen: Set<string>, key: string): boolean {
  return seen.size < seen.add(key).size;
}

/** A change makes everything in the note worth another look. */
function writesNewer(pace: WorkPace, revision: unknown): boolean {
  if (!isNumber(revision)) return true;
  if (revision <= pace.revision) return false;
  pace.revision = revision;
  pace.read = [];
  pace.noteSeen.clear();
  return true;
}

// Reading and searching the note

const isNumber = (value: unknown): value is number => Number.isFinite(value);
const firstNumber = (...values: readonly unknown[]) => values.find(isNumber);

function readsMore(pace: WorkPace, args: UnknownRecord, told: UnknownRecord): boolean {
  const from = firstNumber(told['from'], args['from']) ?? 0;
  const text = told['document'];
  const to = firstNumber(told['to'], typeof text === 'string' ? from + text.length : undefined, args['to']);
  if (to === undefined) return isFirst(pace.noteSeen, `read_document|${canonicalArguments(args)}`);
  return to > from && newlyRead(pace, { from, to }) >= Math.min(PACE_LIMITS.newReadChars, to - from);
}

/** How many characters of the range hadn't been read; from now on they are. */
function newlyRead(pace: WorkPace, range: TextRange): number {
  const before = lengthOf(pace.read);
  pace.read = mergeRanges([...pace.read, range]);
  return lengthOf(pace.read) - before;
}

const lengthOf = (ranges: readonly TextRange[]) => ranges.reduce((sum, { from, to }) => sum + to - from, 0);

/** The text that a search shows around what it found. */
const SHOWN = { before: 180, behind: 260 };

function findsMore(pace: WorkPace, tool: string, query: string, told: UnknownRecord): boolean {
  const found = hitsOf(told).map((item) => {
    const hit = fieldsOf(item);
    const from = hit['from'];
    if (isNumber(from)) {
      const to = firstNumber(hit['to']) ?? from;
      return newlyRead(pace, { from: Math.max(0, from - SHOWN.before), to: to + SHOWN.behind });
    }
    const block = firstNumber(hit['block'], hit['index']);
    const key = block === undefined ? `${tool}|${query}` : `block|${block}`;
    return isFirst(pace.noteSeen, key) ? PACE_LIMITS.newReadChars : 0;
  });
  return found.reduce((sum, chars) => sum + chars, 0) >= PACE_LIMITS.newReadChars;
}

function hitsOf(told: UnknownRecord): readonly unknown[] {
  const lists = ['matches', 'results', 'items', 'notes', 'actions', 'blocks'].map((name) => told[name]);
  return listOf(lists.find(Array.isArray));
}

function hasHits(told: UnknownRecord): boolean {
  return hitsOf(told).length > 0 || [told['count'], told['total']].some((count) => isNumber(count) && count > 0);
}
