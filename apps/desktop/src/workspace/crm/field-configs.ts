/** Which fields the cards of a flow show, and the person's own values in them, as they are stored. */
import { isPropertyFieldKind, type PropertyFieldKind } from '@quenvarlis/api-client';
import { fieldsOf, isRecord, trimmedText } from '@/domain/unknown-value';
import { BASE_CARD_FIELDS, type CardFieldCatalogEntry } from './card-fields';

/**
 * The part that a stored entry keeps even when it belongs to the catalog. After
 * `normalizeFieldConfigs` the key is trimmed and not empty, and a required field is also enabled.
 */
interface FieldUse {
  readonly key: string;
  readonly enabled: boolean;
  readonly required: boolean;
  readonly order: number;
}

export interface FlowFieldConfig extends FieldUse {
  /** Made by the person. */
  readonly custom?: true;
  /** Brought by a preset, and not in every flow. */
  readonly system?: true;
  /**
   * `normalizeFieldConfigs` fills these three for system and custom fields alone.
   * `mergeFlowFieldConfigs` can also put `options` on a plain catalog field.
   */
  readonly label?: string;
  readonly type?: PropertyFieldKind;
  readonly options?: readonly string[];
}

/**
 * A kind that isn't known turns into text, so the field stays usable instead of being dropped.
 */
export function asFieldKind(value: unknown): PropertyFieldKind {
  return isPropertyFieldKind(value) ? value : 'text';
}

/**
 * Anything but an array gives an empty list, and entries with a blank key are left out. Repeated
 * keys stay in the result.
 */
export function normalizeFieldConfigs(value: unknown): FlowFieldConfig[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((item: unknown, index): FlowFieldConfig[] => {
    const { key: written, enabled, required, order, system, custom, label, type, options } = fieldsOf(item);
    const key = trimmedText(written);
    if (key === '') return [];
    // Being required wins over being switched off: `enabled: false, required: true` is stored as
    // enabled. A missing `enabled` counts as on. Without a finite `order` the position in the
    // given list is used, counted with the dropped entries, so the third entry gets 2 even if the
    // first had no key.
    const use: FieldUse = {
      key,
      enabled: required === true || enabled !== false,
      required: required === true,
      order: typeof order === 'number' && Number.isFinite(order) ? order : index,
    };
    // Label, type and options of an unmarked entry are dropped here, as the merge takes type and
    // options from the catalog. With both marks set, `system` wins.
    if (system !== true && custom !== true) return [use];
    return [
      {
        ...use,
        ...(system === true ? { system } : { custom: true }),
        label: typeof label === 'string' ? label : key,
        type: asFieldKind(type),
        ...(Array.isArray(options) && { options: options.filter((option) => typeof option === 'string') }),
      },
    ];
  });
}

/** The fields that a flow can show: those of the catalog, and behind them those that only this flow has. */
export function mergeFlowFieldConfigs(
  stored: readonly FlowFieldConfig[],
  flowType: string,
  catalog: readonly CardFieldCatalogEntry[] = BASE_CARD_FIELDS,
): FlowFieldConfig[] {
  // With a repeated key the last stored entry counts for the catalog fields.
  const byKey = new Map(stored.map((config) => [config.key, config]));
  const known = catalog
    .filter(({ salesOnly }) => !salesOnly || flowType === 'cierre')
    .map((entry, index): FlowFieldConfig => {
      const own = byKey.get(entry.key);
      // An empty stored list counts as none, so the options of the catalog come back.
      const options = own?.options?.length ? own.options : entry.options;
      // A locked field shows even if it was stored as switched off. Without a stored order it
      // takes its place among the catalog fields left for this flow type.
      return {
        key: entry.key,
        enabled: entry.locked || (own?.enabled ?? true),
        required: own?.required ?? false,
        order: own?.order ?? index,
        ...(entry.system && { system: true, type: entry.type }),
        ...(options && { options }),
      };
    });
  // Built from the whole catalog, not from `known`: a stored system field that is `salesOnly`
  // would otherwise come back through `system` in a flow of another type.
  const inCatalog = new Set<string>(catalog.map(({ key }) => key));
  const system = stored.filter((config) => config.system && !inCatalog.has(config.key));
  const custom = stored.filter((config) => config.custom);
  // The sort is stable, so equal orders keep this sequence: a catalog field with order 2 stands
  // before a custom one with order 2.
  return [...known, ...system, ...custom].toSorted((a, b) => a.order - b.order);
}

// Values

export interface CustomFieldValue {
  readonly key: string;
  readonly value: string | number | boolean;
}

/** The first of those whose names differ in their case alone. */
export function normalizeCustomFields(value: unknown): CustomFieldValue[] {
  if (!Array.isArray(value)) return [];
  const seen = new Set<string>();
  return value.filter(isRecord).flatMap(({ key: written, value: given }): CustomFieldValue[] => {
    const key = trimmedText(written);
    const name = key.toLocaleLowerCase();
    if (key === '' || seen.has(name)) return [];
    // The name is taken before the value is looked at, so an entry with a null value still shuts
    // out a later one: after "Size" with null, "size" with 4 is dropped.
    seen.add(name);
    if (typeof given === 'string' || typeof given === 'number' || typeof given === 'boolean')
      return [{ key, value: given }];
    // Lists and objects are kept as their JSON text, so `['a']` becomes `["a"]`. `JSON.stringify`
    // gives undefined for a function, which ends as an empty text like null does.
    return [{ key, value: given === null || given === undefined ? '' : (JSON.stringify(given) ?? '') }];
  });
}
