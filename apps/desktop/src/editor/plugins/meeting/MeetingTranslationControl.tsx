/** Whether a meeting is translated while it is recorded, and into which language. Without a running meeting it chooses for the next one. */
import {
  baseLanguageCode,
  languageOrUiDefault,
  sameBaseLanguage,
  TRANSLATION_LANGUAGES,
  translationLanguageLabel,
} from '@/foundation/i18n/codes';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { useT } from '@/foundation/i18n/use-t';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { useLiveStore } from '@/recordings/live/live-store';
import type { MeetingTranslation } from '@/recordings/live/meeting-translation';
import { useMeetingStore } from '@/recordings/meeting/meeting-store';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { Icon } from '@/ui/Icon';
import { Select } from '@/ui/Select';
import { Switch } from '@/ui/Switch';

interface MeetingTranslationControlProps {
  /** For the meeting that runs. */
  readonly active?: boolean;
}

/**
 * Serves two places: with active it shows and changes the running meeting, without it the choice
 * for the next one. The language list appears only when translation is on.
 */
export function MeetingTranslationControl({ active = false }: MeetingTranslationControlProps) {
  const t = useT();
  const { enabled, target, spoken, live, setEnabled, setTarget } = useTranslationChoice(active);
  // Chooses between the two paragraphs below: a warning that there is nothing to translate, or the
  // general explanation. They never show together.
  const isSame = sameBaseLanguage(spoken, target);
  const lang = translationLanguageLabel(target);
  const title = t('editor.meeting.translation');
  return (
    <section
      className="qv-meeting-translation"
      aria-label={title}
      data-testid={active ? 'meeting-live-translation-control' : 'meeting-translation-control'}
    >
      <Icon name="translate" />
      <Switch
        checked={enabled}
        aria-label={t(enabled ? 'editor.meeting.translationDisable' : 'editor.meeting.translationEnable')}
        onChange={setEnabled}
      />
      <strong>{title}</strong>
      {enabled && (
        <Select
          size="xs"
          aria-label={t('editor.meeting.translateTo')}
          searchPlaceholder={t('editor.meeting.searchLanguage')}
          emptyLabel={t('editor.meeting.noLanguages')}
          options={languageOptions(target, spoken, t('meetingTranslation.spokenOption'))}
          value={target}
          onChange={setTarget}
        />
      )}
      <span className="qv-meeting-translation-state">{t(statusKey(enabled, live))}</span>
      {enabled && isSame && (
        <p role="alert" data-testid="meeting-translation-same-language">
          {t('meetingTranslation.sameLanguage', { lang })}
        </p>
      )}
      {enabled && !isSame && (
        <p>
          {baseLanguageCode(spoken) === 'auto' && `${t('meetingTranslation.autoSame', { lang })} `}
          {t('editor.meeting.translationActual')}
        </p>
      )}
    </section>
  );
}

/**
 * Gathers the choice from four stores and returns it with its two setters, so the component
 * needn't know where a value came from.
 */
function useTranslationChoice(active: boolean) {
  const meeting = useMeetingStore();
  const running = useLiveStore(({ translation }) => translation);
  const asked = useTranscriptionStore(({ language }) => language);
  const { translateTo, uiLanguage } = useSettingsStore();
  // Null for the next meeting's choice, and also when the live store has no translation; all
  // values then come from the stored choices. The hook above runs in both cases, since hooks can't
  // be conditional.
  const live = active ? running : null;
  const { translationTargetLanguage, translationSourceLanguage, setTranslationEnabled } = meeting;
  // The languages use ||, so an empty string falls through just as null does: first the live
  // target, then the stored one, then the settings. While live is set, an empty source language
  // becomes 'auto' and the stored ones are not asked. The switch uses a condition instead, so a
  // live false isn't overruled by a stored true.
  return {
    live,
    enabled: live ? live.enabled : meeting.translationEnabled,
    target: live?.targetLanguage || translationTargetLanguage || languageOrUiDefault(translateTo, uiLanguage),
    spoken: (live ? live.sourceLanguage : asked || translationSourceLanguage) || 'auto',
    // Writes to both places. The meeting store keeps the choice, but while live is set the switch
    // shows the live value and wouldn't move without the second call.
    setEnabled(isEnabled: boolean) {
      setTranslationEnabled(isEnabled);
      if (active) useLiveStore.getState().setMeetingTranslationEnabled(isEnabled);
    },
    // Follows the same rule as the switch: stored first, then passed to the running meeting if
    // there is one.
    setTarget(language: string) {
      meeting.setTranslationTargetLanguage(language);
      if (active) useLiveStore.getState().setMeetingTranslationTarget(language);
    },
  };
}

/**
 * Trouble in the running meeting is told before the plain on or off, whatever the switch says.
 * Without a live translation only the switch decides.
 */
function statusKey(isEnabled: boolean, live: MeetingTranslation | null): TextKey {
  if (live?.status === 'error') return 'editor.meeting.translationFailed';
  if (live?.status === 'delayed') return 'editor.meeting.translationDelayed';
  return isEnabled ? 'editor.meeting.translationOn' : 'meetingTranslation.explain';
}

/** The languages to choose from; searching finds them by their code, too. */
function languageOptions(target: string, spoken: string, isSpoken: string) {
  const options = TRANSLATION_LANGUAGES.map(({ code, label }) => {
    // The spoken language stays in the list but can't be chosen, and bears a note that says why.
    const isOff = sameBaseLanguage(code, spoken);
    return { value: code as string, label: label as string, keywords: code, disabled: isOff, meta: isOff && isSpoken };
  });
  // The settings may name a language without its region.
  const isListed = options.some(({ value }) => value === target);
  // An entry for the current target, never disabled, so the select can show it even when it is the
  // spoken language.
  const own = {
    value: target,
    label: translationLanguageLabel(target),
    keywords: target,
    disabled: false,
    meta: false,
  };
  // If the target is 'pt' and the list has only 'pt-BR', the entry for 'pt' goes first; otherwise
  // the select would have no option for its value.
  return isListed ? options : [own, ...options];
}
