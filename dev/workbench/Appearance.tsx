/** The settings of the page's look. */
import { SKINS } from '@quenvarlis/design-tokens';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { Select } from '@/ui/Select';

/**
 * Shows four choices of the page's look, each bound to a value of the settings store and to its
 * setter. No choice is held here: picking one calls the setter, and the changed store renders this
 * again with the new value. `Choice` does the drawing for all four.
 */
export function Appearance() {
  const settings = useSettingsStore();
  return (
    <div className="fields">
      <Choice
        name="Skin"
        of={SKINS.map(({ id, name }) => [id, name])}
        value={settings.skinId}
        onChoice={settings.setSkinId}
      />
      <Choice
        name="Theme"
        of={[
          ['light', 'Light'],
          ['dark', 'Dark'],
          ['system', 'As the system'],
        ]}
        value={settings.theme}
        onChoice={settings.setTheme}
      />
      <Choice
        name="Contrast"
        of={[
          ['standard', 'Standard'],
          ['high', 'High'],
          ['system', 'As the system'],
        ]}
        value={settings.appearanceContrast}
        onChoice={settings.setAppearanceContrast}
      />
      <Choice
        name="Motion"
        of={[
          ['full', 'Full'],
          ['reduce', 'Reduced'],
          ['off', 'Off'],
          ['system', 'As the system'],
        ]}
        value={settings.appearanceMotion}
        onChoice={settings.setAppearanceMotion}
      />
    </div>
  );
}

interface ChoiceProps<Value extends string> {
  readonly name: string;
  /**
   * Offered in this order; `['system', 'As the system']` becomes the option with the value
   * `system` and that label.
   */
  readonly of: readonly (readonly [value: Value, label: string])[];
  readonly value: Value;
  readonly onChoice: (value: Value) => void;
}

/**
 * `Value` ties the options, the current value and the setter to one type, so an option that the
 * setter doesn't take fails to compile.
 */
export function Choice<Value extends string>({ name, of, value, onChoice }: ChoiceProps<Value>) {
  return (
    <div>
      {name}
      <Select
        aria-label={name}
        options={of.map(([each, label]) => ({ value: each, label }))}
        value={value}
        onChange={onChoice}
      />
    </div>
  );
}
