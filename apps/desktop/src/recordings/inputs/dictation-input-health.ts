/**
 * Listens along while somebody dictates, and says so when their microphone gives nothing or hardly hears them. Where it gives sound but
 * no voice, the others are tried once, unless somebody was heard through it before.
 */
import { create } from 'zustand';
import { reportError } from '@/foundation/failures/report-error';
import { describeAudioInputLabel } from '@/recordings/audio/audio-input-options';
import { resolveDefaultMicDeviceId } from '@/recordings/audio/default-microphone';
import { translateNow } from '@/recordings/translate';
import { type FoundInput, LISTENING, type ListeningDependencies } from './input-signal';
import { VOICE } from './loudness';
import { micDisplayName } from './meeting-input-store';
import { type Notify, type SwitchInput, checkFallbackRecovered, notifyInInbox, zeroInputWatcher } from './mic-fallback';
import { micLabelOf, sourceOf } from './mic-label';
import { rememberVoiceHeardInput, wasVoiceHeard } from './voice-heard-inputs';
import { probeInputsForVoice } from './voice-probe';

/**
 * What the screen shows of the running dictation. `micQuiet` is never true without `micAlert`, and
 * a voice found elsewhere makes both true at the next look.
 */
export interface DictationInputHealth {
  readonly active: boolean;
  /** The microphone gives nothing, or no voice. */
  readonly micAlert: boolean;
  /** It gives something, but no voice. */
  readonly micQuiet: boolean;
  /**
   * Stays after the watch has ended, while the alerts are cleared.
   */
  readonly micLabel: string;
  readonly micIsDefault: boolean;
  /** The microphone that hears the person instead. */
  readonly voiceElsewhere: FoundInput | null;
}

const QUIET: DictationInputHealth = {
  active: false,
  micAlert: false,
  micQuiet: false,
  micLabel: '',
  micIsDefault: false,
  voiceElsewhere: null,
};

export const useDictationInputHealthStore = create<DictationInputHealth>()(() => QUIET);

const read = useDictationInputHealthStore.getState;
const show = useDictationInputHealthStore.setState;

const TICK_MS = 250;
const NO_SIGNAL_MS = 10_000;
const NO_VOICE_MS = 15_000;
const PROBE_AFTER_MS = 3000;
const NOTICE_COOLDOWN_MS = 60_000;

/**
 * There is one watch at a time, because all of them write to the same store: a new one first ends
 * the one before.
 */
let stopCurrent = (): void => undefined;
/**
 * Outlives the single dictation, so starting again doesn't repeat the warning within a minute. The
 * first one passes, as any moment lies endlessly far from -Infinity.
 */
let lastNoticeAt = -Infinity;

/** `switchTo` continues the dictation on another microphone. Gives the function that ends the watch. */
export function startDictationInputHealth(
  stream: MediaStream,
  notify: Notify = notifyInInbox,
  dependencies: Partial<ListeningDependencies> = {},
  { switchTo }: { readonly switchTo?: SwitchInput } = {},
): () => void {
  stopCurrent();
  const listening = { ...LISTENING, ...dependencies };
  const { createReader, now } = listening;
  const over = new AbortController();
  const { signal } = over;
  const stop = () => {
    // A second call must do nothing: by then a newer watch may own the store, and this one would
    // wipe its state.
    if (signal.aborted) return;
    over.abort();
    const { micLabel, micIsDefault } = read();
    show({ ...QUIET, micLabel, micIsDefault });
  };
  signal.addEventListener('abort', () => reader?.close(), { once: true });
  const reader = createReader(stream, stop);
  if (!reader) return stop;
  stopCurrent = stop;

  const startedAt = now();
  const { deviceId, label } = sourceOf(stream);
  const isDefault = !deviceId || deviceId === 'default';
  // Tomorrow another one may be the default, and nobody has spoken into that.
  const input = isDefault ? `default ${label}` : deviceId;
  const request = { kind: 'dictation', notify, listening, signal } as const;
  const watchZeros = switchTo && zeroInputWatcher({ ...request, switchTo });
  let [hasSignal, hasVoice] = [false, false];
  // The other microphones are tried only where the dictation can move to one of them.
  let isProbeDue = switchTo !== undefined && !wasVoiceHeard(input);

  // Runs before `look` reads the store, so a find on another microphone is gone by the time the
  // alert is worked out.
  const hearVoice = () => {
    hasVoice = true;
    rememberVoiceHeardInput(input);
    if (read().voiceElsewhere) show({ voiceElsewhere: null });
  };

  const look = () => {
    if (!reader.isListening()) return;
    const level = reader.read();
    const passed = now() - startedAt;
    hasSignal ||= level > 0;
    if (level >= VOICE && !hasVoice) hearVoice();
    // Without any signal no probe starts, however long it lasts. The flag falls before the call,
    // or the next look would start a second one.
    if (isProbeDue && hasSignal && !hasVoice && passed >= PROBE_AFTER_MS) {
      isProbeDue = false;
      void probe();
    }
    const isSwitching = watchZeros?.(now(), level) === true;
    // Pure zeros alert after 10 seconds, sound without a voice after 15. When the first sound
    // comes at 12, the limit moves up to 15 and the alert is withdrawn until then.
    const isUnheard = !hasVoice && passed >= (hasSignal ? NO_VOICE_MS : NO_SIGNAL_MS);
    const { voiceElsewhere, ...earlier } = read();
    // A switch under way holds back only the alert for being unheard. A voice found elsewhere
    // alerts at once, even at four seconds.
    const micAlert = (isUnheard && !isSwitching) || voiceElsewhere !== null;
    const micQuiet = micAlert && (hasSignal || voiceElsewhere !== null);
    if (micAlert === earlier.micAlert && micQuiet === earlier.micQuiet) return;
    show({ micAlert, micQuiet });
    // Warns only when the alert begins, and leaves a voice found elsewhere to the notice that
    // `probe` sends.
    if (micAlert && !earlier.micAlert && !voiceElsewhere) warn(micQuiet);
  };

  const warn = (isQuiet: boolean) => {
    if (now() - lastNoticeAt < NOTICE_COOLDOWN_MS) return;
    lastNoticeAt = now();
    const name = micDisplayName(read(), translateNow);
    notify({
      context: 'audio.dictation.micSilent',
      message: translateNow(isQuiet ? 'dictation.micQuiet.named' : 'audio.meeting.micSilentNamed', { name }),
      detail: translateNow('dictation.micSilent.hint'),
    });
  };

  const probe = async () => {
    const isWanted = () => !signal.aborted && !hasVoice;
    try {
      // The default one is resolved to its own id, so that the probe is told which microphone is
      // already in use.
      const own = isDefault ? await resolveDefaultMicDeviceId() : deviceId;
      const voiceElsewhere = await probeInputsForVoice([own], VOICE, createReader, isWanted);
      if (!voiceElsewhere) return;
      // The voice may have reached this one in the same moment.
      tick();
      // The look just taken may have heard the voice or ended the watch; then the find is dropped
      // without a notice.
      if (!isWanted()) return;
      show({ voiceElsewhere });
      // Raises the alert together with the find instead of up to 250 ms later.
      tick();
      const name = describeAudioInputLabel(voiceElsewhere.label, translateNow) || translateNow('audio.input.another');
      notify({
        context: 'audio.dictation.voiceElsewhere',
        message: translateNow('dictation.voiceElsewhere.notice', { name }),
        detail: translateNow('dictation.voiceElsewhere.hint'),
        tone: 'info',
      });
    } catch (failure) {
      reportError('audio.dictation.voiceProbe', failure);
    }
  };

  const tick = () => {
    try {
      // `probe` also calls this after a wait, when the timer has perhaps been cleared already.
      if (!signal.aborted) look();
    } catch (failure) {
      // Ends the watch at the first failure, which would otherwise be reported four times a
      // second.
      stop();
      reportError('audio.dictation.inputHealth', failure);
    }
  };
  const timer = setInterval(tick, TICK_MS);
  signal.addEventListener('abort', () => clearInterval(timer), { once: true });

  // Has to come before the first tick, which compares its result with what the store holds.
  show({ ...QUIET, active: true });
  // A label that arrives after the end is dropped, as it could land on the next dictation.
  void micLabelOf(stream, 'audio.dictation.micLabel').then((label) => signal.aborted || show(label));
  tick();
  void checkFallbackRecovered(listening);
  return stop;
}
