/** The bar that plays a transcript's recording. It never changes the note; whoever opens it follows its position. */
import type { IconName } from '@quenvarlis/design-tokens';
import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { formatMinutesSeconds } from '@/domain/durations';
import { useT } from '@/foundation/i18n/use-t';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { recordingDownload } from '@/recordings/playback/download-recording';
import { type PlaybackState, playRecording, type RecordingPlayback } from '@/recordings/playback/recording-playback';
import { isAudioPendingUpload, isServerAudioGone, onServerAudioGone } from '@/recordings/playback/server-audio';
import { Button, type ButtonProps } from '@/ui/Button';
import { Tooltip } from '@/ui/floating/Tooltip';
import { Icon } from '@/ui/Icon';
import { SegmentedControl } from '@/ui/SegmentedControl';

/**
 * Callbacks left out also decide what is drawn: without onClose, onDeleteAudio or onReadAloud the
 * matching control is missing from the bar.
 */
export interface InlinePlayerOptions {
  readonly audioUrl: string;
  /** Of the recording. A downloaded file is named after it. */
  readonly title?: string;
  readonly sourceIcon?: IconName;
  /** In seconds: while it plays, and after every jump. */
  readonly onTimeUpdate?: (seconds: number) => void;
  readonly onClose?: () => void;
  readonly onDeleteAudio?: () => void;
  /**
   * Called after the render that finds the recording gone, so also right after mounting when that
   * was known before.
   */
  readonly onAudioGone?: () => void;
  /** Lets the person have the note read aloud instead. */
  readonly onReadAloud?: () => void;
}

export interface AudioPlayerProps extends InlinePlayerOptions {
  /** Each new object is a jump, also to the same second. */
  readonly jump?: { readonly seconds: number };
}

/**
 * Chooses between two notices and the playing bar. The hooks stand above the early returns because
 * React needs them in the same order on each render. A pending upload is looked at before a
 * missing recording, so its notice wins if both answers are true.
 */
export function AudioPlayer(props: AudioPlayerProps) {
  const { audioUrl, onClose, onAudioGone } = props;
  const t = useT();
  // The snapshot is a plain boolean, so news about another recording doesn't draw this one again;
  // only a changed answer does.
  const isGone = useSyncExternalStore(onServerAudioGone, () => isServerAudioGone(audioUrl));
  // Reads the latest callback without being a dependency. A host that passes a new function on
  // each render is therefore not told again.
  const tellGone = useEffectEvent(() => onAudioGone?.());
  useEffect(() => {
    if (isGone) tellGone();
  }, [isGone]);
  if (isAudioPendingUpload(audioUrl)) {
    return (
      <Notice icon="cloud_upload" hint={t('notes.audioPendingUploadHint')} onClose={onClose}>
        {t('notes.audioPendingUpload')}
      </Notice>
    );
  }
  if (isGone) {
    return (
      <Notice icon="delete" onClose={onClose}>
        {t('borrarAudio.gone')}
      </Notice>
    );
  }
  // The key mounts a new bar for a new address. Position, speed and the prepared download all live
  // in state below it and would otherwise carry over from the previous recording.
  return <PlayerBar key={audioUrl} {...props} />;
}

interface NoticeProps extends Pick<InlinePlayerOptions, 'onClose'> {
  readonly icon: IconName;
  readonly hint?: string;
  readonly children: string;
}

function Notice({ icon, hint = '', children, onClose }: NoticeProps) {
  return (
    <Bar role="status">
      <Icon name={icon} />
      <Tooltip label={hint} disabled={!hint}>
        <span className="qv-audio-notice">{children}</span>
      </Tooltip>
      <CloseButton onClose={onClose} />
    </Bar>
  );
}

/**
 * Shown until playRecording reports for the first time. A duration of 0 also keeps the timeline
 * disabled, so nobody can jump before the length is known.
 */
const STOPPED: PlaybackState = { position: 0, duration: 0, isPlaying: false };

/**
 * Controls don't set the state themselves: they call the playback in the ref, and what it reports
 * through onChange comes back as the state that is drawn.
 */
function PlayerBar({ audioUrl, title, sourceIcon = 'graphic_eq', jump, ...options }: AudioPlayerProps) {
  const { onTimeUpdate, onClose, onDeleteAudio, onReadAloud } = options;
  const t = useT();
  const audio = useRef<HTMLAudioElement>(null);
  const playback = useRef<RecordingPlayback>(null);
  const [state, setState] = useState(STOPPED);
  // As an effect event it may change with each render without stopping and restarting the
  // playback.
  const onPosition = useEffectEvent((seconds: number) => onTimeUpdate?.(seconds));
  // Must stay above the jump effect. Effects run in the order they are written, so a bar mounted
  // with a jump already has its playback when that jump is carried out.
  useEffect(() => {
    if (!audio.current) return;
    const started = playRecording(audio.current, audioUrl, { onChange: setState, onPosition });
    playback.current = started;
    return started.stop;
  }, [audioUrl]);
  useEffect(() => {
    // Compares the object, not the second: two objects that both say 65 make two jumps, while a
    // render with the same object makes none. The true starts a paused recording too.
    if (jump) playback.current?.startAt(jump.seconds, true);
  }, [jump]);

  // An empty title falls back as well, which ?? would not do. The download still gets the title as
  // it was passed.
  const name = title || t('notes.audioShort');
  const isPlaying = state.isPlaying;
  return (
    <Bar role="group" aria-label={name}>
      <audio ref={audio} preload="metadata" />
      <Tooltip label={name}>
        <span className="qv-audio-source">
          <Icon name={sourceIcon} />
        </span>
      </Tooltip>
      {onReadAloud && (
        <VoiceSwitch
          onReadAloud={() => {
            // toggle would start a paused recording, so it is called only to silence one that
            // plays before the voice begins.
            if (isPlaying) playback.current?.toggle();
            onReadAloud();
          }}
        />
      )}
      <IconButton
        className="qv-audio-play"
        leftIcon={isPlaying ? 'pause' : 'play_arrow'}
        title={t(isPlaying ? 'common.pause' : 'common.play')}
        onClick={() => playback.current?.toggle()}
      />
      <Timeline {...state} onJump={(seconds, play) => playback.current?.startAt(seconds, play)} />
      <span className="qv-audio-time">
        {formatMinutesSeconds(state.position)} / {formatMinutesSeconds(state.duration)}
      </span>
      <span className="qv-audio-actions">
        <Speed onChange={(rate) => playback.current?.setRate(rate)} />
        <DownloadButton audioUrl={audioUrl} title={title} />
        {onDeleteAudio && <IconButton leftIcon="delete" title={t('borrarAudio.action')} onClick={onDeleteAudio} />}
        <CloseButton onClose={onClose} />
      </span>
    </Bar>
  );
}

/**
 * The attributes are spread first, so no caller can replace the class or the mouse handler by
 * accident.
 */
function Bar(attributes: ComponentProps<'div'>) {
  return <div {...attributes} className="qv-audio-player" onMouseDown={keepFromEditor} />;
}

/** The player may stand in a note, whose editor would put the caret there, and scroll to it before the press is over. */
function keepFromEditor(event: MouseEvent<HTMLElement>): void {
  event.stopPropagation();
  // The press often lands on an icon inside a button, hence closest and not a look at the target
  // alone.
  const isControl = event.target instanceof Element && event.target.closest('button, input');
  // Buttons and the range input keep the browser's default, which focuses them and lets the thumb
  // be dragged.
  if (!isControl) event.preventDefault();
}

interface TimelineProps extends PlaybackState {
  readonly onJump: (seconds: number, play: boolean) => void;
}

const KEY_STEP_SECONDS = 5;
/**
 * Keys that are not listed, such as Home and End, stay with the browser and arrive through
 * onChange.
 */
const STEPS_BY_KEY = new Map([
  ['ArrowLeft', -KEY_STEP_SECONDS],
  ['ArrowDown', -KEY_STEP_SECONDS],
  ['ArrowRight', KEY_STEP_SECONDS],
  ['ArrowUp', KEY_STEP_SECONDS],
]);

/** A drag passes over the sound in silence and plays from where it ends; keys leave a paused recording paused. */
function Timeline({ position, duration, isPlaying, onJump }: TimelineProps) {
  const t = useT();
  // A ref, because onChange must see the new value at once and nothing drawn depends on it. While
  // it is true each change jumps without playing; endDrag then jumps once more and plays.
  const isDragged = useRef(false);
  // Serves release and cancel alike. Clearing the flag makes a second end of the same drag do
  // nothing.
  const endDrag = ({ currentTarget }: PointerEvent<HTMLInputElement>) => {
    if (isDragged.current) onJump(currentTarget.valueAsNumber, true);
    isDragged.current = false;
  };
  const stepByKey = (event: KeyboardEvent) => {
    const step = STEPS_BY_KEY.get(event.key);
    if (step === undefined) return;
    // Without this the range input would also move by its own step and ask for a second jump
    // through onChange.
    event.preventDefault();
    // The sum isn't limited here: at second 3, ArrowLeft asks for -2 and leaves the limits to
    // startAt.
    onJump(position + step, isPlaying);
  };
  return (
    <input
      type="range"
      className="qv-audio-timeline"
      style={{ backgroundSize: `${duration > 0 ? (100 * position) / duration : 0}% 100%` }}
      aria-label={t('notes.audioPosition')}
      aria-valuetext={formatMinutesSeconds(position)}
      min={0}
      max={duration}
      step="any"
      value={position}
      disabled={duration === 0}
      onPointerDown={() => (isDragged.current = true)}
      onChange={({ target }) => onJump(target.valueAsNumber, isPlaying && !isDragged.current)}
      onPointerUp={endDrag}
      onPointerCancel={endDrag}
      onKeyDown={stepByKey}
    />
  );
}

/**
 * Must stay in rising order and contain 1, since the buttons move by one place and the start is
 * looked up by value.
 */
const PLAYBACK_RATES = [0.75, 1, 1.25, 1.5, 2];

function Speed({ onChange }: { readonly onChange: (rate: number) => void }) {
  const t = useT();
  const [index, setIndex] = useState(PLAYBACK_RATES.indexOf(1));
  // Builds the props of one button. At index 0 a step of -1 finds nothing and disables "slower";
  // at index 4 a step of 1 does so for "faster". From index 1, "faster" moves to index 2 and sets
  // 1.25.
  const step = (by: number) => ({
    disabled: PLAYBACK_RATES[index + by] === undefined,
    onClick: () => {
      setIndex(index + by);
      onChange(PLAYBACK_RATES[index + by] ?? 1);
    },
  });
  return (
    <span className="qv-audio-speed" role="group" aria-label={t('notes.audioSpeed')}>
      <IconButton leftIcon="remove" title={t('notes.audioSlower')} {...step(-1)} />
      <output>{PLAYBACK_RATES[index]}×</output>
      <IconButton leftIcon="add" title={t('notes.audioFaster')} {...step(1)} />
    </span>
  );
}

function DownloadButton({ audioUrl, title }: Pick<InlinePlayerOptions, 'audioUrl' | 'title'>) {
  const t = useT();
  // Prepared once per mount, by the initializer function, and not on each render.
  const [download] = useState(() => recordingDownload(audioUrl, title));
  const [isRunning, setRunning] = useState(false);
  return (
    <IconButton
      leftIcon="download"
      title={t('notes.audioDownload')}
      loading={isRunning}
      onClick={() => {
        setRunning(true);
        // Runs after a failure too, so the button can't stay in its loading state.
        void download().finally(() => setRunning(false));
      }}
    />
  );
}

/**
 * The value is fixed to the recording, since this bar is only shown for one. Choosing the voice
 * leaves the switch to whoever handles onReadAloud.
 */
function VoiceSwitch({ onReadAloud }: { readonly onReadAloud: () => void }) {
  const t = useT();
  const standsInNote = useSettingsStore(({ noteReading }) => noteReading.where === 'note');
  if (!standsInNote) return null;
  return (
    <span className="qv-audio-voice">
      <SegmentedControl
        size="sm"
        labels="none"
        label={t('lectura.source')}
        value="recording"
        onChange={onReadAloud}
        items={[
          { value: 'recording', label: t('lectura.sourceRecording'), icon: 'graphic_eq' },
          { value: 'voice', label: t('lectura.sourceVoice'), icon: 'record_voice_over' },
        ]}
      />
    </span>
  );
}

function CloseButton({ onClose }: Pick<InlinePlayerOptions, 'onClose'>) {
  const t = useT();
  return onClose && <IconButton leftIcon="close" title={t('common.close')} onClick={onClose} />;
}

/**
 * The title is required because the button shows nothing but an icon. Props come last, so a caller
 * may override the look.
 */
function IconButton(props: ButtonProps & { readonly title: string }) {
  return <Button variant="ghost" size="icon-xs" {...props} />;
}
