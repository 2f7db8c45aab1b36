/** Some settings to change, and below them all that are in use. A second window shows how they follow. */
import { EDITOR_CONFIGURABLE_SHORTCUTS, GLOBAL_CONFIGURABLE_SHORTCUTS } from '@host-shared/shortcut-contract';
import { SKINS } from '@quenvarlis/design-tokens';
import { SUPPORTED_UI_LOCALES } from '@/lib/i18n/locales';
import { BYOK_KEY_NAMES } from '@/lib/settings/values/provider-keys';
import { formatShortcut } from '@/lib/shortcuts/bindings';
import { useSettingsStore } from '@/stores/settings';

export default function SettingsPage() {
  return (
    <>
      <h2>Settings</h2>
      <p>They belong to whoever is signed in. Other windows follow, and a reload keeps them.</p>
      <h3>Appearance and language</h3>
      <Appearance />
      <h3>Provider keys</h3>
      <p>Kept encrypted, apart from the other settings.</p>
      <ProviderKeys />
      <h3>Shortcuts</h3>
      <Shortcuts />
      <h3>Everything in use</h3>
      <Everything />
    </>
  );
}

function Appearance() {
  const settings = useSettingsStore();
  const language = settings.uiLanguageFollowsSystem ? 'system' : settings.uiLanguage;
  const skins = SKINS.map(({ id }) => id);
  return (
    <div className="fields">
      <Choice name="Theme" of={['light', 'dark', 'system']} value={settings.theme} onChoice={settings.setTheme} />
      <Choice name="Skin" of={skins} value={settings.skinId} onChoice={settings.setSkinId} />
      <Choice
        name="Contrast"
        of={['standard', 'high', 'system']}
        value={settings.appearanceContrast}
        onChoice={settings.setAppearanceContrast}
      />
      <Choice
        name="Motion"
        of={['full', 'reduce', 'off', 'system']}
        value={settings.appearanceMotion}
        onChoice={settings.setAppearanceMotion}
      />
      <Choice
        name="Language"
        of={['system', ...SUPPORTED_UI_LOCALES]}
        value={language}
        onChoice={settings.setUiLanguage}
      />
    </div>
  );
}

interface ChoiceProps<Value extends string> {
  readonly name: string;
  readonly of: readonly Value[];
  readonly value: Value;
  readonly onChoice: (value: Value) => void;
}

function Choice<Value extends string>({ name, of, value, onChoice }: ChoiceProps<Value>) {
  return (
    <label>
      {name}
      <select value={value} onChange={({ target }) => of.filter((each) => each === target.value).forEach(onChoice)}>
        {of.map((each) => (
          <option key={each}>{each}</option>
        ))}
      </select>
    </label>
  );
}

function ProviderKeys() {
  const { codexApiKey, byokKeys, setCodexApiKey, setByokKeys } = useSettingsStore();
  return (
    <div className="fields">
      <SecretField name="Codex" value={codexApiKey} onChange={setCodexApiKey} />
      {BYOK_KEY_NAMES.map((name) => (
        <SecretField key={name} name={name} value={byokKeys[name]} onChange={(key) => setByokKeys({ [name]: key })} />
      ))}
    </div>
  );
}

function SecretField(props: { name: string; value: string | undefined; onChange: (value: string) => void }) {
  return (
    <label>
      {props.name}
      <input
        type="password"
        autoComplete="off"
        value={props.value ?? ''}
        onChange={({ target }) => props.onChange(target.value)}
      />
    </label>
  );
}

function Shortcuts() {
  const { hotkeys, setHotkey, resetHotkey } = useSettingsStore();
  return (
    <table>
      <thead>
        <tr>
          <th>Command</th>
          <th>Binding</th>
          <th>Shown as</th>
          <th />
        </tr>
      </thead>
      <tbody>
        {[...GLOBAL_CONFIGURABLE_SHORTCUTS, ...EDITOR_CONFIGURABLE_SHORTCUTS].map(
          ({ id, preferenceKey, defaultBinding }) => {
            const binding = hotkeys[preferenceKey] ?? defaultBinding;
            return (
              <tr key={id}>
                <td>{id}</td>
                <td>
                  <input
                    aria-label={id}
                    value={binding}
                    onChange={({ target }) => setHotkey(preferenceKey, target.value)}
                  />
                </td>
                <td>{formatShortcut(binding)}</td>
                <td>
                  <button type="button" onClick={() => resetHotkey(preferenceKey)}>
                    Reset
                  </button>
                </td>
              </tr>
            );
          },
        )}
      </tbody>
    </table>
  );
}

function Everything() {
  const { codexApiKey: _, byokKeys: __, ...settings } = useSettingsStore();
  const fields = Object.entries(settings).filter(([, value]) => typeof value !== 'function');
  return (
    <table>
      <tbody>
        {fields.map(([name, value]) => (
          <tr key={name}>
            <td>{name}</td>
            <td>
              <code>{JSON.stringify(value)}</code>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
