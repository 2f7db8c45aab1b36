/**
 * Finds notes, tasks, flows and cards by the words that people remember. The backend looks words up in one field at a time; here is
 * decided what it is asked, how long, and what comes first. A search that ends early says so.
 */
import { type BackendCaller, fieldsOf, isRecord } from '@quenvarlis/api-client';
import { textOf } from '../record-values';
import { scoreSearchMatch, type SearchMatch, searchQueryVariants, searchTerms } from './search-terms';

/**
 * The keys are what a request's types are compared with; a name that isn't here adds no field.
 * Each field gets a lookup of its own, so one more entry means up to 20 more requests for a
 * search.
 */
export const SEARCH_FIELD_GROUPS = {
  note: ['note_title', 'note_inline', 'note_body'],
  task: ['task_title', 'task_body'],
  flow: ['flow_name'],
  flow_card: ['flow_card_name', 'flow_card_company', 'flow_card_email', 'flow_card_phone', 'flow_card_note'],
} as const;

const ROWS_PER_PAGE = 10;
/** Of one field, for all the texts that are looked up in it. */
const MOST_PAGES = 20;
/**
 * Looked at between rounds only: a request that is under way is waited for, so a search can last
 * longer than this.
 */
const MOST_SECONDS = 20;

export interface SearchRequest {
  readonly query: string;
  /** All by default. */
  readonly types?: readonly string[] | undefined;
  readonly limit?: number | undefined;
}

export type SearchResult = Readonly<Record<string, unknown>> & SearchMatch;

/**
 * Asks all fields at the same time, under one deadline, and then merges and ranks what they found.
 * The limit is held between 1 and 100, so 0 gives one result and 500 gives a hundred.
 */
export async function searchWorkspace({ query: ask }: BackendCaller, { query, types, limit = 25 }: SearchRequest) {
  const wanted = Math.min(100, Math.max(1, limit));
  const deadline = Date.now() + MOST_SECONDS * 1_000;
  const targets = Object.entries(SEARCH_FIELD_GROUPS).flatMap(([type, group]) =>
    !types?.length || types.includes(type) ? [...group] : [],
  );
  const lookup = { ask, query, terms: searchTerms(query), wanted, deadline };
  const groups = await Promise.all(targets.map((target) => searchWorkspaceGroup(lookup, target)));

  const best = new Map<string, SearchResult>();
  // An item can turn up in several fields, such as title and body. It is kept once, with its best
  // score; the type is part of the key, so that equal ids of different types stay apart.
  for (const match of groups.flatMap(({ matches }) => matches)) {
    keepBetterMatch(best, `${textOf(match['type'])}:${textOf(match['id'])}`, match);
  }
  const all = [...best.values()];
  const strong = all.filter(isStrong);
  // A single strong match drops all partial ones, however many there are. Equal scores put the
  // item changed last first.
  const found = (strong.length > 0 ? strong : all).toSorted((a, b) => b.score - a.score || timeOf(b) - timeOf(a));
  const isTimedOut = groups.some(({ timedOut }) => timedOut);
  const isCut = groups.some(({ truncated }) => truncated);
  // A field that ran out of time is truncated, too, so the time is asked about first; otherwise
  // both reasons could not be told apart.
  const notice = [
    all.length > 0 && strong.length === 0 && SOME_WORDS,
    isTimedOut ? OUT_OF_TIME : isCut && TOO_MUCH,
  ].filter((text) => text !== false);
  return {
    results: found.slice(0, wanted),
    ...(found.length > wanted && { moreResults: true }),
    scanLimitReached: isCut,
    ...(notice.length > 0 && { notice: notice.join(' ') }),
  };
}

const SOME_WORDS =
  'Only some of the words matched, so these results may not be what the user means. Confirm with the user before using one, or search again with other words or in the language the note is written in.';
const OUT_OF_TIME = `The search stopped after ${MOST_SECONDS} seconds, before looking through every item. If what the user wants is not here, search again with more specific words or fewer types.`;
const TOO_MUCH =
  'The search did not look through every item because the workspace is large. If what the user wants is not here, search again with more specific words.';

const isStrong = ({ match }: SearchMatch) => match !== 'partial';
/**
 * A missing date, or one that isn't a number, becomes 0 and sorts last. NaN would upset the
 * comparison.
 */
const timeOf = ({ updatedAt }: Readonly<Record<string, unknown>>) => Number(updatedAt) || 0;

function keepBetterMatch(matches: Map<string, SearchResult>, key: string, match: SearchResult): void {
  const kept = matches.get(key);
  const isBetter = !kept || match.score > kept.score || (match.score === kept.score && timeOf(match) > timeOf(kept));
  if (isBetter) matches.set(key, match);
}

// One field

interface Lookup {
  readonly ask: BackendCaller['query'];
  readonly query: string;
  readonly terms: ReturnType<typeof searchTerms>;
  readonly wanted: number;
  readonly deadline: number;
}

interface GroupOutcome {
  readonly matches: readonly SearchResult[];
  /** True when not all was looked through. */
  readonly truncated: boolean;
  readonly timedOut?: true;
}

/**
 * Looks through one field, with one lookup for each spelling text, all moving on a page per round.
 * It ends when one lookup is complete, enough strong matches are there, none can go on, or the
 * pages or the time are used up.
 */
async function searchWorkspaceGroup(lookup: Lookup, target: string): Promise<GroupOutcome> {
  const matches = new Map<string, SearchResult>();
  const variants = searchQueryVariants(lookup.query).map((text) => lookUp(lookup, target, text));
  const outcome = (truncated: boolean) => ({ matches: [...matches.values()], truncated });
  // Counts requests, not rounds, and counts them before they are made: three texts give 3, 6 … 18,
  // so six rounds, and one text gives twenty.
  for (let pages = variants.length; pages <= MOST_PAGES; pages += variants.length) {
    const isFirst = pages === variants.length;
    // The first round is made whatever the time, so every field is asked at least once.
    if (!isFirst && Date.now() >= lookup.deadline) return { ...outcome(true), timedOut: true };
    const rows = await Promise.all(variants.map((variant) => variant.next()));
    for (const row of rows.flat()) {
      const match = scoreSearchRow(row, lookup.terms);
      if (match) keepBetterMatch(matches, textOf(row['id']), match);
    }
    // What holds all words holds this one, too.
    if (variants.some(({ state }) => state() === 'complete')) return outcome(false);
    // Partial matches don't count here, because a strong one found later would displace them.
    const isEnough = [...matches.values()].filter(isStrong).length >= lookup.wanted;
    if (isEnough || variants.every(({ state }) => state() !== 'open')) return outcome(true);
  }
  return outcome(true);
}

/** The rows that hold a text in a field, page by page. */
function lookUp({ ask, query }: Lookup, target: string, searchText: string) {
  let cursor: string | null = null;
  let state: 'open' | 'complete' | 'cut' = 'open';
  return {
    state: () => state,
    async next() {
      if (state !== 'open') return [];
      const paginationOpts = { cursor, numItems: ROWS_PER_PAGE };
      const answer = fieldsOf(
        await ask('connectorSearch:page', { target, searchText, rankText: query, paginationOpts }),
      );
      const { page, isDone, continueCursor } = answer;
      // Without a cursor the next request would begin at the first page again. Unless the backend
      // said that it is done, the lookup is therefore cut: it gives no more rows, while the others
      // go on.
      cursor = typeof continueCursor === 'string' ? continueCursor : null;
      if (isDone === true) state = 'complete';
      else if (!cursor) state = 'cut';
      return Array.isArray(page) ? page.filter(isRecord) : [];
    },
  };
}

/** The backend may have seen more of the row than it sends. */
function scoreSearchRow(row: Readonly<Record<string, unknown>>, terms: Lookup['terms']): SearchResult | undefined {
  const { score, match, title, excerpt } = row;
  // The backend's own rating is taken only if score and match both come; otherwise the title and
  // the excerpt are rated here.
  if (typeof score === 'number' && typeof match === 'string')
    return { ...row, score, match: match as SearchMatch['match'] };
  const own = scoreSearchMatch(textOf(title), textOf(excerpt), terms);
  return own && { ...row, ...own };
}
