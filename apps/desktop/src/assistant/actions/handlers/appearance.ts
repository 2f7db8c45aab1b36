/** Changes how the app looks on this device, as its settings do. It shows at once. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { SKIN_IDS } from '@quenvarlis/design-tokens';
import { numberFrom, type UnknownRecord } from '@/domain/unknown-value';
import { WIDGET_VARIANT_IDS } from '@/foundation/appearance/preferences';
import { SUPPORTED_UI_LOCALES } from '@/foundation/i18n/locales';
import { useSettingsStore } from '@/foundation/settings/settings-store';

type Appearance = Required<Omit<ActionInput<'preferences.set_appearance'>, 'request_id'>>;

interface Setting<Value> {
  readonly read: () => Value;
  /** Leaves the setting as it is when the value is none of its own. */
  readonly write: (value: unknown) => void;
}

const settings = useSettingsStore.getState;

const SETTINGS: { readonly [Name in keyof Appearance]: Setting<Appearance[Name] | string> } = {
  theme: {
    read: () => settings().theme,
    write: oneOfThese(['light', 'dark', 'system'], (theme) => settings().setTheme(theme)),
  },
  skin: { read: () => settings().skinId, write: oneOfThese(SKIN_IDS, (skin) => settings().setSkinId(skin)) },
  language: {
    read: () => (settings().uiLanguageFollowsSystem ? 'system' : settings().uiLanguage),
    write: oneOfThese(['system', ...SUPPORTED_UI_LOCALES], (language) => settings().setUiLanguage(language)),
  },
  motion: {
    read: () => settings().appearanceMotion,
    write: oneOfThese(['full', 'reduce', 'off', 'system'], (motion) => settings().setAppearanceMotion(motion)),
  },
  transparency: {
    read: () => settings().appearanceTransparency === 'default',
    write: oneOfThese([true, false], (isOn) => settings().setAppearanceTransparency(isOn ? 'default' : 'none')),
  },
  widgetVariant: {
    read: () => settings().widgetVariant,
    write: oneOfThese(WIDGET_VARIANT_IDS, (variant) => settings().setWidgetVariant(variant)),
  },
  widgetSize: {
    read: () => settings().widgetSize,
    write: (size) => typeof size === 'number' && settings().setWidgetSize(size),
  },
};

const NAMES = Object.keys(SETTINGS) as (keyof Appearance)[];

function oneOfThese<const Value>(values: readonly Value[], set: (value: Value) => void) {
  return (given: unknown) => {
    const value = values.find((known) => known === given);
    if (value !== undefined) set(value);
  };
}

/** Changes the appearance as asked. `verified` says whether all of it was taken. */
export function applyAssistantAppearance(input: UnknownRecord) {
  const names = NAMES.filter((name) => input[name] != null);
  if (names.length === 0) throw new Error(`preferences.set_appearance needs at least one of: ${NAMES.join(', ')}.`);
  const read = () => Object.fromEntries(names.map((name) => [name, SETTINGS[name].read()]));
  const before = read();
  for (const name of names) SETTINGS[name].write(input[name]);
  const appearance = read();
  const isUnchanged = names.every((name) => appearance[name] === before[name]);
  return {
    applied: true,
    persisted: true,
    verified: names.every((name) => isAsAsked(appearance[name], input[name])),
    ...(isUnchanged && { unchanged: true }),
    appearance,
  };
}

const SIZE_STEP = 0.05;

/** Sizes are kept in steps. */
function isAsAsked(value: unknown, asked: unknown): boolean {
  if (typeof value !== 'number') return value === asked;
  return Math.abs(value - (numberFrom(asked) ?? Number.NaN)) < SIZE_STEP + 0.001;
}
