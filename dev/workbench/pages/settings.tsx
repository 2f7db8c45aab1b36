/** Some settings to change, and below them all that are in use. A second window shows how they follow. */
import { EDITOR_CONFIGURABLE_SHORTCUTS, GLOBAL_CONFIGURABLE_SHORTCUTS } from '@host-shared/shortcut-contract';
import { SUPPORTED_UI_LOCALES } from '@/foundation/i18n/locales';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { BYOK_KEY_NAMES } from '@/foundation/settings/values/provider-keys';
import { formatShortcut } from '@/foundation/shortcuts/bindings';
import { Button } from '@/ui/Button';
import { Appearance, Choice } from '../Appearance';
import { StateTable } from '../StateTable';

/**
 * Apart from the headings the page holds no state. The sections that read settings here subscribe
 * to the same store, so a change made in one of them also appears in the table at the end.
 */
export default function SettingsPage() {
  return (
    <>
      <h2>Settings</h2>
      <p>They belong to whoever is signed in. Other windows follow, and a reload keeps them.</p>
      <h3>Appearance</h3>
      <Appearance />
      <h3>Language</h3>
      <Language />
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

function Language() {
  // Following the system is a flag of its own, beside the language. When it is set, the choice
  // shows the entry for the system even though uiLanguage also holds a value.
  const { uiLanguage, uiLanguageFollowsSystem, setUiLanguage } = useSettingsStore();
  // Each pair is the value and its label, and here the locale code serves as both. The entry for
  // the system is put in front of them, and the setter receives its value like that of any locale.
  const languages = SUPPORTED_UI_LOCALES.map((locale) => [locale, locale] as const);
  return (
    <div className="fields">
      <Choice
        name="Language"
        of={[['system', 'As the system'], ...languages]}
        value={uiLanguageFollowsSystem ? 'system' : uiLanguage}
        onChoice={setUiLanguage}
      />
    </div>
  );
}

/**
 * The Codex key has its own field and setter, while the others share one object. A change passes
 * an object with just the one name in it, so setByokKeys has to merge it with the keys that are
 * there and not replace them all.
 */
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

/**
 * A key that is not set is shown as an empty string, because React would treat an input with an
 * undefined value as uncontrolled and warn once a value arrives. Each keystroke goes straight to
 * the setter; there is no separate step to save.
 */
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

/**
 * Global and editor commands share one table, the global ones first. Each row is known by the
 * command's id, while its binding is stored under the preference key, which both the setter and
 * the reset use.
 */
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
            // The default steps in for a binding that is missing. An empty string is kept, so a
            // field that has been cleared stays empty instead of jumping back to the default while
            // somebody types. The same value is then formatted for the third column.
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
                  <Button variant="ghost" size="sm" onClick={() => resetHotkey(preferenceKey)}>
                    Reset
                  </Button>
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
  // The provider keys are taken out by name so that the table does not print them, and all else in
  // the store is passed on. A new setting thus shows up by itself, and a new secret would too
  // unless it is also named here.
  const { codexApiKey: _, byokKeys: __, ...settings } = useSettingsStore();
  return <StateTable state={settings} />;
}
