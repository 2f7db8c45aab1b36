/**
 * Makes, changes, trashes and restores the fields of a flow. What a field is and how the flow shows it are two records, each with a
 * revision of its own. When only the first could be written, the answer says so: as a failure it would say that nothing changed.
 */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldFromFlowList, fieldsOf, PROPERTY_LIMITS, randomId } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { canonicalJson } from '../results/canonical-json';
import { isNetworkLoss } from '../results/connector-errors';
import { editTogether, retryConflicts } from '../results/edit-conflict';
import { ToolRefusal } from '../results/tool-refusal';
import {
  type FieldChoice,
  type FieldDefinition,
  fieldNameKey,
  type FieldRowInUse,
  type FieldUse,
  findFieldRow,
  flowFieldView,
  hasChoices,
  labelsOf,
  labelsOfChoices,
  readDefinition,
} from './field-rows';
import {
  findDefinition,
  flowAggregator,
  flowFields,
  flowFieldsToChange,
  type FlowTemplate,
  readTemplate,
  templateToChange,
  trashedFlowFields,
} from './flow-templates';

/**
 * Says that something was saved, not that it is what was asked for. Whoever spreads it adds
 * verified from what came back.
 */
const WRITTEN = { applied: true, persisted: true };
/**
 * For an answer where the definition was saved but the template could not be confirmed. It is
 * spread last, so that its verified wins.
 */
const HALF_WRITTEN = { ...WRITTEN, verified: false };

/**
 * These live in the flow's template, while name, kind, choices and currency live in the
 * definition. Which of the two records a change touches decides how a failure is told.
 */
type UseSettings = Pick<ActionInput<'flow_fields.update'>, 'visibility' | 'pinned' | 'required'>;
type KindSettings = Pick<ActionInput<'flow_fields.update'>, 'options' | 'currency'>;

// Making one

export async function createFlowField(entities: BackendEntities, input: ActionInput<'flow_fields.create'>) {
  const { flowId, kind, currency } = input;
  const label = requireLabel(input.label);
  requireSettingsOfKind(kind, input);
  const options = mergeFieldOptions([], input.options ?? []);
  // Made once, outside add, so that the key stays the same if add runs again. createDefinition
  // looks for this key when an answer is lost.
  const definition = { key: randomId(), label, kind, options, config: currency ? { currency } : {} };
  // Kept outside add for two reasons: a second run takes the definition that the first one made,
  // and the catch below knows what to put in the trash.
  let field: FieldDefinition | undefined;
  const add = async () => {
    // Read inside add, so that a repeated run checks names, limits and pins against the flow as it
    // is then, and writes with the revision that belongs to it.
    const { template, rows } = await flowFieldsToChange(entities, flowId);
    if (rows.some((row) => isCalled(row.field, label))) {
      throw new ToolRefusal(
        `This Flow already has a field named "${label}". Edit it with quenvarlis_update_flow_field.`,
      );
    }
    // Counts the uses in the template, not the rows. Fields in the trash keep their use there, so
    // they count as well.
    if (template.uses.length >= PROPERTY_LIMITS.fields) {
      throw new ToolRefusal(`A Flow holds at most ${PROPERTY_LIMITS.fields} fields.`);
    }
    // The new field goes last. Orders 0, 1 and 4 give 5, and a flow without fields gives -1 + 1 =
    // 0.
    const order = Math.max(-1, ...template.uses.map((use) => use.order)) + 1;
    // The empty fieldId holds the place until the definition exists. That lets the pins be checked
    // before anything is written.
    const atFirst = { fieldId: '', order, pinned: false, visibility: 'when_set', required: false } as const;
    const settings = withSettings(atFirst, input);
    requirePinsLeft([...template.uses, settings]);

    // The first write, after the checks above: on a first run, a refusal leaves nothing behind. A
    // run after a conflict skips it, or the flow would get a second definition of the same name.
    field ??= await createDefinition(entities, definition);
    const use = { ...settings, fieldId: field.id };
    await addToTemplate(entities, flowId, template, use);
    return { flowId, field: flowFieldView({ field, use }), ...WRITTEN, verified: true };
  };
  try {
    return await editTogether(flowId, add);
  } catch (failure) {
    // No flow would ever name it.
    if (field) await changeDefinition(entities, field, { deleted: true }).catch(() => undefined);
    // A failure of the clean-up is swallowed above, so the caller hears what really stopped the
    // field from being added.
    throw failure;
  }
}

async function createDefinition(entities: BackendEntities, definition: { readonly key: string }) {
  try {
    return readDefinition(fieldsOf(await entities.properties.createDefinition(definition)));
  } catch (failure) {
    // It may be there although the answer was lost, and no flow would ever name it.
    const made = isNetworkLoss(failure) && (await findDefinition(entities, definition.key).catch(() => undefined));
    // The random key was made for this one call, so a definition that has it must be the one just
    // sent. If the search finds nothing or fails too, the first failure is thrown.
    if (made) return made;
    throw failure;
  }
}

async function addToTemplate(
  entities: BackendEntities,
  flowId: string,
  template: FlowTemplate,
  use: FieldUse,
): Promise<void> {
  try {
    await writeTemplate(entities, flowId, template, [...template.uses, use]);
  } catch (failure) {
    // After a lost answer the write may or may not have happened, so the template is read again,
    // and the field being in it counts as success. Other failures are thrown without looking, and
    // so is the lost answer when this read fails.
    const now = isNetworkLoss(failure) ? await readTemplate(entities, flowId).catch(() => undefined) : undefined;
    if (!now?.uses.some(({ fieldId }) => fieldId === use.fieldId)) throw failure;
  }
}

// Changing one

export function updateFlowField(entities: BackendEntities, input: ActionInput<'flow_fields.update'>) {
  return editTogether(input.flowId, () => changeField(entities, input));
}

/**
 * Ends in one of four ways: nothing to change, template alone, definition alone, or both. All
 * refusals up to the first write leave the flow as it was. Once the definition is saved, trouble
 * with the template is no longer thrown but told in the answer.
 */
async function changeField(entities: BackendEntities, input: ActionInput<'flow_fields.update'>) {
  const { flowId } = input;
  const { template, rows } = await flowFieldsToChange(entities, flowId);
  const row = findFieldRow(rows, input.field, 'This Flow');
  const { id } = row.field;
  requireOwnField(flowId, row.field);
  // Judged by the kind the field will have: choices sent together with a change to select are
  // accepted, although the field has none yet.
  requireSettingsOfKind(input.kind ?? row.field.kind, input);
  requireFreeLabel(rows, row.field, input.label);
  const change = missingChange(row.field, input);
  const inFlow = new Set(rows.map(({ field }) => field.id));
  const uses = rearranged(template.uses, id, inFlow, input);
  // Both sides are sorted and then compared without their order numbers, so orders 0, 5, 9 equal
  // 0, 1, 2 while the sequence and the settings are the same. A mere renumbering is not worth a
  // write.
  const isRearranged = withoutOrder(uses) !== withoutOrder(template.uses.toSorted(byOrder));
  // Checked just when the template changes, so a flow that already has too many pins can still
  // have a field renamed.
  if (isRearranged) requirePinsLeft(uses);
  if (!change && !isRearranged) return { flowId, field: flowFieldView(row), ...UNCHANGED };

  const field = change ? await changeDefinition(entities, row.field, change) : row.field;
  // To verify, the same comparison is made again with the definition that the backend returned: if
  // nothing is missing from it, the change has arrived.
  const answer = (all: readonly FieldUse[]) => {
    const use = all.find(({ fieldId }) => fieldId === id);
    return { flowId, field: flowFieldView({ field, use }), ...WRITTEN, verified: !missingChange(field, input) };
  };
  if (!isRearranged) return answer(template.uses);
  // Nothing has been written yet, so a conflict or another failure may be thrown as it is.
  if (!change) {
    await writeTemplate(entities, flowId, template, uses);
    return answer(uses);
  }
  // The definition is saved by now, so changeField must not be run again as a whole. changeUses
  // reads the template anew and works the position out on that latest list.
  try {
    return answer(await changeUses(entities, flowId, (latest) => rearranged(latest, id, inFlow, input)));
  } catch {
    // Shows the uses as they were read before, since the new ones are not confirmed. A refusal for
    // too many pins on the latest template ends here too.
    return { ...answer(template.uses), verified: false, notice: halfSaved(field.label) };
  }
}

/** The part of the change that the field still lacks; undefined when it has all of it. */
function missingChange(field: FieldDefinition, input: ActionInput<'flow_fields.update'>): object | undefined {
  const { kind = field.kind, currency } = input;
  const label = input.label === undefined ? field.label : requireLabel(input.label);
  // Merged with the present choices, so that a name already there keeps its id. This stays
  // undefined when no choices were sent, which is not the same as an empty list.
  const options = input.options && mergeFieldOptions(field.options, input.options);
  const labels = options?.map((choice) => choice.label) ?? labelsOfChoices(field);
  // What was not sent counts as equal. Choices are compared by name and sequence: A, B against A,
  // B is no change, B, A is one.
  const isSame =
    label === field.label &&
    kind === field.kind &&
    (currency === undefined || currency === field.config.currency) &&
    canonicalJson(labels) === canonicalJson(labelsOfChoices(field));
  if (isSame) return undefined;
  // Holds the parts to be sent. The currency goes in with the rest of the config, since config is
  // sent as one value and its other entries would otherwise be missing from it.
  return {
    ...(label !== field.label && { label }),
    ...(kind !== field.kind && { kind }),
    ...(currency !== undefined && { config: { ...field.config, currency } }),
    ...(options && { options }),
  };
}

const UNCHANGED = { applied: false, persisted: false, verified: true, unchanged: true };

const halfSaved = (label: string) =>
  `The name, type, choices and currency of "${label}" were saved. How the Flow shows it (visibility, pin, required, position) could not be confirmed. Read the fields with quenvarlis_get_flow_fields, and send only what is still missing.`;

async function changeDefinition(
  { properties }: BackendEntities,
  { id, revision }: FieldDefinition,
  changes: object,
): Promise<FieldDefinition> {
  // The revision is that of the definition as it was read, so the backend can tell whether someone
  // changed it in between. Trashing and restoring go this way as well, as a change of deleted.
  const change = { fieldId: id, expectedRevision: revision, ...changes };
  return readDefinition(fieldsOf(await properties.updateDefinition(change)));
}

function writeTemplate(
  { properties }: BackendEntities,
  flowId: string,
  { revision }: FlowTemplate,
  uses: readonly FieldUse[],
): Promise<unknown> {
  // Sends the whole list rather than the difference. The list must therefore come from the same
  // read as the revision.
  return properties.setTemplate(flowAggregator(flowId), uses, revision);
}

/** Changes how the flow shows its fields, whatever else changes there. */
function changeUses(
  entities: BackendEntities,
  flowId: string,
  change: (uses: readonly FieldUse[]) => readonly FieldUse[],
): Promise<readonly FieldUse[]> {
  // The template is read and the change applied afresh in every try, so change must work from the
  // uses it is given and not from an earlier copy.
  return retryConflicts(async () => {
    const template = await templateToChange(entities, flowId);
    const uses = change(template.uses);
    // Checked again here because someone else may have pinned a field since the caller's own
    // check.
    requirePinsLeft(uses);
    await writeTemplate(entities, flowId, template, uses);
    return uses;
  });
}

/** With a position, the field goes before the one that has it now. Fields in the trash keep their places. */
function rearranged(
  uses: readonly FieldUse[],
  fieldId: string,
  inFlow: ReadonlySet<string>,
  { position, ...settings }: UseSettings & { readonly position?: number | undefined },
): readonly FieldUse[] {
  // Both map and toSorted make new arrays, so the template that was read stays as it was and can
  // be compared with the result.
  const sorted = uses.map((use) => (use.fieldId === fieldId ? withSettings(use, settings) : use)).toSorted(byOrder);
  if (position === undefined) return sorted;
  const shown = sorted.filter((use) => inFlow.has(use.fieldId));
  const moved = shown.filter((use) => use.fieldId === fieldId);
  const others = shown.filter((use) => use.fieldId !== fieldId);
  // Positions count from 1 and leave out the trash. A position past the end puts the field last.
  const inNewOrder = others.toSpliced(position - 1, 0, ...moved).values();
  // Places of shown fields are filled from the new order, and the others stay put. With A, T, B,
  // C, where T is in the trash, moving C to position 1 gives C, T, A, B, numbered 0 to 3.
  return sorted.map((use, order) => ({ ...(inFlow.has(use.fieldId) ? (inNewOrder.next().value ?? use) : use), order }));
}

const byOrder = (a: FieldUse, b: FieldUse) => a.order - b.order;
const withoutOrder = (uses: readonly FieldUse[]) => canonicalJson(uses.map((use) => ({ ...use, order: 0 })));

/**
 * Undefined leaves a setting alone, while false is a value: pinned false takes the pin away.
 */
function withSettings(use: FieldUse, { visibility, pinned, required }: UseSettings): FieldUse {
  return {
    ...use,
    ...(visibility !== undefined && { visibility }),
    ...(pinned !== undefined && { pinned }),
    ...(required !== undefined && { required }),
  };
}

// The trash

export async function listTrashedFlowFields(entities: BackendEntities, flowId: string) {
  return { flowId, fields: (await trashedFlowFields(entities, flowId)).map(flowFieldView) };
}

export async function trashFlowField(entities: BackendEntities, { flowId, field }: ActionInput<'flow_fields.trash'>) {
  // The row is handed out with the trashed definition because its use, as it was before, decides
  // whether a pin must still be freed.
  const { row, trashed } = await editTogether(flowId, async () => {
    const { rows } = await flowFieldsToChange(entities, flowId);
    const found = findFieldRow(rows, field, 'This Flow');
    requireOwnField(flowId, found.field);
    return { row: found, trashed: await changeDefinition(entities, found.field, { deleted: true }) };
  });
  const answer = { flowId, field: flowFieldView({ field: trashed, use: { ...row.use, pinned: false } }), ...WRITTEN };
  // Without a pin the template needs no write. The use stays in it, and so the field keeps its
  // place for a restore.
  if (!row.use.pinned) return { ...answer, verified: trashed.isInTrash };
  try {
    // The pin is freed after the field went to the trash, and the use itself stays. A pin left
    // there would still be counted by requirePinsLeft, although no one sees the field.
    await changeUses(entities, flowId, (uses) =>
      uses.map((use) => (use.fieldId === trashed.id ? { ...use, pinned: false } : use)),
    );
    return { ...answer, verified: trashed.isInTrash };
  } catch {
    // The field is in the trash already, so this is no failure. It is shown with its old use, pin
    // included, because that is what may still be there.
    return {
      ...answer,
      field: flowFieldView({ field: trashed, use: row.use }),
      ...HALF_WRITTEN,
      notice: stillPinned(trashed.label),
    };
  }
}

const stillPinned = (label: string) =>
  `"${label}" went to Trash, but it may still hold one of the pins of this Flow. To free the pin, restore it with quenvarlis_restore_flow_field, unpin it with quenvarlis_update_flow_field and send it to Trash again.`;

export async function restoreFlowField(
  entities: BackendEntities,
  { flowId, field }: ActionInput<'flow_fields.restore'>,
) {
  const [trashed, living] = await Promise.all([trashedFlowFields(entities, flowId), flowFields(entities, flowId)]);
  const { field: found, use } = findTrashed(trashed, field.trim());
  // The name may have been given to another field while this one was in the trash, and two living
  // fields of one name could not be told apart by it.
  if (living.some((row) => isCalled(row.field, found.label))) {
    throw new ToolRefusal(
      `This Flow already has a field named "${found.label}". Rename that one with quenvarlis_update_flow_field before restoring this one.`,
    );
  }
  const restored = await changeDefinition(entities, found, { deleted: false });
  return { flowId, field: flowFieldView({ field: restored, use }), ...WRITTEN, verified: !restored.isInTrash };
}

function findTrashed(rows: readonly FieldRowInUse[], reference: string): FieldRowInUse {
  if (rows.length === 0) throw new ToolRefusal('This Flow has no fields in Trash.');
  const byId = rows.find(({ field }) => field.id === reference);
  // An id wins over names. Several fields in the trash may share a name, and then the refusal
  // below asks for the id instead of picking one.
  const named = byId ? [byId] : rows.filter(({ field }) => isCalled(field, reference));
  const [row] = named;
  if (named.length > 1) {
    throw new ToolRefusal(
      `This Flow has ${named.length} fields named "${reference}" in Trash. Use the field ID from quenvarlis_list_trashed_flow_fields.`,
    );
  }
  if (row) return row;
  throw new ToolRefusal(`This Flow has no field "${reference}" in Trash. In Trash: ${labelsOf(rows)}.`);
}

// What is refused

const isCalled = ({ label }: FieldDefinition, name: string) => fieldNameKey(label) === fieldNameKey(name);

function requireLabel(given: string): string {
  const label = given.trim();
  if (!label) throw new ToolRefusal('A field needs a name that the user can read.');
  return label;
}

/** A field may change the letter case of its own name. */
function requireFreeLabel(rows: readonly FieldRowInUse[], field: FieldDefinition, label = field.label): void {
  // The field is itself among the rows, so its own name must be let through first. Without a new
  // label the default is that name, and nothing is refused.
  if (isCalled(field, label) || !rows.some((other) => isCalled(other.field, label))) return;
  throw new ToolRefusal(`This Flow already has a field named "${label.trim()}".`);
}

function requireSettingsOfKind(kind: FieldDefinition['kind'], { options, currency }: KindSettings): void {
  // An empty list counts as sent choices, so it is refused for a kind without them as well.
  if (options && !hasChoices(kind)) throw new ToolRefusal('Only select and multi fields have choices.');
  if (currency && kind !== 'currency') throw new ToolRefusal('Only currency fields have a currency.');
}

function requirePinsLeft(uses: readonly FieldUse[]): void {
  // Exactly the limit is allowed. Callers pass the list as it would be after the change, not as it
  // is now.
  if (uses.filter(({ pinned }) => pinned).length <= PROPERTY_LIMITS.pins) return;
  throw new ToolRefusal(
    `A Flow pins at most ${PROPERTY_LIMITS.pins} fields to its board card. Unpin one first with quenvarlis_update_flow_field.`,
  );
}

/** Where the cards come from is one of their own columns, although the flow lists it with its fields. */
function requireOwnField(flowId: string, { key, label }: FieldDefinition): void {
  // Compared by the key that the source column has in this flow, not by its label, so a field that
  // a user happens to call "source" can still be edited.
  if (key !== fieldFromFlowList(flowId, { key: 'source' }).key) return;
  throw new ToolRefusal(`"${label}" is the source column of this Flow and is not edited as a field.`);
}

// Choices

/** The choices of these names, in this order. One that was there keeps its id, and with it the cards that have it. */
function mergeFieldOptions(existing: readonly FieldChoice[], given: readonly string[]): readonly FieldChoice[] {
  // Blank names are dropped before the comparison, so two empty entries are not taken for doubles.
  const names = given.map((name) => name.trim()).filter(Boolean);
  if (new Set(names.map(fieldNameKey)).size < names.length) {
    throw new ToolRefusal('Two choices have the same name.');
  }
  return names.map((label) => {
    const known = existing.filter((choice) => fieldNameKey(choice.label) === fieldNameKey(label));
    // When a retired choice and a living one share the name, the living one is taken. If there is
    // just a retired one, it comes back with its old id and the new spelling.
    const choice = known.find(({ retired }) => retired !== true) ?? known[0];
    return choice ? { ...choice, label, retired: false } : { id: `option:${randomId()}`, label };
  });
}
