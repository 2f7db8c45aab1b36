/** Which custom fields of a note, a task or a card are shown, in what order, and which of them stand in front. */
import { hasPropertyValue, type PropertyFieldKind } from '@quenvarlis/api-client';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';

interface Definition {
  readonly id: string;
  readonly deletedAt: number | null;
}

interface Value {
  readonly fieldId: string;
  readonly value: unknown;
  readonly removed: boolean;
  /** What is wrong with the value. */
  readonly issue?: string | null;
}

/** How one entity uses a field. */
interface Use {
  readonly fieldId: string;
  readonly order: number;
  readonly pinned: boolean;
  readonly visibility: 'when_set' | 'always' | 'never';
  readonly required?: boolean;
}

interface EntityProperties<D extends Definition, V extends Value, U extends Use> {
  readonly definitions: readonly D[];
  readonly values: readonly V[];
  readonly uses: readonly U[];
  readonly system?: unknown;
}

export interface VisibleProperty<D, V, U> {
  readonly definition: D;
  readonly value: V | null;
  readonly use: U | Use;
}

interface VisibilityOptions {
  readonly showHidden?: boolean;
  readonly showPinned?: boolean;
  readonly maxPins?: number;
}

const MOST_PINS = 3;

export function visibleEntityProperties<D extends Definition, V extends Value, U extends Use>(
  { definitions, values, uses, system }: EntityProperties<D, V, U>,
  { showHidden = false, showPinned = false, maxPins = 2 }: VisibilityOptions = {},
) {
  const removed = new Set(values.filter((value) => value.removed).map(({ fieldId }) => fieldId));
  const valueOf = new Map(values.filter((value) => !value.removed).map((value) => [value.fieldId, value]));
  const useOf = new Map(uses.map((use) => [use.fieldId, use]));
  const rows = definitions
    .filter(({ id, deletedAt }) => deletedAt === null && !removed.has(id))
    .map((definition): VisibleProperty<D, V, U> => {
      const { id } = definition;
      const unused: Use = { fieldId: id, order: Infinity, pinned: false, visibility: 'when_set' };
      return { definition, value: valueOf.get(id) ?? null, use: useOf.get(id) ?? unused };
    })
    .toSorted((a, b) => compareOrders(a.use.order, b.use.order) || a.definition.id.localeCompare(b.definition.id));

  const fields = rows.filter(({ value, use: { visibility, pinned, required } }) => {
    if (showHidden || value?.issue || required || visibility === 'always') return true;
    if (visibility === 'never') return false;
    return (showPinned && pinned) || hasPropertyValue(value?.value ?? null);
  });
  const pins = Math.min(MOST_PINS, Math.max(0, maxPins));
  return {
    fields,
    pinned: fields.filter(({ use }) => use.pinned).slice(0, pins),
    total: rows.filter(({ value }) => value !== null).length,
    system,
  };
}

/** Two fields without an order are equal; their difference would be no number. */
function compareOrders(a: number, b: number): number {
  return a === b ? 0 : a - b;
}

interface FieldKindMeta {
  readonly labelKey: TextKey;
  /** Its name in the icon font. */
  readonly icon: string;
}

/** How each kind of field is called and drawn. For the screen where fields are made. */
export const FIELD_KIND_META: Readonly<Record<PropertyFieldKind, FieldKindMeta>> = {
  text: { labelKey: 'fieldKind.text', icon: 'subject' },
  textarea: { labelKey: 'fieldKind.textarea', icon: 'notes' },
  tel: { labelKey: 'fieldKind.tel', icon: 'call' },
  email: { labelKey: 'fieldKind.email', icon: 'mail' },
  number: { labelKey: 'fieldKind.number', icon: 'tag' },
  percent: { labelKey: 'fieldKind.percent', icon: 'percent' },
  currency: { labelKey: 'fieldKind.currency', icon: 'payments' },
  date: { labelKey: 'fieldKind.date', icon: 'calendar_today' },
  person: { labelKey: 'fieldKind.person', icon: 'person' },
  tags: { labelKey: 'fieldKind.tags', icon: 'sell' },
  select: { labelKey: 'fieldKind.select', icon: 'radio_button_checked' },
  multi: { labelKey: 'fieldKind.multi', icon: 'checklist' },
  checklist: { labelKey: 'fieldKind.checklist', icon: 'checklist' },
  file: { labelKey: 'fieldKind.file', icon: 'attach_file' },
  boolean: { labelKey: 'fieldKind.boolean', icon: 'toggle_on' },
  relation: { labelKey: 'fieldKind.relation', icon: 'hub' },
};
