/**
 * Short lists of flows and cards for models: who they are, in as many rows as fit. They are made from what the backend shortened
 * already, or from the long list of everything. Cards of the default flow may call it "default" whatever its id is.
 */
import { fieldsOf } from '@quenvarlis/api-client';
import { entityRowId, existing, recordsOf, rowWithId } from '../entities/entity-rows';
import {
  clampWholeNumber,
  documentListPage,
  fitsPage,
  textWindow,
  type WindowArguments,
} from '../notes/bounded-documents';
import { cutText } from '../notes/whole-characters';
import { textOf } from '../record-values';
import { shortRows } from '../results/answer-size';
import { ToolRefusal } from '../results/tool-refusal';

type Fields = Readonly<Record<string, unknown>>;

export interface FlowPageRequest {
  readonly cursor: number;
  readonly limit: number;
}

const LAST_CURSOR = 2_000_000;
const MOST_ROWS = 40;
const TITLE_CHARS = 500;

export function flowPageRequest({ cursor, limit }: { cursor?: unknown; limit?: unknown }): FlowPageRequest {
  return { cursor: clampWholeNumber(cursor, 0, 0, LAST_CURSOR), limit: clampWholeNumber(limit, 20, 1, MOST_ROWS) };
}

// Flows

export interface CompactFlow {
  readonly id: string;
  readonly title: string;
  readonly stageCount: number;
  readonly cardCount: number;
  readonly flowType?: string;
}

export function flowMetadataListPage(snapshot: unknown, page: FlowPageRequest) {
  return flowIdentityPage(compactFlowsFromSnapshot(snapshot), page);
}

export function compactFlowsFromSnapshot(snapshot: unknown): CompactFlow[] {
  const { flows, leads } = fieldsOf(snapshot);
  const counts = new Map<string, number>();
  for (const { flowId } of recordsOf(leads)) counts.set(textOf(flowId), (counts.get(textOf(flowId)) ?? 0) + 1);
  return recordsOf(flows)
    .filter((flow) => entityRowId(flow))
    .map((flow) => ({
      ...flowIdentity(flow, flow['name']),
      stageCount: recordsOf(flow['stages']).length,
      cardCount: flowIdsOnCards(flow).reduce((sum, id) => sum + (counts.get(id) ?? 0), 0),
      ...flowTypeOf(flow),
    }));
}

/** The ids by which cards may name this flow. */
function flowIdsOnCards(flow: Fields): readonly string[] {
  return [...new Set([entityRowId(flow), ...(flow['isDefault'] === true ? ['default'] : [])])];
}

function flowIdentity(flow: Fields, name: unknown): Pick<CompactFlow, 'id' | 'title'> {
  const id = entityRowId(flow);
  return { id, title: typeof name === 'string' ? cutText(name, TITLE_CHARS) : id };
}

function flowTypeOf({ flowType }: Fields): Pick<CompactFlow, 'flowType'> {
  return typeof flowType === 'string' && flowType ? { flowType: cutText(flowType, 32) } : {};
}

/** A page of the backend's, which may be longer than what fits here. */
export function normalizeCompactFlowsPage(answer: unknown) {
  const { cursor: given, nextCursor, total, items } = fieldsOf(answer);
  const cursor = clampWholeNumber(given, 0, 0, LAST_CURSOR);
  const countOf = (value: unknown, fallback = 0) => clampWholeNumber(value, fallback, 0, Number.MAX_SAFE_INTEGER);
  const flows = recordsOf(items).map((flow) => ({
    ...flowIdentity(flow, flow['title']),
    stageCount: countOf(flow['stageCount']),
    cardCount: countOf(flow['cardCount']),
    ...flowTypeOf(flow),
  }));
  const next = typeof nextCursor === 'number' ? nextCursor : null;
  return longestPage(Math.min(MOST_ROWS, flows.length), (count) => ({
    total: countOf(total, cursor + flows.length),
    cursor,
    nextCursor: count < flows.length ? cursor + count : next,
    items: flows.slice(0, count),
  }));
}

/** One page of a list that is at hand as a whole. The cursor is a place in it. */
export function flowIdentityPage<Item>(all: readonly Item[], request: FlowPageRequest) {
  const asked = documentListPage(all, request);
  return longestPage(asked.items.length, (count) => {
    const end = asked.cursor + count;
    return { ...asked, nextCursor: end < all.length ? end : null, items: asked.items.slice(0, count) };
  });
}

/** The page with as many rows as fit. */
function longestPage<Page extends object>(most: number, pageWith: (count: number) => Page): Page {
  for (let count = most; ; count -= 1) {
    const page = pageWith(count);
    if (fitsPage(page)) return page;
    if (count <= 1) throw new ToolRefusal('A Flow identity is too large for a bounded discovery page.');
  }
}

/** How many cards each state of a flow has. The long list says nothing of those in the trash. */
export function stageCardCountsFromSnapshot(snapshot: unknown, flowId: string) {
  const { flows, leads } = fieldsOf(snapshot);
  const flow = existing(flowOf(flows, flowId), 'Flow');
  const ids = flowIdsOnCards(flow);
  const cards = recordsOf(leads).filter((card) => ids.includes(textOf(card['flowId'])));
  return {
    stages: recordsOf(flow['stages']).map(({ id, name }) => ({
      id: textOf(id),
      name: name ?? id,
      cardCount: cards.filter(({ stage }) => stage === id).length,
      trashedCount: 0,
    })),
  };
}

function flowOf(flows: unknown, id: string): Fields | undefined {
  const named = rowWithId(flows, id);
  return named || id !== 'default' ? named : recordsOf(flows).find(({ isDefault }) => isDefault === true);
}

// Cards

export interface CompactCard {
  readonly id: string;
  readonly title: string;
  readonly flowId: string;
  readonly stage: string;
  readonly totalChars: number;
  readonly updatedAt?: string;
}

/** Takes a row of the short list, or of the long one. */
export function compactCardFromPageRow(row: unknown): CompactCard {
  const card = fieldsOf(row);
  const { title = card['name'], note, totalChars = textOf(note).length, updatedAt = card['updated_at'] } = card;
  const time = new Date(typeof updatedAt === 'number' || typeof updatedAt === 'string' ? updatedAt : Number.NaN);
  return {
    id: entityRowId(card),
    title: typeof title === 'string' ? title : entityRowId(card),
    flowId: textOf(card['flowId']),
    stage: cutText(textOf(card['stage']), 200),
    totalChars: typeof totalChars === 'number' ? totalChars : 0,
    ...(Number.isFinite(time.getTime()) && { updatedAt: time.toISOString() }),
  };
}

interface CursorPage {
  readonly cursor: string | null;
  readonly numItems: number;
}

/** The page that a backend with a short list of cards would give. */
export function cardPageFromSnapshot(snapshot: unknown, flowId: string | undefined, { cursor, numItems }: CursorPage) {
  const { flows, leads } = fieldsOf(snapshot);
  const flow = flowId === undefined ? undefined : flowOf(flows, flowId);
  const ids = flow ? flowIdsOnCards(flow) : [flowId];
  const cards = recordsOf(leads).filter((card) => flowId === undefined || ids.includes(textOf(card['flowId'])));
  const { items, nextCursor } = documentListPage(cards, { cursor: Number(cursor), limit: numItems });
  return { page: items, isDone: nextCursor === null, continueCursor: String(nextCursor) };
}

/** What a card holds by itself, beside its name, its place and its text. */
export const CARD_VALUES = [
  'company',
  'phone',
  'country',
  'email',
  'address',
  'expectedRevenue',
  'currency',
  'revenueKind',
  'billingCadence',
  'probability',
  'generatedAt',
  'expectedCloseDate',
  'tags',
  'source',
  'lostReason',
  'customFields',
];

/** The values of a card, and a part of its text, as notes are read. */
export function flowCardContentWindow(row: unknown, window: WindowArguments) {
  const { id, title, flowId, stage } = compactCardFromPageRow(row);
  const { note, ...card } = fieldsOf(row);
  const values = CARD_VALUES.flatMap((name) => (card[name] == null ? [] : [[name, shortRows(card[name])] as const]));
  const { place, part } = textWindow(textOf(note), window);
  const known = { id, title: cutText(title, TITLE_CHARS), flowId, stage, ...Object.fromEntries(values) };
  return { ...known, ...place, content: part };
}
