/**
 * Quick styles: named sets of formats that a person applies in one step. They come back from storage and from other
 * devices, so what is read is brought into a valid shape or left out.
 */
import { fieldsOf, isRecord, numberFrom, oneOf, trimmedText } from '@/domain/unknown-value';
import { NOTE_HIGHLIGHT_COLORS, NOTE_TEXT_COLORS } from './palette';

export interface FormatPreset {
  readonly id: string;
  readonly schemaVersion: typeof FORMAT_PRESET_SCHEMA_VERSION;
  readonly name: string;
  readonly icon: (typeof FORMAT_PRESET_ICONS)[number];
  readonly accent: (typeof FORMAT_PRESET_ACCENTS)[number];
  readonly operations: readonly FormatOperation[];
  readonly favorite: boolean;
  readonly order: number;
  readonly createdAt: number;
  readonly updatedAt: number;
  readonly lastUsedAt?: number;
}

/** One format. Colours and fonts carry a value, the others none. */
export interface FormatOperation {
  readonly key: FormatOperationKey;
  readonly value?: string;
}

export type FormatOperationKey = (typeof FORMAT_PRESET_OPERATION_KEYS)[number];

export const FORMAT_PRESET_SCHEMA_VERSION = 1;
export const FORMAT_PRESET_ICONS = [
  'format_bold',
  'format_italic',
  'format_underlined',
  'ink_highlighter',
  'lightbulb',
  'bookmark',
  'star',
  'priority_high',
  'palette',
  'code',
] as const;
export const FORMAT_PRESET_ACCENTS = ['primary', 'amber', 'red', 'green', 'blue', 'purple', 'pink', 'gray'] as const;
export const FORMAT_PRESET_OPERATION_KEYS = [
  'bold',
  'italic',
  'underline',
  'strike',
  'code',
  'spoiler',
  'subscript',
  'superscript',
  'textColor',
  'highlight',
  'fontFamily',
  'fontSize',
] as const;

const VALUES: ReadonlyMap<string, readonly string[]> = new Map([
  ['textColor', NOTE_TEXT_COLORS.map(({ value }) => value)],
  ['highlight', NOTE_HIGHLIGHT_COLORS.map(({ value }) => value)],
  ['fontFamily', ["Georgia, 'Times New Roman', 'Iowan Old Style', serif", 'var(--font-family-mono)']],
  ['fontSize', ['0.875rem', '1.1875rem']],
]);

/** Of these two a text can have one. */
const OPPOSITES: ReadonlyMap<string, FormatOperationKey> = new Map([
  ['subscript', 'superscript'],
  ['superscript', 'subscript'],
]);

const MOST_PRESETS = 100;

/** The values that a quick style can give; none for a format without values. For the screen of quick styles. */
export function operationValueOptions(key: string): readonly string[] {
  return VALUES.get(key) ?? [];
}

export function newFormatPreset(operations: readonly FormatOperation[] = []): FormatPreset {
  const now = Date.now();
  return {
    id: crypto.randomUUID(),
    schemaVersion: FORMAT_PRESET_SCHEMA_VERSION,
    name: '',
    icon: 'palette',
    accent: 'primary',
    operations,
    favorite: false,
    order: 0,
    createdAt: now,
    updatedAt: now,
  };
}

/** The presets that an account has before it makes its own. */
export function starterFormatPresets(): FormatPreset[] {
  const valueOf = (colors: typeof NOTE_TEXT_COLORS, id: string) => colors.find((color) => color.id === id)?.value;
  const made = { createdAt: 1, updatedAt: 1 };
  return normalizeFormatPresets([
    {
      ...made,
      id: 'starter-emphasis',
      name: 'Énfasis',
      icon: 'format_bold',
      accent: 'primary',
      operations: [{ key: 'bold' }, { key: 'underline' }],
      favorite: true,
    },
    {
      ...made,
      id: 'starter-key-idea',
      name: 'Idea clave',
      icon: 'lightbulb',
      accent: 'amber',
      operations: [{ key: 'bold' }, { key: 'highlight', value: valueOf(NOTE_HIGHLIGHT_COLORS, 'yellow') }],
      favorite: true,
    },
    {
      ...made,
      id: 'starter-annotation',
      name: 'Anotación',
      icon: 'bookmark',
      accent: 'purple',
      operations: [{ key: 'italic' }, { key: 'textColor', value: valueOf(NOTE_TEXT_COLORS, 'purple') }],
      favorite: false,
    },
  ]);
}

/** The valid presets in their order, numbered anew. Of two with one id the first stays. */
export function normalizeFormatPresets(value: unknown): FormatPreset[] {
  const presets = new Map<string, FormatPreset>();
  for (const entry of Array.isArray(value) ? value.slice(0, MOST_PRESETS) : []) {
    const preset = normalizeFormatPreset(entry, presets.size);
    if (preset && !presets.has(preset.id)) presets.set(preset.id, preset);
  }
  return [...presets.values()]
    .sort((a, b) => a.order - b.order || a.createdAt - b.createdAt)
    .map((preset, order) => ({ ...preset, order }));
}

/** Null without a name, or without a single format that is known. */
export function normalizeFormatPreset(value: unknown, defaultOrder = 0): FormatPreset | null {
  const fields = fieldsOf(value);
  const id = trimmedText(fields['id']).slice(0, 100);
  const name = trimmedText(fields['name']).slice(0, 64);
  const operations = normalizeOperations(fields['operations']);
  if (!id || !name || operations.length === 0) return null;

  const time = (given: unknown) => finiteNumber(given) ?? Date.now();
  const order = finiteNumber(fields['order']);
  const lastUsedAt = finiteNumber(fields['lastUsedAt']);
  return {
    id,
    schemaVersion: FORMAT_PRESET_SCHEMA_VERSION,
    name,
    icon: oneOf(FORMAT_PRESET_ICONS, trimmedText(fields['icon']), 'palette'),
    accent: oneOf(FORMAT_PRESET_ACCENTS, fields['accent'], 'primary'),
    operations,
    favorite: Boolean(fields['favorite']),
    order: order === undefined ? defaultOrder : Math.max(0, Math.floor(order)),
    createdAt: time(fields['createdAt']),
    updatedAt: time(fields['updatedAt']),
    ...(lastUsedAt !== undefined && { lastUsedAt }),
  };
}

/** A later entry takes the place of an earlier one of its kind. */
function normalizeOperations(value: unknown): FormatOperation[] {
  const operations = new Map<string, FormatOperation>();
  for (const entry of Array.isArray(value) ? value.filter(isRecord) : []) {
    const key = FORMAT_PRESET_OPERATION_KEYS.find((known) => known === entry['key']);
    if (!key) continue;
    const values = VALUES.get(key);
    const chosen = values?.find((allowed) => allowed === entry['value']);
    if (values && !chosen) continue;
    operations.delete(OPPOSITES.get(key) ?? '');
    operations.set(key, chosen ? { key, value: chosen } : { key });
  }
  return [...operations.values()];
}

function finiteNumber(value: unknown): number | undefined {
  return typeof value === 'number' ? numberFrom(value) : undefined;
}
