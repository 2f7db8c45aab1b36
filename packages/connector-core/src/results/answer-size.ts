/**
 * Keeps answers to a size that a model's memory takes. Of a read nothing is lost: what doesn't fit comes with the next call. A list and
 * the answer to a write leave long texts out, because others read these.
 */
import { type CatalogEntry, LIST_CURSOR } from '@quenvarlis/action-registry';
import { fieldsOf, isRecord } from '@quenvarlis/api-client';
import { type ToolResult, toolResult } from './tool-result';

/** Of the answer as JSON. */
const MOST_CHARS = 24_000;
/** Of one part of a row. */
const LONGEST_PART = 2_000;

/** These exist to give everything. */
const WHOLE = new Set(['flows.list', 'tasks.export']);

type Asked = Readonly<Record<string, unknown>>;
type Run = (input: Asked) => Promise<ToolResult>;

/** Runs the tool of an action, as often as it takes for an answer that fits. */
export async function answerThatFits(action: CatalogEntry | null, input: Asked, run: Run): Promise<ToolResult> {
  if (!action || action.handlerBackend !== 'backend' || WHOLE.has(action.id)) return run(input);
  if (action.risk !== 'read') return shortened(await run(input));
  const { properties = {} } = action.inputSchema;
  if (properties['cursor'] === LIST_CURSOR) {
    const { cursor, ...asked } = input;
    return partOf(await run(asked), Number(cursor ?? 0));
  }
  const size = ['limit', 'numItems'].find((name) => Object.hasOwn(properties, name));
  return size === undefined ? run(input) : withFewerRows(input, size, run);
}

const charsOf = (part: unknown) => (typeof part === 'string' ? part : (JSON.stringify(part) ?? '')).length;
const dataOf = ({ structuredContent }: ToolResult) => structuredContent?.data;
const fits = (result: ToolResult) => result.isError === true || charsOf(dataOf(result)) <= MOST_CHARS;

// Lists that the backend pages

async function withFewerRows(input: Asked, size: string, run: Run): Promise<ToolResult> {
  let result = await run(input);
  for (let rows = longestList(dataOf(result))?.rows.length ?? 0; rows > 1 && !fits(result);) {
    rows = Math.floor(rows / 2);
    result = await run({ ...input, [size]: rows });
  }
  return result;
}

// Lists that come as a whole

interface PlacedList {
  readonly rows: readonly unknown[];
  /** The answer with other rows in place of these. */
  readonly answerWith: (rows: unknown) => unknown;
}

/** Lists that belong to a row aren't among them. */
function listsIn(value: unknown, answerWith: PlacedList['answerWith'] = (rows) => rows): PlacedList[] {
  if (Array.isArray(value)) return [{ rows: value, answerWith }];
  const record = fieldsOf(value);
  return Object.entries(record).flatMap(([name, field]) =>
    listsIn(field, (rows) => answerWith({ ...record, [name]: rows })),
  );
}

function longestList(answer: unknown): PlacedList | undefined {
  return listsIn(answer).toSorted((a, b) => charsOf(b.rows) - charsOf(a.rows))[0];
}

/** The rows of the longest list from `cursor` on, as many as fit, and where it goes on. */
function partOf(result: ToolResult, cursor: number): ToolResult {
  const list = cursor === 0 && fits(result) ? undefined : longestList(dataOf(result));
  if (result.isError || !list) return result;
  const { rows, answerWith } = list;
  const shown: unknown[] = [];
  let left = MOST_CHARS - charsOf(answerWith([]));
  for (const row of rows.slice(cursor)) {
    const chars = charsOf(row) + 1;
    if (shown.length > 0 && chars > left) break;
    shown.push(chars > MOST_CHARS ? shortRow(row) : row);
    left -= chars;
  }
  const end = cursor + shown.length;
  return toolResult(answerWith(shown), end < rows.length ? end : undefined);
}

// What is left out

/** Says in place of its long parts how many characters each of them has. */
export function shortRow(row: unknown): unknown {
  const long = Object.entries(fieldsOf(row)).filter(([, part]) => charsOf(part) > LONGEST_PART);
  return long.length === 0 ? row : withoutParts(fieldsOf(row), long);
}

export function shortRows(rows: unknown): unknown {
  return Array.isArray(rows) ? rows.map(shortRow) : rows;
}

function withoutParts(row: Asked, long: readonly (readonly [string, unknown])[]): object {
  const leftOut = Object.fromEntries(long.map(([name, part]) => [name, charsOf(part)]));
  const kept = Object.entries(row).filter(([name]) => !Object.hasOwn(leftOut, name));
  return { ...Object.fromEntries(kept), leftOut };
}

/** The answer to a write. Who wrote knows the texts, and of many rows the first ones tell enough. */
export function shortened(result: ToolResult): ToolResult {
  const data = dataOf(result);
  if (!isRecord(data)) return result;
  const texts = Object.entries(data).filter(([, part]) => typeof part === 'string' && part.length > LONGEST_PART);
  let answer: unknown = Object.fromEntries(
    Object.entries(texts.length > 0 ? withoutParts(data, texts) : data).map(([name, part]) => [name, shortRows(part)]),
  );
  let rowsLeftOut = 0;
  for (let list = longestList(answer); list && list.rows.length > 1 && charsOf(answer) > MOST_CHARS;) {
    const { rows, answerWith } = list;
    const shown = rows.slice(0, Math.ceil(rows.length / 2));
    rowsLeftOut += rows.length - shown.length;
    answer = answerWith(shown);
    list = longestList(answer);
  }
  const { content, structuredContent } = toolResult({ ...fieldsOf(answer), ...(rowsLeftOut > 0 && { rowsLeftOut }) });
  return { ...result, content, structuredContent };
}
