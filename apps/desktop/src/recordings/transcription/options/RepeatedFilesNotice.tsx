/** Says which of the files were transcribed before, and leads to their texts. */
import { formatRelativeTime } from '@/foundation/i18n/number-date-labels';
import type { Translate } from '@/foundation/i18n/use-t';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { refreshProcessEntityOrigin } from '@/workspace/processes/entity-origin';
import type { TranscribedFileRecord } from '../media/transcribed-files';
import './options.css';

export interface RepeatedFileEntry {
  /** As the file is called now. */
  readonly name: string;
  /**
   * Handed back unchanged to onOpen, so the caller gets the whole record and not just its place.
   */
  readonly previous: TranscribedFileRecord;
}

interface RepeatedFilesNoticeProps {
  readonly t: Translate;
  readonly repeats: readonly RepeatedFileEntry[];
  /** How many files there are, with the new ones. */
  readonly of?: number;
  readonly onOpen: (previous: TranscribedFileRecord) => void;
  /**
   * Each of the two buttons appears only when its handler is given; without both, the row of
   * buttons is left out.
   */
  readonly onSkip?: () => void;
  readonly onKeep?: () => void;
  /** Names the files. */
  readonly list?: boolean;
}

/**
 * Longer lists end in a count of the rest: of 5 repeated files 3 are named, followed by "2 more".
 */
const MOST_NAMED = 3;

export function RepeatedFilesNotice(props: RepeatedFilesNoticeProps) {
  // Without "of", all the files count as repeated. One repeat out of one gets the title about
  // "this file", while one out of 4 gets the counting title, "Transcribed before: 1". The text
  // below the title and the label of the keep button depend on the number of repeats alone.
  const { t, repeats, of = repeats.length, onOpen, onSkip, onKeep, list = true } = props;
  const { length: count } = repeats;
  // Callers may render the notice without checking first: with no repeats there is no empty alert.
  if (count === 0) return null;
  return (
    <div role="alert" className="qv-transcription-notice" data-tone="warning">
      <Icon name="history" />
      <div>
        <strong>{count === 1 && of === 1 ? t('repeats.oneTitle') : t('repeats.manyTitle', { count })}</strong>
        <p>{t(count === 1 ? 'repeats.oneBody' : 'repeats.manyBody')}</p>
        {list && (
          <ul>
            {repeats.slice(0, MOST_NAMED).map((repeat, index) => (
              <RepeatedFile key={index} t={t} {...repeat} onOpen={onOpen} />
            ))}
            {count > MOST_NAMED && <li>{t('toolbar.moreChips', { n: count - MOST_NAMED })}</li>}
          </ul>
        )}
        {(onSkip || onKeep) && (
          <div className="qv-transcription-notice-buttons">
            {onSkip && (
              <Button size="xs" leftIcon="skip_next" onMouseDown={keepFocus} onClick={onSkip}>
                {t('repeats.skip')}
              </Button>
            )}
            {onKeep && (
              <Button size="xs" variant="outline" onMouseDown={keepFocus} onClick={onKeep}>
                {t(count === 1 ? 'repeats.keepOne' : 'repeats.keep')}
              </Button>
            )}
          </div>
        )}
      </div>
    </div>
  );
}

/**
 * Pressing the mouse on a button would move the focus to it. Preventing the default of mousedown
 * stops that, and the click still arrives.
 */
const keepFocus = (event: { preventDefault(): void }) => event.preventDefault();

/**
 * One row: the present name of the file, then when and where it was transcribed. The number of
 * times is mentioned only from the second time on.
 */
function RepeatedFile({
  t,
  name,
  previous,
  onOpen,
}: RepeatedFileEntry & Pick<RepeatedFilesNoticeProps, 't' | 'onOpen'>) {
  const language = useSettingsStore(({ uiLanguage }) => uiLanguage);
  const { times, at, place } = previous;
  // The title comes from the refreshed origin and not straight from the stored record; the row and
  // the label of its button both use it.
  const { title } = refreshProcessEntityOrigin(place);
  // The stored time has to make a valid date, because toISOString throws on an invalid one.
  const when = formatRelativeTime(new Date(at).toISOString(), language);
  return (
    <li>
      <span>
        <span title={name}>{name}</span> ·{' '}
        {t(times > 1 ? 'repeats.whereTimes' : 'repeats.where', { when, title, times })}
      </span>
      <Button
        size="icon-xs"
        variant="ghost"
        leftIcon="open_in_new"
        title={t('repeats.open')}
        aria-label={t('repeats.openLabel', { title })}
        onMouseDown={keepFocus}
        onClick={() => onOpen(previous)}
      />
    </li>
  );
}
