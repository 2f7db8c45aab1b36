/**
 * What may change on a Flow card, for one card or for up to a hundred. A bulk update takes `ids` with one shared patch,
 * or `items` with a patch each; its schema can't say that, so whoever runs it calls `parseBulkCardUpdate` before the
 * first write, and a bad batch then writes nothing.
 */
import { idString } from './define';
import { type JsonSchema, list, nullable, number, object, oneOfWords, text } from './json-schema';

/**
 * Shared by `generatedAt` and `expectedCloseDate`, so both can be cleared with null.
 */
const isoDate = nullable(text(0, 64, 'ISO-8601 date string.'), 'ISO-8601 string or null to clear.');

/**
 * A value may be empty, but a key needs at least one character.
 */
export const cardCustomFieldSchema = object({ key: text(1, 200), value: text(0, 10_000) }, ['key', 'value']);

/**
 * Both update schemas and the runtime list of known names are built from this table, so a field
 * added here is opened to single and bulk updates at once.
 */
export const flowCardPatchFields = {
  trackingStatus: oneOfWords(
    ['active', 'paused', 'completed'],
    'Follow-up lifecycle. Does not delete the affair or its tasks.',
  ),
  nextStepTaskId: nullable(
    text(1, 200),
    'Explicit next step. Must be a pending task linked to this card. Null clears the designation.',
  ),
  name: text(1, 500, 'Card title or contact name.'),
  company: text(0, 500),
  phone: text(0, 100),
  country: text(0, 100),
  email: text(0, 320),
  address: text(0, 1000),
  note: text(0, 2_000_000),
  stage: text(1, 200, 'Stage ID within the Flow.'),
  flowId: text(1, 200, 'Flow ID.'),
  expectedRevenue: number({ minimum: 0 }),
  currency: text(0, 16),
  revenueKind: oneOfWords(['one_time', 'recurring']),
  billingCadence: oneOfWords(['weekly', 'biweekly', 'monthly', 'quarterly', 'annual']),
  probability: nullable(number({ minimum: 0, maximum: 100 })),
  generatedAt: isoDate,
  expectedCloseDate: isoDate,
  tags: list(text(0, 100), 0, 12),
  source: text(0, 200),
  lostReason: text(0, 1000),
  orderIndex: number(),
  customFields: list(
    cardCustomFieldSchema,
    0,
    100,
    'Full replacement of the card custom-field values (not a merge). Each item is { key, value }.',
  ),
  cover: nullable(text(0, 2000)),
  icon: nullable(text(0, 200)),
};

/**
 * Taken from the table, so the names that the runtime check knows can't drift from the schema.
 * Frozen because callers share the one array.
 */
export const FLOW_CARD_PATCH_KEYS: readonly string[] = Object.freeze(Object.keys(flowCardPatchFields));

/**
 * No single field is required, so `minProperties` is what rules out an empty patch;
 * `assertFlowCardPatch` repeats that rule at runtime.
 */
export const flowCardPatchSchema = {
  ...object(
    flowCardPatchFields,
    [],
    'Partial Flow card patch. Only supplied fields change. customFields replaces the full array.',
  ),
  minProperties: 1,
};

/**
 * The fields sit beside `id`, not under a `patch`. They are spread after it, so a patch field
 * named `id` would replace the card's own.
 */
export const flowCardUpdateSchema = object(
  { id: idString('Flow card ID.'), ...flowCardPatchFields },
  ['id'],
  'Update a Flow card. Only supplied fields change. customFields is a full array replacement, not a merge. generatedAt and expectedCloseDate accept ISO-8601 strings or null.',
);

/**
 * Bounds both lists in the schema and the runtime count. The description below spells out "Max 100
 * cards" and has to be changed by hand.
 */
const MOST_CARDS = 100;

/**
 * Nothing is required at the top, because each of the three fields is absent from one of the
 * modalities.
 */
export const bulkCardUpdateSchema = object(
  {
    ids: list(idString(), 1, MOST_CARDS, 'Card IDs for the shared-patch modality.'),
    patch: flowCardPatchSchema,
    items: list(
      object({ id: idString(), patch: flowCardPatchSchema }, ['id', 'patch']),
      1,
      MOST_CARDS,
      'Per-card patches modality.',
    ),
  },
  [],
  'Exactly one modality is required at runtime: { ids, patch } or { items }. Max 100 cards. The server rejects mixed or empty modalities before any write.',
);

/**
 * All six fields are required, so a run without failures still reports its empty lists.
 */
export const bulkCardUpdateOutput: JsonSchema = object(
  {
    data: object(
      {
        total: number(),
        succeeded: number(),
        failedCount: number(),
        updated: list(text()),
        failed: list(object({ id: text(), code: text(), message: text() })),
        skipped: list(object({ id: text(), reason: text() })),
      },
      ['total', 'succeeded', 'failedCount', 'updated', 'failed', 'skipped'],
    ),
  },
  ['data'],
);

type Patch = Readonly<Record<string, unknown>>;

/**
 * Testing `modality` narrows the type, so a caller reaches either the shared `patch` or the
 * `items`, not both.
 */
export type BulkCardUpdate =
  | { readonly modality: 'shared'; readonly ids: readonly string[]; readonly patch: Patch }
  | { readonly modality: 'items'; readonly items: readonly { readonly id: string; readonly patch: Patch }[] };

/**
 * Throws at the first broken rule and returns only once the whole batch has passed. The input is
 * not changed, and the patches in the result are the same objects that came in.
 */
export function parseBulkCardUpdate(input: Readonly<Record<string, unknown>>): BulkCardUpdate {
  // `request_id` is let through here because writes carry one, but it is left out of the result.
  refuseOtherKeys(input, ['ids', 'patch', 'items', 'request_id'], 'Unknown bulk update field');
  const { ids, items, patch } = input;
  // Equal when both are lists or neither is: `{ ids: 'a', patch }` gives false on both sides and
  // is refused just like `{}`.
  if (Array.isArray(ids) === Array.isArray(items)) throw new Error('Provide exactly one of ids+patch or items');

  if (Array.isArray(ids)) {
    if (!isRecord(patch)) throw new Error('ids modality requires a patch object');
    assertFlowCardPatch(patch);
    // Counted after the patch is checked, so 101 ids with an empty patch are told about the patch.
    assertCardCount(ids.length);
    // Turns a numeric id such as 7 into '7'. Order and duplicates stay as given.
    return { modality: 'shared', ids: ids.map(String), patch };
  }
  // The loose comparison treats `patch: null` as absent.
  if (patch != null) throw new Error('items modality must not include a shared patch');
  // The test above leaves only a list here; the empty fallback serves the type checker.
  const cards: readonly unknown[] = Array.isArray(items) ? items : [];
  assertCardCount(cards.length);
  // One bad entry throws out of the `map`, so no part of the batch is returned.
  return { modality: 'items', items: cards.map(parseItem) };
}

/** Looks at the names alone: the values are the schema's. */
export function assertFlowCardPatch(patch: Patch): void {
  // An empty patch has no unknown name either, so the check below would let it pass.
  if (Object.keys(patch).length === 0) throw new Error('Flow card patch must include at least one field');
  refuseOtherKeys(patch, FLOW_CARD_PATCH_KEYS, 'Unknown flow card patch field');
}

/**
 * Stricter on ids than the shared form: a number is refused here, not converted.
 */
function parseItem(item: unknown): { id: string; patch: Patch } {
  if (!isRecord(item)) throw new Error('Each items entry must be an object with id and patch');
  refuseOtherKeys(item, ['id', 'patch'], 'Unknown bulk item field');
  const { id, patch } = item;
  if (typeof id !== 'string' || id === '') throw new Error('Each items entry requires a string id');
  if (!isRecord(patch)) throw new Error('Each items entry requires a patch object');
  assertFlowCardPatch(patch);
  return { id, patch };
}

/**
 * Names are compared with a list, not looked up on an object, so an inherited name such as
 * `constructor` counts as unknown. Only the first stranger is reported.
 */
function refuseOtherKeys(value: Patch, known: readonly string[], complaint: string): void {
  const other = Object.keys(value).find((key) => !known.includes(key));
  if (other !== undefined) throw new Error(`${complaint}: ${other}`);
}

function assertCardCount(count: number): void {
  if (count < 1 || count > MOST_CARDS) throw new Error(`Bulk update accepts 1 to ${MOST_CARDS} cards`);
}

/**
 * `typeof` also says 'object' for null and for arrays, hence the two further tests.
 */
function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
