/** Asks which language is spoken. Without a value of its own it is the usual one of this window. */
import { useId } from 'react';
import { AUTO_LANGUAGE, TRANSCRIBE_LANGUAGES } from '@/domain/sound/transcribe-languages';
import type { Translate } from '@/foundation/i18n/use-t';
import { Icon } from '@/ui/Icon';
import { Select } from '@/ui/Select';
import { useTranscriptionStore } from '../jobs/transcription-store';

interface LanguagePickerProps {
  readonly t: Translate;
  /** A code of the list; nothing counts as "auto". */
  readonly value?: string;
  readonly onChange?: (code: string) => void;
  readonly disabled?: boolean;
}

export function LanguagePicker({ t, disabled, ...given }: LanguagePickerProps) {
  // Read even when a value is given, since a hook has to run on every render.
  const usual = useTranscriptionStore(({ language }) => language);
  // The two defaults apply separately: a caller that gives a value but no onChange would still
  // change the usual language of the window. The setter is read from the store without
  // subscribing, as only the language has to cause a new render.
  const { value = usual, onChange = useTranscriptionStore.getState().setLanguage } = given;
  // Ties the trigger to both its label and its current value, so that its accessible name contains
  // the two.
  const id = useId();
  const auto = { value: AUTO_LANGUAGE, label: t('editor.transcribeInsert.autoDetect') };
  const options = [auto, ...TRANSCRIBE_LANGUAGES.map(({ code, name }) => ({ value: code, label: name }))];
  // A code that is not in the list, or an empty one, shows as "auto" instead of leaving the
  // trigger blank. The value itself is not corrected: onChange runs only when the person chooses.
  const chosen = options.find((option) => option.value === value) ?? auto;
  return (
    <div className="qv-language-picker">
      <span id={id}>{t('editor.transcribe.langLabel')}</span>
      <Select
        aria-label={t('editor.transcribe.langLabel')}
        disabled={disabled}
        options={options}
        value={chosen.value}
        onChange={onChange}
        searchPlaceholder={t('settings.selectSearch')}
        emptyLabel={t('settings.selectEmpty')}
        renderTrigger={({ open: _open, ...button }) => (
          <button {...button} className="qv-select" data-size="md" aria-labelledby={`${id} ${id}-value`}>
            <Icon name="translate" />
            <span id={`${id}-value`} className="qv-select-value">
              {chosen.label}
            </span>
            <Icon name="expand_more" />
          </button>
        )}
      />
    </div>
  );
}
