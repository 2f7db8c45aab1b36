/**
 * Plays one recording through an audio element. Whatever has to wait, until the sound is loaded, its address renewed or a
 * new place found, is kept as one wish: from where, and whether to play. The latest wish counts.
 */
import { clamp } from '@/domain/numbers';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { isServerAudioUrl, isTranscribeAudioNotFound, resolveServerAudioUrl } from './server-audio';

export interface PlaybackState {
  /** In seconds, as are all times here. */
  readonly position: number;
  /** 0 until it is known. */
  readonly duration: number;
  readonly isPlaying: boolean;
}

export interface RecordingPlayback {
  toggle(): void;
  /** A place before the start or behind the end leads to the start or the end. */
  startAt(position: number, play: boolean): void;
  setRate(rate: number): void;
  stop(): void;
}

export interface PlaybackEvents {
  readonly onChange: (state: PlaybackState) => void;
  /** While it plays, and with every jump. */
  readonly onPosition: (position: number) => void;
}

/** After a new address fails, too, the fault lies elsewhere. */
const RENEW_PAUSE_MS = 10_000;
/** Some sounds never tell that a new place was found. */
const LONGEST_SEEK_MS = 160;

export function playRecording(
  audio: HTMLAudioElement,
  audioUrl: string,
  { onChange, onPosition }: PlaybackEvents,
): RecordingPlayback {
  const life = new AbortController();
  const { signal } = life;
  let wish: { readonly position: number; play: boolean } | null = null;
  let position = 0;
  let renewedAt = -Infinity;
  /** An element with an error says that it is paused, before it tells so. */
  let wasPlaying = false;

  const report = () => onChange({ position, duration: durationOf(audio), isPlaying: wish?.play ?? !audio.paused });
  const mayRenew = () => isServerAudioUrl(audioUrl) && performance.now() - renewedAt >= RENEW_PAUSE_MS;

  const load = async () => {
    const renew = audio.error !== null && mayRenew();
    if (renew) renewedAt = performance.now();
    try {
      const url = await resolveServerAudioUrl(audioUrl, { renew });
      if (!signal.aborted) audio.src = url;
    } catch (failure) {
      fail(failure);
    }
  };

  const fail = (failure: unknown) => {
    if (signal.aborted) return;
    wish = null;
    audio.pause();
    report();
    // Who shows a player hears of recordings that are gone, whoever finds out.
    if (isTranscribeAudioNotFound(failure)) return;
    reportError('editor.audio-player', failure, { message: translateNow('notes.audioLoadError') });
  };

  /** Refused by the browser, the sound stays paused, and the person sees it. */
  const play = () => void audio.play().catch(report);

  const fulfil = () => {
    const current = wish;
    if (!current) return report();
    audio.pause();
    position = clamp(current.position, 0, durationOf(audio) || Infinity);
    audio.currentTime = position;
    const end = () => {
      if (wish !== current || signal.aborted) return;
      wish = null;
      // From its end a recording would play from the start.
      if (current.play && position !== audio.duration) play();
      report();
    };
    audio.addEventListener('seeked', end, { once: true, signal });
    setTimeout(end, LONGEST_SEEK_MS);
  };

  const startAt = (from: number, play: boolean) => {
    position = clamp(from, 0, durationOf(audio) || Infinity);
    wish = { position, play };
    onPosition(position);
    if (audio.error) void load();
    else if (audio.readyState >= audio.HAVE_METADATA) fulfil();
    report();
  };

  const onError = () => {
    if (!mayRenew()) return fail(new Error(audio.error?.message || `media_error_${audio.error?.code ?? 'unknown'}`));
    wish ??= { position, play: wasPlaying };
    void load();
  };
  const onPlayOrPause = () => {
    wasPlaying = !audio.paused;
    report();
  };
  const onTime = () => {
    if (wish) return;
    position = audio.currentTime;
    onPosition(position);
    report();
  };

  audio.addEventListener('loadedmetadata', fulfil, { signal });
  audio.addEventListener('error', onError, { signal });
  audio.addEventListener('timeupdate', onTime, { signal });
  audio.addEventListener('play', onPlayOrPause, { signal });
  audio.addEventListener('pause', onPlayOrPause, { signal });
  audio.addEventListener('durationchange', report, { signal });
  void load();

  return {
    startAt,
    toggle() {
      if (wish) wish.play = !wish.play;
      else if (audio.error || audio.readyState < audio.HAVE_METADATA) startAt(position, true);
      else if (audio.paused) play();
      else audio.pause();
      report();
    },
    setRate(rate) {
      // The first one alone is lost with the next address.
      audio.playbackRate = rate;
      audio.defaultPlaybackRate = rate;
    },
    stop() {
      life.abort();
      audio.pause();
      audio.removeAttribute('src');
      audio.load();
    },
  };
}

function durationOf({ duration }: HTMLAudioElement): number {
  return Number.isFinite(duration) ? duration : 0;
}
