/** Says in a few words who is recorded. */
import type { IconName } from '@quenvarlis/design-tokens';
import type { Translate } from '@/foundation/i18n/use-t';
import { isRecording, type LiveState } from '@/recordings/live/live-state';

interface SourceLabel {
  readonly label: string;
  /** Somebody is missing. */
  readonly warning: boolean;
  readonly icon: IconName;
}

type Source = Pick<LiveState, 'source' | 'captureMode' | 'captureWarning' | 'status'>;

/** `isBrief` where the warning stands elsewhere in full. */
export function meetingSourceLabel(state: Source, t: Translate, isBrief = false): SourceLabel {
  const { source, captureMode, captureWarning, status } = state;
  const isCall = source === 'system';
  // The microphone alone counts as a loss for a call and not for another source: mode 'mic' with
  // source 'system' warns and gives 'sourceMicFallback', otherwise it is plain 'sourceMicOnly'.
  const isMicAlone = isCall && (captureMode === 'mic-only' || captureMode === 'mic');
  const isPreparing = isCall && status === 'starting';
  const warning = captureWarning !== null || isMicAlone;
  const isComputerHeard = captureMode === 'system+mic' || captureMode === 'system' || isPreparing;

  // The order decides: a call that is still starting but already has a mode shows that mode, and
  // 'sourceSystemMicPreparing' is left for a start without one.
  const key = () => {
    if (captureMode === 'system+mic') return 'sourceSystemMic';
    if (captureMode === 'system') return 'sourceSystemOnly';
    if (isMicAlone) return 'sourceMicFallback';
    if (isPreparing) return 'sourceSystemMicPreparing';
    // No mode means that nobody is heard only while recording; before and after, the label stays
    // 'sourceMicOnly'.
    return captureMode === null && isRecording({ status }) ? 'sourceNone' : 'sourceMicOnly';
  };
  return {
    label: (!isBrief && captureWarning) || t(`editor.meeting.${key()}`),
    warning,
    icon: warning ? 'warning' : isComputerHeard ? 'desktop_windows' : 'mic',
  };
}
