/** What follows the recording for as long as the page lives, and what the recording follows: the account, the computer and the app's end. */
import type { StoreApi } from 'zustand';
import { beforeAccountChange } from '@/foundation/account/account-session';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import {
  type FlushOptions,
  onDocumentsSaveSettled,
  registerDocumentsFlushHook,
} from '@/foundation/storage/documents-flush';
import { clearMeetingNotices, dismissMeetingNotices, reportMeetingPaused } from '@/recordings/audio/meeting-notices';
import { saveTextBackup } from '@/recordings/audio/backup/text-backup';
import { closeMeetingAlerts, raiseMeetingAlert } from '@/recordings/capture/meeting-alerts';
import { noteSegmentHeard } from '@/recordings/inputs/meeting-input-health';
import { translateNow } from '@/recordings/translate';
import { isEnding, type LiveMachine } from './steps/live-machine';
import { reportLiveProgress } from './live-process-row';
import { abandonGapRecovery, currentLiveRun, endCaptureRun, liveGapSnapshot } from './live-run';
import { bindLiveSegmentSink, segmentKey } from './live-segments';
import { isOn, isOver, type LivePorts, type LiveState, NO_TARGET, NO_TEXT } from './live-state';
import { withTranslationStatus } from './meeting-translation';

/**
 * Connects the page's one store with the app: account changes, quitting, the notices, and keeping the computer awake.
 */
export function followLiveRecording(store: Pick<StoreApi<LiveState>, 'subscribe'>, machine: LiveMachine): void {
  takeSegments(machine);
  beforeAccountChange(() => void leaveAccount(machine));
  followAppEnd(machine);
  const keepAwake = awakeKeeper();
  // Nothing has been told yet, so this reaches the host even though it is false, and later calls
  // are measured against it.
  keepAwake(false);
  store.subscribe((state, before) => {
    // An automatic resume that is still starting counts as paused here, so it doesn't keep the
    // computer awake.
    keepAwake(isOn(state) && !(state.status === 'starting' && state.autoResuming));
    // Acts once, on the step from a recording to its end, and not on each later change of an ended
    // state.
    if (!isOver(state) || isOver(before)) return;
    dismissMeetingNotices();
    clearMeetingNotices();
    closeMeetingAlerts();
  });
  getDesktopBridge()?.onHiddenToTray?.(() => {
    const { status, autoResuming } = machine.get();
    const isPaused = status === 'paused' || (status === 'starting' && autoResuming);
    if (isPaused || isOn({ status })) {
      raiseMeetingAlert(isPaused ? 'hiddenToTrayPaused' : 'hiddenToTray', { evenIfFocused: true });
    }
  });
}

function takeSegments({ get, set }: LivePorts): void {
  bindLiveSegmentSink({
    getSegments: () => get().segments,
    getStatus: () => get().status,
    appendSegment(segment) {
      // A text that arrives also clears the error shown, since the stream evidently works.
      set({ segments: [...get().segments, segment], error: null });
      noteSegmentHeard(segment.channel ?? undefined);
    },
    replaceSegments: (segments) => set({ segments }),
    updateSegment(key, change) {
      set({ segments: get().segments.map((segment) => (segmentKey(segment) === key ? change(segment) : segment)) });
    },
    setTranslationStatus(status, error) {
      const { translation, segments } = get();
      // Takes the segments as they are now, so "ready" for one text still shows "translating"
      // while another waits.
      if (translation) set({ translation: withTranslationStatus(translation, segments, status, error) });
    },
    onSegmentAppended() {
      const run = currentLiveRun();
      if (run) reportLiveProgress(run.processId, get().segments.length);
    },
  });
}

/** The next account never finds a word of it. */
async function leaveAccount({ set, close }: LiveMachine): Promise<void> {
  const run = currentLiveRun();
  // Compared before anything is awaited, while the token still belongs to the account that is
  // leaving. A run without an owner, or of another account, is left alone.
  if (!run || run.accountOwner === null || run.accountOwner !== currentApiTokenOwner()) return;
  // It may have ended already, and be waiting for text that is still missing.
  abandonGapRecovery();
  await close('stop');
  // Another run may have begun while this one closed, and its text must not be wiped.
  if (currentLiveRun() !== run) return;
  endCaptureRun();
  set({ ...NO_TEXT, ...NO_TARGET });
}

/** Only changes are told. */
function awakeKeeper(): (isAwake: boolean) => void {
  let told: boolean | undefined;
  return (isAwake) => {
    if (isAwake === told) return;
    // Set before the host has answered, so a call that fails is logged and not repeated until the
    // value changes.
    told = isAwake;
    // Being async, it turns an error thrown at once into a rejection, so the `catch` below gets
    // both kinds. Without a bridge it does nothing.
    const tell = async () => getDesktopBridge()?.setMeetingKeepAwake?.(isAwake);
    tell().catch((failure: unknown) => logErrorOnly('live.keepAwake', failure));
  };
}

/** For who has the microphone's permission: the host may offer to record meetings. */
export function markMicOfferEligible(): void {
  const tell = async () => getDesktopBridge()?.micOffer?.markEligible?.();
  tell().catch((failure: unknown) => logErrorOnly('live.micOffer', failure));
}

// The app's end

const QUIT_SESSION = 'reunion-pendiente';

function followAppEnd(machine: LiveMachine): void {
  const { get, close } = machine;
  let wasOn = false;
  registerDocumentsFlushHook(async () => {
    // A recording that is over but still closing passes on, so that quitting waits for it.
    if (isOver(get()) && !machine.closing) return;
    // False when a close was already under way: the person asked for that one, so nobody needs to
    // hear that quitting paused the recording.
    wasOn = isOn(get()) && !machine.closing;
    // The app may stay open after all, and then what is only paused gets its text at its end.
    if (isEnding(machine)) abandonGapRecovery();
    // A pause, not a stop, so the recording can go on if the app stays open after all.
    await close('pause');
  }, 'capture');
  // The state is read when the hook runs, so the copy holds what has come in by then.
  registerDocumentsFlushHook((options) => saveText(get(), options));
  onDocumentsSaveSettled(() => {
    // Reached while the page still lives: the recording was on, quitting paused it, and nobody has
    // resumed or ended it since.
    const isLeft = wasOn && get().status === 'paused';
    // Cleared before the return, so that a later save doesn't tell of the same pause again.
    wasOn = false;
    if (!isLeft) return;
    reportMeetingPaused(translateNow('meetingPaused.quitCanceled'));
    raiseMeetingAlert('quitPaused', { evenIfFocused: true });
  });
}

async function saveText(state: LiveState, options: FlushOptions): Promise<void> {
  const { targetTitle: title, segments, interims, untranscribedGaps } = state;
  // With neither segments nor interim text no copy is written, even if there are gaps.
  if (segments.length === 0 && interims.length === 0) return;
  const interimText = interims.map(({ text }) => text).join(' ');
  // Gaps already in the state and those the current run still holds are kept in different places;
  // the copy needs both to show where text is lacking.
  const gaps = [...untranscribedGaps, ...liveGapSnapshot()];
  const copy = { title, segments, interimText, ...(gaps.length > 0 && { untranscribedGaps: gaps }) };
  await saveTextBackup(QUIT_SESSION, JSON.stringify(copy), options);
}
