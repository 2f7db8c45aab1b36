/** What follows a person to their other devices. A second, private window is another device; it takes things over when it starts. */
import { useState, useSyncExternalStore } from 'react';
import { fileToAvatarDataUrl, saveAvatar, useAvatar } from '@/foundation/account/avatar';
import { DEFAULT_PROMPT_ICON, saveCustomPrompts, useCustomPrompts } from '@/foundation/account/custom-prompts';
import { useAuthStore } from '@/foundation/account/auth-store';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';
import { useT } from '@/foundation/i18n/use-t';
import { MODULE_REGISTRY } from '@/foundation/screens/module-registry';
import { useModulesStore } from '@/foundation/screens/modules-store';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { newFormatPreset } from '@/text/format-presets/preset';
import { loadFormatPresets, saveFormatPresets, subscribeFormatPresets } from '@/text/format-presets/storage';
import {
  addWordToDictionary,
  getDictionaryWords,
  removeWordFromDictionary,
  subscribeDictionary,
} from '@/text/spellcheck/custom-dictionary';
import { Button } from '@/ui/Button';
import { Checkbox } from '@/ui/Choice';
import { mirrorAvatar } from '@/workspace/preferences/cloud-preferences';
import { Notices } from '../Notices';

/**
 * The sections get no props, because each one reads its own store or subscription. A change that
 * arrives from elsewhere thus redraws the section it belongs to. The two checkboxes are bound to
 * the settings store directly.
 */
export default function PreferencesPage() {
  const { grammarCheck, minimizeToTray, setGrammarCheck, setMinimizeToTray } = useSettingsStore();
  return (
    <>
      <h2>Preferences</h2>
      <p>They belong to whoever is signed in. Another device takes them over when it starts.</p>
      <Notices />
      <Words />
      <Prompts />
      <QuickStyles />
      <h3>Settings</h3>
      <div className="buttons">
        <Checkbox label="Check grammar" checked={grammarCheck} onChange={setGrammarCheck} />
        <Checkbox label="Minimize to the tray" checked={minimizeToTray} onChange={setMinimizeToTray} />
      </div>
      <Picture />
      <Modules />
    </>
  );
}

/**
 * Removal goes by position and not by text, so a caller can tell two equal items apart.
 */
interface ItemsProps {
  readonly name: string;
  readonly items: readonly string[];
  readonly onAdd: (item: string) => void;
  readonly onRemove: (index: number) => void;
}

/**
 * This keeps nothing but the text being written. The list belongs to the caller: an added item
 * shows up when the caller's store has taken it and hands down new items. The keys join position
 * and text, so equal items still have different keys.
 */
function Items({ name, items, onAdd, onRemove }: ItemsProps) {
  const [written, setWritten] = useState('');
  return (
    <>
      <h3>{name}</h3>
      <ul aria-label={name}>
        {items.map((item, index) => (
          <li key={`${index} ${item}`}>
            {item}{' '}
            <Button variant="ghost" size="sm" onClick={() => onRemove(index)}>
              Remove {item}
            </Button>
          </li>
        ))}
      </ul>
      <form
        onSubmit={(event) => {
          // Enter in the field submits the form, which would load the page anew without this.
          event.preventDefault();
          onAdd(written);
          // The field is emptied right after the call, without waiting for any outcome.
          setWritten('');
        }}
      >
        <input aria-label={`Add to ${name}`} value={written} onChange={({ target }) => setWritten(target.value)} />
      </form>
    </>
  );
}

/**
 * React compares the snapshots by identity, so getDictionaryWords has to return the same array
 * until the words change, or the component would render without end. The dictionary removes by
 * word while the list speaks of positions, so the position is turned back into its word first.
 */
function Words() {
  const words = useSyncExternalStore(subscribeDictionary, getDictionaryWords);
  return (
    <Items
      name="Words"
      items={words}
      onAdd={addWordToDictionary}
      onRemove={(index) => removeWordFromDictionary(words[index] ?? '')}
    />
  );
}

/**
 * Each change saves the whole list anew. Adding puts the prompt at the end, and toSpliced returns
 * a copy, so the array from the hook is not altered: removing position 1 of a, b, c saves a, c.
 */
function Prompts() {
  const prompts = useCustomPrompts();
  // The written text serves as both the name and the prompt. The random id keeps two prompts with
  // the same text distinct.
  const added = (name: string) => ({ id: crypto.randomUUID(), name, prompt: name, icon: DEFAULT_PROMPT_ICON });
  return (
    <Items
      name="Prompts"
      items={prompts.map(({ name }) => name)}
      onAdd={(name) => saveCustomPrompts([...prompts, added(name)])}
      onRemove={(index) => saveCustomPrompts(prompts.toSpliced(index, 1))}
    />
  );
}

function QuickStyles() {
  // Shows the next person's at once.
  useAuthStore(({ user }) => user?.email);
  // This is a plain call and no hook, so it notices a change of person only when the component
  // renders again. The otherwise unused subscription above brings about that render when the email
  // changes.
  const owner = getAccountLocalOwner();
  // The snapshot function closes over the owner, so a render for another owner reads that owner's
  // presets. It has to return the same array as long as nothing was saved. Both handlers below
  // save under the same owner that the list was read for.
  const presets = useSyncExternalStore(subscribeFormatPresets, () => loadFormatPresets(owner));
  return (
    <Items
      name="Quick styles"
      items={presets.map(({ name }) => name)}
      onAdd={(name) => saveFormatPresets(owner, [...presets, { ...newFormatPreset([{ key: 'bold' }]), name }])}
      onRemove={(index) => saveFormatPresets(owner, presets.toSpliced(index, 1))}
    />
  );
}

function Picture() {
  const avatar = useAvatar();
  const take = async (file: File | undefined) => {
    if (!file) return;
    try {
      // The conversion comes first, so a file that cannot be converted leaves the saved avatar as
      // it was. Then the same data URL is saved and handed to the mirror, and a failed save skips
      // the mirror.
      const picture = await fileToAvatarDataUrl(file);
      saveAvatar(picture);
      mirrorAvatar(picture);
    } catch (failure) {
      // The failure is reported here and goes no further, because the input handler drops the
      // promise and nobody else would learn of it.
      reportError('workbench.avatar', failure);
    }
  };
  return (
    <>
      <h3>Picture</h3>
      {avatar === null ? <p>None</p> : <img alt="You" src={avatar} width="64" />}
      <label>
        A picture <input type="file" accept="image/*" onChange={({ target }) => void take(target.files?.[0])} />
      </label>
    </>
  );
}

function Modules() {
  const t = useT();
  // The whole store is read and not just isEnabled. That is a function, so selecting it alone
  // would not redraw the boxes when a module is switched. Modules that cannot be disabled get no
  // box.
  const { isEnabled, setEnabled } = useModulesStore();
  return (
    <>
      <h3>Modules</h3>
      <div className="buttons">
        {MODULE_REGISTRY.filter(({ canDisable }) => canDisable).map(({ id, labelKey }) => (
          <Checkbox key={id} label={t(labelKey)} checked={isEnabled(id)} onChange={(on) => setEnabled(id, on)} />
        ))}
      </div>
    </>
  );
}
