/** What people call the fields of a flow that an action changes, and the values that it puts in them. */
import { fieldsOf, isRecord, listOf, textsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { wholeCharacters } from '@/domain/whole-characters';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { runAssistantRegistryAction } from '../actions/registry-runtime';
import { translateNow } from '../translate';
import { askName } from './entity-names';

interface NamedField {
  readonly id?: string;
  readonly label: string;
  readonly isPerson: boolean;
}

export interface FieldNames {
  readonly entity?: string | null;
  /** The label of each, with the value that it gets. Missing where one of them isn't known. */
  readonly fields?: readonly string[];
}

export async function changedFieldNames(actionId: string, input: UnknownRecord): Promise<FieldNames> {
  const isOfCard = actionId.startsWith('flow_cards.');
  const cardId = trimmedText(input['cardId'] ?? (isOfCard ? input['id'] : undefined));
  const flowId = trimmedText(input['flowId']) || flowOfCard(cardId);
  const entity = await askName(isOfCard ? 'flow_card' : 'flow', isOfCard ? cardId : flowId);
  const changes = Array.isArray(input['fields']) ? listOf(input['fields']).map(fieldsOf) : [{ field: input['field'] }];

  const matchedIn = (known: readonly NamedField[]) => {
    const fields = changes.map(({ field }) => known.find((each) => isMeant(each, trimmedText(field))));
    return fields.every((field) => field !== undefined) ? fields : undefined;
  };
  const isNew = actionId === 'flow_fields.create';
  const place = cardId ? { cardId } : flowId && { flowId };
  const matched =
    matchedIn(listedFields(flowId)) ?? (place && !isNew ? matchedIn(await askFields(actionId, place)) : undefined);
  if (!matched) return { entity };
  if (actionId !== 'flow_cards.set_fields') return { entity, fields: matched.map(({ label }) => label) };
  const values = changes.map(({ value }, index) => fieldValueText(value, matched[index]?.isPerson ?? false));
  return { entity, fields: matched.map(({ label }, index) => [label, values[index]].filter(Boolean).join(': ')) };
}

function isMeant({ id, label }: NamedField, wanted: string): boolean {
  return wanted !== '' && (id === wanted || label.trim().toLocaleLowerCase() === wanted.toLocaleLowerCase());
}

function flowOfCard(cardId: string): string {
  const { leads, archivedLeads } = useCrmStore.getState();
  return [...leads, ...archivedLeads].find(({ id }) => id === cardId)?.flowId ?? '';
}

function listedFields(flowId: string): readonly NamedField[] {
  const flow = useCrmStore.getState().flows.find(({ id }) => id === flowId);
  return (flow?.fields ?? []).flatMap(({ label, type }) => (label ? [{ label, isPerson: type === 'person' }] : []));
}

/** None when they can't be read now. */
async function askFields(actionId: string, place: UnknownRecord): Promise<readonly NamedField[]> {
  const list = actionId === 'flow_fields.restore' ? 'flow_fields.list_trashed' : 'flow_fields.get';
  const answer = await runAssistantRegistryAction(list, place).catch(() => undefined);
  const { fields } = fieldsOf(answer?.structuredContent?.['data']);
  return listOf(answer?.isError ? [] : fields)
    .map(fieldsOf)
    .map(({ id, label, kind }) => ({ id: trimmedText(id), label: trimmedText(label), isPerson: kind === 'person' }));
}

const LONGEST_VALUE = 40;

function fieldValueText(value: unknown, isPerson: boolean): string {
  const text = valueText(value, isPerson);
  if (text.length <= LONGEST_VALUE) return text;
  return `${wholeCharacters(text.slice(0, LONGEST_VALUE - 1)).trimEnd()}…`;
}

function valueText(value: unknown, isPerson: boolean): string {
  if (value === null || value === '') return translateNow('assistant.registry.fields.empty');
  if (isPerson && typeof value === 'string' && value.trim().toLowerCase() === 'me') {
    return translateNow('assistant.registry.fields.me');
  }
  if (typeof value === 'boolean') return translateNow(value ? 'propertyValue.yes' : 'propertyValue.no');
  if (typeof value === 'string' || typeof value === 'number') return String(value);
  if (isRecord(value) && typeof value['amount'] === 'number') {
    return [value['amount'], trimmedText(value['currency'])].filter((part) => part !== '').join(' ');
  }
  return textsOf(value).join(', ');
}
