/** The language and the speakers of a recording, as every question about them shows them. */
import type { KeyboardEvent } from 'react';
import {
  expectedSpeakersInvalid,
  MAX_EXPECTED_SPEAKERS,
  type TranscriptionOptions,
} from '@/domain/sound/expected-speakers';
import { clamp } from '@/domain/numbers';
import { AUTO_LANGUAGE, TRANSCRIBE_LANGUAGES } from '@/domain/sound/transcribe-languages';
import type { Translate } from '@/foundation/i18n/use-t';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { NumberField } from '@/ui/NumberField';
import { usualLanguageOfEngine } from '../media/local-stt';
import { LanguagePicker } from './LanguagePicker';
import { SingleVoiceNotice, SpeakersChoice } from './SpeakersChoice';
import { useSpeechEngine } from './use-speech-engine';
import './options.css';

export interface TranscriptionSettingsProps {
  readonly t: Translate;
  /** Begins the ids of what is inside. */
  readonly id: string;
  readonly value: TranscriptionOptions;
  readonly onChange: (value: TranscriptionOptions) => void;
  /** Of several files, those long enough for speakers to be told apart. */
  readonly separatedByLength?: { readonly count: number; readonly total: number };
  /** Why there can only be one speaker. */
  readonly singleVoice?: string;
  /** Only the cloud hears what links lead to. */
  readonly isLink?: boolean;
  readonly disabled?: boolean;
}

export function TranscriptionSettings(props: TranscriptionSettingsProps) {
  const { t, id, value, onChange, separatedByLength, singleVoice, isLink, disabled } = props;
  const engine = useSpeechEngine();
  const isHere = engine !== undefined && !isLink;
  const { language, diarization } = value;
  const setDiarization = (isOn: boolean) => onChange({ ...value, diarization: isOn });
  return (
    <div className="qv-transcription-settings">
      <LanguagePicker
        t={t}
        value={language}
        onChange={(code) => onChange({ ...value, language: code })}
        disabled={disabled}
      />
      {isHere && !engine.cloudFallback && language === AUTO_LANGUAGE && <LanguageHere t={t} />}
      <SpeakersChoice
        titleId={`${id}-speakers`}
        title={t('speakers.title')}
        checked={diarization}
        onChange={setDiarization}
        disabled={disabled}
        footer={diarization && <SpeakerCount {...props} />}
      >
        <p>{t('speakers.what')}</p>
        {separatedByLength && <p>{t('speakers.byLength', { ...separatedByLength })}</p>}
        <p>{t('speakers.sameText')}</p>
        {isHere && <p>{t(engine.cloudFallback ? 'speakers.inCloud' : 'speakers.needCloud')}</p>}
      </SpeakersChoice>
      {diarization && singleVoice !== undefined && (
        <SingleVoiceNotice t={t} reason={singleVoice} onTurnOff={() => setDiarization(false)} />
      )}
    </div>
  );
}

/** Says which language "Detect automatically" means when only this computer transcribes. */
function LanguageHere({ t }: Pick<TranscriptionSettingsProps, 't'>) {
  const usual = usualLanguageOfEngine();
  const name = TRANSCRIBE_LANGUAGES.find(({ code }) => code === usual)?.name;
  return (
    <p role="status">{name ? t('localSttFlow.usualLanguage', { language: name }) : t('localSttFlow.chooseLanguage')}</p>
  );
}

function SpeakerCount({ t, id, value, onChange, disabled }: TranscriptionSettingsProps) {
  const locale = useSettingsStore(({ uiLanguage }) => uiLanguage);
  const { expectedSpeakers: count = null } = value;
  const isInvalid = expectedSpeakersInvalid(value);
  const set = (expectedSpeakers: number | null) => onChange({ ...value, expectedSpeakers });
  /** Changes the number of speakers with the arrow keys, from a fraction to a whole number beside it. */
  const step = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    set(clamp(Math.round(count ?? 0) + (event.key === 'ArrowUp' ? 1 : -1), 1, MAX_EXPECTED_SPEAKERS));
  };
  return (
    <>
      <div>
        <label htmlFor={`${id}-count`}>{t('editor.transcribeInsert.speakerCount')}</label>
        <p id={`${id}-hint`} data-error={isInvalid || undefined}>
          {isInvalid
            ? t('editor.transcribeInsert.speakerCountInvalid', { max: MAX_EXPECTED_SPEAKERS })
            : t('editor.transcribeInsert.speakerCountHint')}
        </p>
      </div>
      {/* Its limits are only announced: what is typed stays, and the person reads why it can't be. */}
      <NumberField
        id={`${id}-count`}
        inputMode="numeric"
        aria-valuemin={1}
        aria-valuemax={MAX_EXPECTED_SPEAKERS}
        aria-invalid={isInvalid}
        aria-describedby={`${id}-hint`}
        locale={locale}
        value={count}
        onChange={set}
        onKeyDown={step}
        disabled={disabled}
      />
    </>
  );
}
