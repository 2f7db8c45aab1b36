/**
 * Finds rows by words, one field at a time. Letter case doesn't count, accents do: who asks sends all spellings. The newest come
 * first.
 */
import { textOf } from '../../../../packages/connector-core/src/record-values';
import { scoreSearchMatch, searchTerms } from '../../../../packages/connector-core/src/search/search-terms';
import { type BackendModule, query } from '../backend-module';
import { cardsOf, flowsOf, isLive as isLiveInFlow, isShownCard } from '../crm/stored-crm';
import type { Database, Row } from '../database';
import { notesOf } from '../notes/stored-notes';
import { type PageRequest, paginate } from '../paginate';
import { isLive, tasksOf } from '../tasks/stored-tasks';

interface SearchPage {
  readonly target: string;
  /** Any of these words. */
  readonly searchText: string;
  /** What the person typed. */
  readonly rankText: string;
  readonly paginationOpts: PageRequest;
}

export const connectorSearch: BackendModule = {
  page: query(({ db }, { target, searchText, rankText, paginationOpts }: SearchPage) => {
    const field = FIELDS.get(target);
    if (!field) throw new Error(`ArgumentValidationError: There is no target "${target}".`);
    const words = wordsOf(searchText);
    // One shared word is enough, but it has to be the whole word: "plan" doesn't find "planning".
    // Text without letters or digits gives no words and so finds no rows.
    const found = field.rows(db).filter((row) => {
      const own = knownWords(row, target, () => field.textOf(row));
      return words.some((word) => own.has(word));
    });
    // Sorted before it is cut into pages, so the order by updatedAt holds across pages and not
    // just within one.
    const list = paginate(
      found.toSorted((a, b) => b.updatedAt - a.updatedAt),
      paginationOpts,
    );
    return { ...list, page: list.page.map((row) => toldRow(field, row, rankText)) };
  }),
};

type SearchedRow = Row<Readonly<Record<string, unknown>>>;

interface Field {
  readonly type: 'note' | 'task' | 'flow' | 'flow_card';
  readonly rows: (db: Database) => readonly SearchedRow[];
  readonly textOf: (row: SearchedRow) => string;
}

/**
 * Hidden rows drop out here, before a word is compared, so the targets below needn't filter again.
 */
const ROWS: Readonly<Record<Field['type'], Field['rows']>> = {
  note: (db) =>
    searched(
      notesOf(db)
        .all()
        .filter(({ archivedAt }) => !archivedAt),
    ),
  task: (db) => searched(tasksOf(db).all().filter(isLive)),
  flow: (db) => searched(flowsOf(db).all().filter(isLiveInFlow)),
  flow_card: (db) =>
    searched(
      cardsOf(db)
        .all()
        .filter((card) => isShownCard(db, card)),
    ),
};
const searched = (rows: readonly Row[]) => rows as readonly SearchedRow[];

const FIELDS = new Map<string, Field>(
  (
    [
      ['note_title', 'note', 'title'],
      ['note_inline', 'note', 'content'],
      // The real backend keeps long texts apart, and searches them by themselves.
      ['note_body', 'note', ''],
      ['task_title', 'task', 'title'],
      ['task_body', 'task', 'body'],
      ['flow_name', 'flow', 'name'],
      ['flow_card_name', 'flow_card', 'name'],
      ['flow_card_company', 'flow_card', 'company'],
      ['flow_card_email', 'flow_card', 'email'],
      ['flow_card_phone', 'flow_card', 'phone'],
      ['flow_card_note', 'flow_card', 'note'],
    ] as const
  ).map(([target, type, name]) => [target, { type, rows: ROWS[type], textOf: (row) => textOf(row[name]) }]),
);

const EXCERPT_CHARS = 300;

/** Its match is that of the whole text, of which the excerpt shows the place of the first word. */
function toldRow(field: Field, row: SearchedRow, rankText: string): object {
  const title = textOf(row['title'] ?? row['name']);
  // For a title target the field is the title itself. Leaving the text empty keeps the same words
  // from reaching the score twice; the excerpt is then empty, too.
  const text = field.textOf(row) === title ? '' : field.textOf(row);
  const [word = ''] = wordsOf(rankText);
  // Up to 100 characters before the word are shown. A word at 250 gives the excerpt from 150 to
  // 450; one at 40, or one that isn't there and gives -1, starts it at 0.
  const start = Math.max(0, text.toLowerCase().indexOf(word) - 100);
  const excerpt = text.slice(start, start + EXCERPT_CHARS);
  const match = scoreSearchMatch(title, text, searchTerms(rankText));
  return { id: row._id, type: field.type, title, excerpt, updatedAt: row.updatedAt, ...match };
}

/**
 * NFC makes one character of a letter and its separate accent, so both ways to write "é" are the
 * same word. "Año-2024" gives "año" and "2024"; text with no words gives an empty list instead of
 * null.
 */
const wordsOf = (text: string) =>
  text
    .normalize('NFC')
    .toLowerCase()
    .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

/** A row that changed is another one. */
const known = new WeakMap<Row, Map<string, ReadonlySet<string>>>();

/**
 * Splits a field's text once for as long as the same row object is in use. The inner map is by
 * target, as the words of a title aren't those of a body. textOf is a function, so that nothing is
 * read when the words are there already.
 */
function knownWords(row: Row, target: string, textOf: () => string): ReadonlySet<string> {
  const fields = known.get(row) ?? new Map<string, ReadonlySet<string>>();
  known.set(row, fields);
  const words = fields.get(target) ?? new Set(wordsOf(textOf()));
  fields.set(target, words);
  return words;
}
