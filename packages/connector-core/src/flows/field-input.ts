/**
 * Turns what a model sends for a field into the form that is stored. What can't be taken for sure is refused with words that show
 * how to write it: a wrong guess would stand on the person's card.
 */
import { fieldsOf, isRecord, type PropertyFieldKind, randomId, validatePropertyValue } from '@quenvarlis/api-client';
import { recordsOf } from '../entities/entity-rows';
import { textOf } from '../record-values';
import { ToolRefusal } from '../results/tool-refusal';
import { choicesOf, type FieldDefinition, fieldNameKey, hasChoices, labelsOfChoices } from './field-rows';
import { isAnotherAccount, type ValueContext } from './shown-values';

/** Null empties the field. `current` is what the card holds now. */
export function coerceFieldInput(
  field: FieldDefinition,
  input: unknown,
  context: ValueContext,
  current: unknown,
): unknown {
  // Comes before anything that depends on the kind, so files can be emptied too. Zero and false
  // are values and go on.
  if (input == null || input === '') return null;
  // A retired choice can't be set, but whoever sends back what the card holds changes nothing.
  const held = Array.isArray(current) ? current : [current];
  // A multi field holds an array of ids and a select a single one, hence the wrapping above. With
  // 'c' retired, it stays among the options only for a card that holds 'c'.
  const options = field.options.filter(({ id, retired }) => retired !== true || held.includes(id));
  // Two steps: `readInput` brings the input into the shape of its kind and may refuse it itself,
  // then the check judges the result. What is stored is the value that the check gives back, not
  // the one that went in.
  const { value, issue } = validatePropertyValue({ ...field, options }, readInput(field, input, context, current));
  if (issue === null) return value;
  throw new ToolRefusal(howToWrite(field, issue));
}

/**
 * Dates, booleans and relations have no case here and reach the check as they were sent.
 */
function readInput(field: FieldDefinition, input: unknown, context: ValueContext, current: unknown): unknown {
  const { kind, label } = field;
  switch (kind) {
    case 'file':
      throw new ToolRefusal(`"${label}" holds files. The user attaches them on the card in the Quenvarlis app.`);
    case 'text':
    case 'textarea':
    case 'tel':
    case 'email':
      // A phone number often arrives as a number: 600112233 becomes "600112233". Lists and objects
      // are left as they are for the check.
      return typeof input === 'number' || typeof input === 'boolean' ? String(input) : input;
    case 'number':
    case 'percent':
      return requireNumber(field, input);
    case 'currency':
      return requireAmount(field, input);
    case 'person':
      return readPerson(field, input, context);
    case 'tags':
      return readTags(field, input, context);
    case 'checklist':
      return readTicks(field, input, current);
    case 'select':
      return choiceId(field, input);
    case 'multi':
      // A single choice counts as a list of one, so "High" is read like ["High"].
      return (Array.isArray(input) ? input : [input]).map((one: unknown) => choiceId(field, one));
    default:
      return input;
  }
}

/** "1,500" is a thousand and more to some people, and less than two to others. */
function requireNumber({ label }: FieldDefinition, input: unknown): unknown {
  // Any text is refused, even "1500", so that no separator ever has to be interpreted. Other types
  // are left to the check.
  if (typeof input !== 'string') return input;
  throw new ToolRefusal(`"${label}" takes a number, not text. Send 1500, not "1,500".`);
}

function requireAmount(field: FieldDefinition, input: unknown): unknown {
  if (!isRecord(input)) return requireNumber(field, input);
  // The field's own currency steps in when none is sent: { amount: 9 } in a field set to MXN
  // becomes 9 MXN. A bare number doesn't get this far and goes to the check without a currency.
  const { amount, currency = field.config.currency ?? null } = input;
  return { amount: requireNumber(field, amount), currency };
}

function readPerson({ label }: FieldDefinition, input: unknown, { me }: ValueContext): unknown {
  if (typeof input !== 'string') {
    throw new ToolRefusal(`"${label}" takes "me" for the user's own account, or a person's name.`);
  }
  // Must come before names are accepted. The words that stand for another account would otherwise
  // be stored as the name of a person.
  if (isAnotherAccount(input)) {
    throw new ToolRefusal(
      `"${label}" already holds another account. Leave it out to keep it, or pass a person's name to replace it.`,
    );
  }
  if (fieldNameKey(input) !== 'me') return { text: input.trim() };
  // Without a known account, "me" is refused rather than kept as a name, since it would mean
  // nobody in particular on the card.
  if (me !== null) return { userId: me };
  throw new ToolRefusal("Quenvarlis could not tell which account is the user's own. Pass the person's name instead.");
}

function readTags({ label }: FieldDefinition, input: unknown, { tagNames }: ValueContext): unknown {
  // Turned round to lead from name to id, under the same key that is used for the input, so " RAIN
  // " finds "Rain". An id is tried only after the name.
  const idOf = new Map([...tagNames].map(([id, name]) => [fieldNameKey(name), id]));
  const given: unknown[] = Array.isArray(input) ? input : [input];
  const found = given.map((tag) => {
    // Leaves undefined in its place, because `found` and `given` are compared by position below.
    if (typeof tag !== 'string') return undefined;
    return idOf.get(fieldNameKey(tag)) ?? (tagNames.has(tag) ? tag : undefined);
  });
  const unknown = given.filter((_, place) => found[place] === undefined);
  // Either all tags are known or none is written. Two ways of naming one tag give one id: "Rain",
  // "t2" and " RAIN " become t1 and t2.
  if (unknown.length === 0) return { ids: [...new Set(found)], unresolved: [] };
  const names = unknown.map((tag) => (typeof tag === 'string' ? tag : JSON.stringify(tag))).join(', ');
  throw new ToolRefusal(
    `"${label}" takes existing tags. Not found: ${names}. Create them with quenvarlis_create_tag first.`,
  );
}

/** A tick with the same text goes on being the same one, for whoever looks at the card now. */
function readTicks({ label }: FieldDefinition, input: unknown, current: unknown): unknown {
  if (!Array.isArray(input)) throw new ToolRefusal(`"${label}" takes an array of items.`);
  // The ticks whose ids are still to be given out. It is a list of its own, so taking from it
  // leaves `current` untouched.
  const left = recordsOf(current).map(({ id, text }) => ({ id: textOf(id), text }));
  const idFor = (text: string) => {
    const place = left.findIndex((tick) => tick.text === text && tick.id !== '');
    // Taking the tick out keeps two items with the same text from sharing an id. The first item
    // gets the first tick, and once none is left, a new id is made.
    return place < 0 ? randomId() : left.splice(place, 1)[0]?.id;
  };
  return input.map((item: unknown) => {
    const text = typeof item === 'string' ? item : textOf(fieldsOf(item)['text']);
    if (typeof item !== 'string' && !isRecord(item)) return item;
    // The old state is not carried over: a tick that should stay checked has to be sent with
    // `checked: true`.
    return { id: idFor(text), text, checked: fieldsOf(item)['checked'] === true };
  });
}

/** The id of the choice with this name. An unknown name stays, for the check to refuse it. */
function choiceId(field: FieldDefinition, input: unknown): unknown {
  if (typeof input !== 'string') return input;
  const choices = choicesOf(field);
  const exact = choices.filter(({ label }) => label === input);
  // Exact names go first, so "Twin" is found beside "twin". Without an exact match, case and outer
  // spaces are ignored, and more than one hit is refused below.
  const named = exact.length > 0 ? exact : choices.filter(({ label }) => fieldNameKey(label) === fieldNameKey(input));
  if (named.length > 1) {
    throw new ToolRefusal(
      `"${field.label}" has ${named.length} choices named "${named[0]?.label}". The user can rename one on the card in the Quenvarlis app.`,
    );
  }
  return named[0]?.id ?? input;
}

function howToWrite(field: FieldDefinition, issue: string): string {
  const { label, kind, config } = field;
  // Retired choices are missing from this list, as they can't be newly set.
  if (hasChoices(kind)) {
    const choices = labelsOfChoices(field).join(', ') || 'none yet';
    return `"${label}" has no such choice. Its choices are: ${choices}. Add one with quenvarlis_update_flow_field.`;
  }
  if (kind !== 'date') return `"${label}" (${kind}) does not accept that value: ${issue}. Send ${EXAMPLES.get(kind)}.`;
  return config.dateMode === 'instant'
    ? `"${label}" takes a date as YYYY-MM-DD with a time and time zone, such as 2026-01-31T15:00:00Z.`
    : `"${label}" takes a date as YYYY-MM-DD.`;
}

/**
 * Files, people and tags are refused in their own readers, dates and choices above, so they have
 * no entry. A kind that comes to use the general wording needs one, or the sentence would end in
 * "undefined".
 */
const EXAMPLES: ReadonlyMap<PropertyFieldKind, string> = new Map([
  ['text', 'a text'],
  ['textarea', 'a text'],
  ['tel', 'a text such as "+34 600 112 233"'],
  ['email', 'a text such as "ana@example.org"'],
  ['number', 'a number such as 1500'],
  ['percent', 'a number such as 45'],
  ['currency', 'a number such as 1500, or { "amount": 1500, "currency": "USD" }'],
  ['boolean', 'true or false'],
  ['checklist', 'an array such as ["Call", { "text": "Pay", "checked": true }]'],
  ['relation', 'an array such as [{ "type": "note", "id": "<id of a note>" }]'],
]);
