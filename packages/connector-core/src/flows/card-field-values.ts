/**
 * Fills several fields of a card in one call. All values are read before the first is written. Each is written by itself, with the
 * revision that was read: what the person changed meanwhile stays, and the answer names it.
 */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf, hasPropertyValue, randomId } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { canonicalJson } from '../results/canonical-json';
import { backendErrorData, failureText, isNetworkLoss, messageOf, serverErrorText } from '../results/connector-errors';
import { leaksInternalDetail } from '../results/internal-details';
import { ToolRefusal } from '../results/tool-refusal';
import { coerceFieldInput } from './field-input';
import { type FieldDefinition, findFieldRow, rowsOfCard } from './field-rows';
import { leadEntity, storedValues } from './read-flow-fields';
import { fieldValueContext, presentFieldValue } from './shown-values';

type SetFields = ActionInput<'flow_cards.set_fields'>;

interface FieldChange {
  readonly field: FieldDefinition;
  readonly value: unknown;
  readonly current: unknown;
  readonly revision: number;
}

/**
 * A conflict is a failure with a reason but no `failure`, since nothing was thrown. The code that
 * picks an error to throw relies on this difference.
 */
type Outcome = FieldChange &
  (
    | { readonly state: 'unchanged' | 'saved' }
    | { readonly state: 'failed'; readonly reason: string; readonly failure?: unknown }
  );

/**
 * Works in three passes: read and convert every value, write them one by one, then read the card
 * again to judge what arrived. A value that can't be converted throws in the first pass, before
 * anything is written.
 */
export async function setFlowCardFields(entities: BackendEntities, { cardId, fields }: SetFields) {
  const stored = fieldsOf(await entities.properties.materializeEntity(leadEntity(cardId)));
  const named = namedFields(stored, fields);
  const context = await fieldValueContext(
    entities,
    named.map(({ field }) => field),
  );
  const values = storedValues(stored);
  const changes = named.map(({ field, value }): FieldChange => {
    const kept = fieldsOf(values.get(field.id));
    const current = valueOf(kept);
    // A field without a stored revision is written with revision 0 as the expected one.
    const revision = typeof kept['revision'] === 'number' ? kept['revision'] : 0;
    return { field, current, revision, value: coerceFieldInput(field, value, context, current) };
  });

  const written: Outcome[] = [];
  // The writes run one after another, and writeValue catches its own failures, so a refused field
  // doesn't keep the later ones from being tried.
  for (const change of changes) written.push(await writeValue(entities, cardId, change));
  // If every field was unchanged or refused, nothing can have moved, and the values from the first
  // read serve again.
  const mayHaveWritten = written.some((outcome) => outcome.state === 'saved' || isLost(outcome));
  const now = mayHaveWritten ? await readValues(entities, cardId) : values;
  const isThere = ({ field, value }: FieldChange) => isSame(valueOf(fieldsOf(now?.get(field.id))), value);
  // A write whose answer was lost counts as saved when the second read finds its value on the
  // card. If it isn't there, or the card can't be read, it stays failed.
  const outcomes = written.map((outcome) =>
    isLost(outcome) && now && isThere(outcome) ? { ...outcome, state: 'saved' as const } : outcome,
  );

  const failed = outcomes.filter((outcome) => outcome.state === 'failed');
  const isApplied = outcomes.some(({ state }) => state === 'saved');
  // Throws only when nothing was saved. With one field saved and one refused, the call returns
  // normally and lists the refused one under `failed`; with one unchanged and one refused, it
  // throws.
  if (!isApplied && failed.length > 0) throw failureOf(failed);
  // `applied` needs a single saved field, while `verified` needs all of them: no failure, a
  // successful second read if there was one, and each value found on the card.
  return {
    cardId,
    saved: outcomes
      .filter(({ state }) => state !== 'failed')
      .map(({ field, value, state }) => {
        const shown = { field: field.label, value: presentFieldValue(field, value, context) };
        return state === 'unchanged' ? { ...shown, unchanged: true } : shown;
      }),
    failed: failed.map(({ field, reason }) => ({ field: field.label, reason })),
    applied: isApplied,
    persisted: isApplied,
    verified: failed.length === 0 && now !== undefined && outcomes.every(isThere),
    ...(!isApplied && { unchanged: true }),
    ...(!now && { notice: NOT_READ_AGAIN }),
  };
}

const NOT_READ_AGAIN = 'The fields were saved, but the card could not be read again to verify them.';

function namedFields(stored: Readonly<Record<string, unknown>>, sent: SetFields['fields']) {
  const rows = rowsOfCard(stored);
  const named = sent.map(({ field, value }) => ({ field: findFieldRow(rows, field, 'This card').field, value }));
  // Compares the ids of the fields found, not the names sent, so two names that lead to the same
  // field are caught as well.
  if (new Set(named.map(({ field }) => field.id)).size === named.length) return named;
  throw new ToolRefusal('The same field was sent twice. Send each field once.');
}

async function writeValue({ properties }: BackendEntities, cardId: string, change: FieldChange): Promise<Outcome> {
  const { field, value, current, revision } = change;
  // An equal value is never sent, so its revision isn't used up and no conflict can arise from it.
  if (isSame(current, value)) return { ...change, state: 'unchanged' };
  const write = { entity: leadEntity(cardId), fieldId: field.id, value, expectedRevision: revision };
  try {
    // Each write gets an operation id of its own, and the revision read at the start lets the
    // backend notice a change made since.
    const { status } = fieldsOf(await properties.write({ ...write, operationId: randomId() }));
    return status === 'conflict' ? { ...change, state: 'failed', reason: CHANGED } : { ...change, state: 'saved' };
  } catch (failure) {
    // The failure itself is kept beside the reason: isLost inspects it, and failureOf may throw
    // it.
    return { ...change, state: 'failed', reason: reasonOf(failure), failure };
  }
}

const CHANGED = "The field changed while saving. Read the card's fields again and retry.";
const LOST = "The answer was lost, so it is not known whether this was saved. Read the card's fields to see.";

function reasonOf(failure: unknown): string {
  if (isNetworkLoss(failure)) return LOST;
  // A structured backend error has its own text; for others the text is taken from the message.
  // Where there is none, or it would show internals, a general sentence takes its place.
  const said = backendErrorData(failure) ? failureText(failure) : serverErrorText(messageOf(failure));
  return said === undefined || leaksInternalDetail(said) ? 'Quenvarlis refused this value.' : said;
}

const isLost = (outcome: Outcome) => outcome.state === 'failed' && isNetworkLoss(outcome.failure);

/** One that may have been written comes first: any other says that nothing was changed. */
function failureOf(failed: readonly Extract<Outcome, { state: 'failed' }>[]): unknown {
  // After a lost answer, the next choice is any failure that was thrown. If there were only
  // conflicts, none has a `failure`, and the refusal is built from the first reason.
  const first = failed.find(isLost) ?? failed.find(({ failure }) => failure !== undefined);
  return first?.failure ?? new ToolRefusal(failed[0]?.reason ?? CHANGED);
}

/** Undefined when the card can't be read now. */
async function readValues({ properties }: BackendEntities, cardId: string) {
  // The second handler covers only a failed read. Undefined then tells the caller that the saved
  // values can't be verified.
  return properties.readEntity(leadEntity(cardId)).then(storedValues, () => undefined);
}

/**
 * A removed value and one that was never set both read as null, so they compare as equal.
 */
const valueOf = ({ value, removed }: Readonly<Record<string, unknown>>) => (removed === true ? null : (value ?? null));

function isSame(one: unknown, other: unknown): boolean {
  // Values are compared by content, so lists and objects need not be the same instance. Two that
  // both count as empty are the same even if their JSON differs, so clearing an empty field writes
  // nothing.
  return canonicalJson(one) === canonicalJson(other) || (!hasPropertyValue(one) && !hasPropertyValue(other));
}
