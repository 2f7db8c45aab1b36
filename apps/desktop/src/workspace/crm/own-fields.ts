/**
 * The fields that only one flow has. Their values are kept as those of all custom fields, and a card shows them as texts, numbers and
 * answers. What people type into them is read here.
 */
import {
  fieldFromFlowList,
  keyInFlowList,
  type PropertyField,
  type PropertyValue,
  validatePropertyValue,
} from '@quenvarlis/api-client';
import { fieldsOf, listOf, type UnknownRecord } from '@/domain/unknown-value';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { formatLocaleNumber, parseLocaleNumber } from '@/foundation/i18n/number-date-labels';
import { translateNow } from '@/workspace/translate';
import { FIELD_ISSUE_KEYS } from './field-issue-texts';
import type { CustomFieldValue } from './field-configs';
import type { CrmFlow, CrmLead } from './flow-records';

export function ownFieldOf({ flowId }: CrmLead, flow: CrmFlow | undefined, key: string) {
  return fieldFromFlowList(flowId, flow?.fields.find((field) => field.key === key) ?? { key });
}

/** The value in its stored form. Throws what is wrong with it, in the language of the app. */
export function readOwnField(field: PropertyField, written: unknown): PropertyValue | null {
  const { value, issue } = validatePropertyValue(field, isAmount(field) ? typedNumber(written) : written);
  if (issue === null) return value;
  const key = FIELD_ISSUE_KEYS.get(issue);
  throw new PersonFacingError(key ? translateNow(key) : issue);
}

const isAmount = ({ kind }: PropertyField) => kind === 'number' || kind === 'percent' || kind === 'currency';

/** "1,234" and "1.234" are both a thousand and more for whoever types them. What is no number is left to be refused. */
function typedNumber(written: unknown): unknown {
  return parseLocaleNumber(written) ?? written;
}

/** A value as people read it and can type it again. What they couldn't type is shown as it is stored. */
export function fieldText(field: PropertyField, value: unknown, language: string): string {
  if (value === null || value === undefined) return '';
  const { amount = value } = fieldsOf(value);
  if (typeof amount === 'number') return formatLocaleNumber(amount, language);
  const written = plainText(field, value);
  const stored = typeof value === 'string' ? value : JSON.stringify(value);
  return JSON.stringify(validatePropertyValue(field, written).value) === JSON.stringify(value) ? written : stored;
}

function plainText({ options }: PropertyField, value: unknown): string {
  const { date, instant, text, unresolved } = fieldsOf(value);
  const names = listOf(unresolved ?? value).map((name) => options.find(({ id }) => id === name)?.label ?? name);
  if (names.length > 0) return names.join(', ');
  return String(date ?? instant ?? text ?? options.find(({ id }) => id === value)?.label ?? value);
}

/** A card's fields once a wanted value, with the definition that came along, stands among them. */
export function withOwnField(
  fields: readonly CustomFieldValue[],
  definition: unknown,
  value: unknown,
): readonly CustomFieldValue[] {
  const key = keyInFlowList(fieldsOf(definition)['key']);
  if (key === undefined) return fields;
  const others = fields.filter((field) => field.key !== key);
  return value === null ? others : [...others, { key, value: shownValue(fieldsOf(definition), value) }];
}

function shownValue({ kind, options }: UnknownRecord, value: unknown): CustomFieldValue['value'] {
  const labelOf = (id: unknown) => {
    const option = Array.isArray(options) ? options.map(fieldsOf).find((one) => one['id'] === id) : undefined;
    return option?.['label'] ?? id;
  };
  if (kind === 'select') return String(labelOf(value));
  if (kind === 'multi' && Array.isArray(value)) return JSON.stringify(value.map(labelOf));
  return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
    ? value
    : JSON.stringify(value);
}
