/**
 * Makes a card, or copies one into its own flow or another one. The request's id goes with the new card: whoever asks again, because
 * an answer was lost, gets the card that is there.
 */
import { fieldsOf, randomId } from '@quenvarlis/api-client';
import { type RequestedInput, withoutRequest } from '../entities/action-calls';
import type { BackendEntities } from '../entities/backend-entities';
import { entityRowId, existing, recordsOf } from '../entities/entity-rows';
import { textOf } from '../record-values';
import { CARD_VALUES } from './flow-discovery';

type Fields = Readonly<Record<string, unknown>>;

type Entities = Pick<BackendEntities, 'crm'>;

/**
 * Both ways of making a card go through `createOnce`. Here the backend's answer is kept whole, but
 * its `leads` shrink to the one card that carries this request's id. If that card is not found,
 * the answer goes back as it came.
 */
export async function createFlowCard(entities: Entities, input: RequestedInput<'flow_cards.create'>) {
  const requestId = backendRequestId('new', input.request_id);
  const { written, card } = await createOnce(entities, { ...withoutRequest(input), requestId });
  return card ? { ...written, leads: [card] } : written;
}

/**
 * `requestId` is compared letter for letter, so callers must pass it through `backendRequestId`
 * before it is sent and looked for.
 */
async function createOnce({ crm }: Entities, fields: Fields & { readonly requestId: string }) {
  const written = fieldsOf(await crm.createLead(fields));
  const isOurs = (card: Fields) => card['requestId'] === fields.requestId;
  return { written, card: await findMade({ crm }, written, 'leads', isOurs) };
}

/**
 * Finds the record that a request made. After a repeated request, whose answer names no change, it looks in the whole
 * list.
 */
export async function findMade({ crm }: Entities, written: Fields, list: string, isOurs: (row: Fields) => boolean) {
  const find = (answer: unknown) => recordsOf(fieldsOf(answer)[list]).find(isOurs);
  // The snapshot is read only when the answer lacks the record. If that read fails too, the write
  // has still gone through, so the error is dropped and the caller gets undefined to deal with.
  return find(written) ?? find(await crm.snapshot().catch(() => undefined));
}

/**
 * Spread into answers where the card exists but could not be confirmed, so that nobody takes them
 * for a failure and makes a second one.
 */
const HALF_DONE = { applied: true, persisted: true, verified: false };
const NOT_FOUND_AGAIN = 'The copy was created but could not be read back. Look for it in the Flow before trying again.';
const WITHOUT_COVER = 'The card was copied, but its cover and icon could not be confirmed. Tell the user.';

export async function duplicateFlowCard(
  entities: Entities,
  { id, name, flowId, stage, request_id }: RequestedInput<'flow_cards.duplicate'>,
) {
  const { crm } = entities;
  const source = fieldsOf(existing(await crm.getCard(id), 'Flow card'));
  const ownFlow = textOf(source['flowId']).trim();
  // A blank `flowId` counts as none, and the copy then stays in the flow of its source.
  const destination = flowId?.trim() || ownFlow;
  // A stage is carried over only within the same flow. On the way to another flow it becomes '',
  // then undefined below, unless the caller names one.
  const ownStage = destination === ownFlow ? textOf(source['stage']) : '';
  const { card: copy } = await createOnce(entities, {
    ...copiedFields(source),
    name: name?.trim() || source['name'],
    flowId: destination,
    // Without one, the backend puts it into the first state.
    stage: stage?.trim() || ownStage || undefined,
    requestId: backendRequestId('dup', request_id),
  });
  if (!copy) return { duplicatedFrom: id, ...HALF_DONE, notice: NOT_FOUND_AGAIN };

  const { cover = null, icon = null } = source;
  const answer = { ...copy, id: entityRowId(copy), cover, icon, duplicatedFrom: id };
  // Missing and null count as equal here. A repeated request finds the card with its cover and
  // icon already set, and so writes nothing more.
  if ((copy['cover'] ?? null) === cover && (copy['icon'] ?? null) === icon) return answer;
  try {
    await crm.updateCard({ id: answer.id, patch: { cover, icon } });
    return answer;
  } catch {
    // The card is there by now, so this answers rather than throws. It shows the cover and icon
    // that the copy came back with, not those of the source.
    return { ...copy, id: answer.id, duplicatedFrom: id, ...HALF_DONE, notice: WITHOUT_COVER };
  }
}

/** An id for the request, in the form that the backend takes. */
export function backendRequestId(kind: 'new' | 'new-flow' | 'dup', requestId?: string): string {
  // For 'dup' and "a b/1" this gives "dup-a-b-1". The prefix keeps a copy apart from a new card
  // made under the same request id, and it counts towards the 128 characters. Without a request
  // id, a random one is used, so such a call can't be matched with an earlier one.
  return `${kind}-${requestId?.trim() || randomId()}`.replace(/[^a-z\d_-]/gi, '-').slice(0, 128);
}

function copiedFields(source: Fields): Fields {
  const copied = [...CARD_VALUES, 'note'].map((name) => [name, copiedField(name, source[name])] as const);
  // Values that are undefined are left out altogether, while a null `generatedAt` is sent on as
  // null.
  return Object.fromEntries(copied.filter(([, value]) => value !== undefined));
}

function copiedField(name: string, value: unknown): unknown {
  if (name === 'generatedAt' && value === null) return null;
  if (value == null) return undefined;
  if (name === 'generatedAt' || name === 'expectedCloseDate') return dateText(value);
  if (name !== 'customFields') return value;
  // Keeps just the key and value of an entry and drops those without a text key. Values other than
  // text become JSON, so 5 is sent as "5".
  return recordsOf(value).flatMap(({ key, value: own }) =>
    typeof key === 'string' ? [{ key, value: typeof own === 'string' ? own : JSON.stringify(own) }] : [],
  );
}

function dateText(value: unknown): string | undefined {
  // Text is trimmed but not parsed. A number is read as milliseconds, so 0 gives
  // 1970-01-01T00:00:00.000Z; other types end up as undefined by way of NaN.
  if (typeof value === 'string') return value.trim() || undefined;
  const time = new Date(typeof value === 'number' ? value : Number.NaN);
  return Number.isNaN(time.getTime()) ? undefined : time.toISOString();
}
