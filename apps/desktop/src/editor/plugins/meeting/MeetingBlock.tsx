/**
 * The meeting that runs, at the place where its text will stand: whether it records, whom it hears, what was said just now, and what the
 * person can do. It takes itself out of the note when its meeting is over, or is another one.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { useEffect, useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { formatMsClock } from '@/domain/durations';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { useT } from '@/foundation/i18n/use-t';
import { useMeetingNoticesStore } from '@/recordings/audio/meeting-notices';
import { liveDeliveryEntry } from '@/recordings/inline-processing/live-deliveries';
import { removeMeetingRecordingBlock } from '@/recordings/inline-processing/meeting-block';
import { isOver, type LiveState } from '@/recordings/live/live-state';
import { useLiveStore } from '@/recordings/live/live-store';
import { meetingIsClosing } from '@/recordings/meeting/meeting-finish';
import { useMeetingStore } from '@/recordings/meeting/meeting-store';
import '@/recordings/translate';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { useFocusBack } from '../use-focus-back';
import { LiveTurns } from './LiveTurns';
import { AlertButton, CloseButton, MeetingAlert } from './MeetingAlert';
import { MeetingInputs, MeetingMeters, MuteButton } from './MeetingInputs';
import { MeetingMoreMenu } from './MeetingMoreMenu';
import { MeetingNotices } from './MeetingNotices';
import { MeetingTranslationControl } from './MeetingTranslationControl';
import {
  dismissMeetingScreenshot,
  insertMeetingScreenshot,
  screenshotStatusOf,
  useMeetingRecordingStatusStore,
} from './meeting-screenshot';
import { meetingSourceLabel } from './meeting-source-label';
import { meetingScreenshotTimeMark } from './meeting-time';
import { useWrittenText } from './written-text';

/**
 * The recording id says which meeting this block stands for. The view is the editor that holds it:
 * the block is removed through it, screenshots are inserted through it, and focus goes back to it
 * after a cancel.
 */
export interface MeetingBlockProps {
  readonly recordingId: string;
  readonly view: EditorView;
}

export function MeetingBlock({ recordingId, view }: MeetingBlockProps) {
  // The store knows one meeting at a time, so the flag alone isn't enough. A block for recording
  // "a" stops being ours when no meeting is active, and also when the active one is "b".
  const isOurs = useMeetingStore((meeting) => meeting.active && meeting.recordingId === recordingId);
  const isMinimized = useMeetingStore(({ minimized }) => minimized);
  // Runs again whenever ownership changes. While the block is ours there is nothing to clean up;
  // once it isn't, the removal is put off to a timer of 0 ms, which fires after the current
  // drawing has finished.
  useEffect(() => {
    if (isOurs) return undefined;
    // Not while the editor is still drawing the block.
    const timer = setTimeout(removeMeetingRecordingBlock, 0, view, recordingId);
    // If the block goes away first, or becomes ours again before the timer fires, the removal must
    // not happen any more.
    return () => clearTimeout(timer);
  }, [isOurs, view, recordingId]);
  // Draws nothing between losing the meeting and being removed, so a finished meeting doesn't
  // flash its buttons.
  if (!isOurs) return null;
  // These are two different components, so hiding the meeting unmounts the whole card: its meters
  // stop and an open menu or question is lost. The meeting itself lives in the stores and goes on.
  return isMinimized ? <Marker view={view} /> : <Meeting recordingId={recordingId} view={view} />;
}

/** The small line that stays in the note while the person has hidden the meeting. */
function Marker({ view }: Pick<MeetingBlockProps, 'view'>) {
  const t = useT();
  const place = useRef<HTMLDivElement>(null);
  useFocusBack(place, view);
  // Clearing the flag is all that the button does; MeetingBlock reads the same flag and puts the
  // full card back.
  const { setMinimized } = useMeetingStore();
  return (
    <div ref={place} className="qv-processing-marker">
      <Icon name="graphic_eq" />
      <Status />
      <span>{[t('editor.processing.destination'), t('editor.processing.liveMeeting')].join(' · ')}</span>
      <Button variant="ghost" size="xs" onClick={() => setMinimized(false)}>
        {t('editor.meeting.show')}
      </Button>
    </div>
  );
}

/**
 * Works out once whether sound is recorded and whether it is a call, and hands both down, so that
 * the meters, the mute button and the alerts agree with each other.
 */
function Meeting({ recordingId, view }: MeetingBlockProps) {
  const t = useT();
  const place = useRef<HTMLDivElement>(null);
  useReveal(place);
  useFocusBack(place, view, useIsEnding());
  const isMaximized = useMeetingStore(({ maximized }) => maximized);
  const isCall = useLiveStore(({ source }) => source === 'system');
  // False while starting, paused or reconnecting, and also from the moment that stopping is set,
  // even if the status still says 'recording'. The meters then get no stream, and the mute button
  // and input alerts disappear.
  const isOn = useLiveStore(({ status, stopping }) => status === 'recording' && !stopping);
  return (
    <div
      ref={place}
      className="qv-meeting-card"
      role="group"
      aria-label={t('editor.processing.liveMeeting')}
      data-max={isMaximized}
    >
      <div className="qv-meeting-head">
        <Status />
        <Source />
        <MeetingMeters isOn={isOn} isCall={isCall} />
      </div>
      <Actions recordingId={recordingId} view={view} isOn={isOn} isCall={isCall} />
      <MeetingNotices />
      <MeetingInputs isOn={isOn} isCall={isCall} />
      <ScreenshotAlert recordingId={recordingId} view={view} />
      <MeetingTranslationControl active />
      <LiveTurns />
    </div>
  );
}

/**
 * How old a request may be, in milliseconds, when the card mounts. Without a limit, opening the
 * note much later would still scroll to the meeting.
 */
const REVEAL_MS = 5000;

/** Scrolls to the meeting when somebody asks to see it, also if that was just before its note opened. */
function useReveal(place: { readonly current: HTMLElement | null }): void {
  const askedAt = useMeetingStore(({ revealRequestedAt }) => revealRequestedAt);
  // Runs at mount and on each new request. Asked at 10000 and mounted at 12000, the age is 2000
  // and it scrolls; mounted at 16000, the age is 6000 and it stays put. With 'nearest', a card
  // that is already in view doesn't move.
  useEffect(() => {
    if (askedAt !== null && Date.now() - askedAt < REVEAL_MS) place.current?.scrollIntoView({ block: 'nearest' });
  }, [askedAt, place]);
}

/**
 * Two stores can each say that the end has begun, and either is enough. The second hook must stay
 * to the left of the ||, because on the right it would be skipped whenever isClosing is true, and
 * React needs the same hooks in each render.
 */
function useIsEnding(): boolean {
  const isClosing = useMeetingStore(meetingIsClosing);
  return useLiveStore(({ stopping }) => stopping) || isClosing;
}

/** Whether it records, and for how long. Nobody has the seconds read out. */
function Status() {
  const t = useT();
  const hasBegun = useMeetingStore(({ startedAt }) => startedAt !== null);
  const isClosing = useMeetingStore(meetingIsClosing);
  // The selector returns only the key, so changes in the live store that lead to the same words
  // don't draw this line again.
  const key = useLiveStore((live) => statusKey(live, hasBegun, isClosing));
  // The time element is left empty in the markup; its text is written through this ref from
  // elapsedText, so passing seconds need no state here.
  const elapsed = useWrittenText(elapsedText);
  return (
    <span className="qv-meeting-status" data-testid="meeting-status-label" data-status={key}>
      {t(key)} <time ref={elapsed} />
    </span>
  );
}

/**
 * Called outside of rendering, so it reads the store directly instead of using a hook. Before the
 * meeting has a start time it gives the clock text for 0 ms.
 */
function elapsedText(): string {
  const { startedAt } = useMeetingStore.getState();
  return formatMsClock(startedAt === null ? 0 : meetingScreenshotTimeMark(startedAt));
}

/**
 * The first match wins, so the order is the rule. A paused meeting that is closing reads as ended,
 * and one that is starting because it resumes by itself reads as paused. With status 'starting',
 * no automatic resuming and no start time, it falls through to the starting text.
 */
function statusKey(
  { status, autoResuming, recoveringGaps }: LiveState,
  hasBegun: boolean,
  isClosing: boolean,
): TextKey {
  if (isClosing || recoveringGaps) return 'editor.meeting.ended';
  if (status === 'paused' || (status === 'starting' && autoResuming)) return 'activity.status.paused';
  if (status === 'reconnecting') return 'liveOffline.header';
  // Must come after the paused and offline checks, or a meeting that lost its connection before it
  // began would say that it is starting.
  if (!hasBegun) return 'editor.meeting.starting';
  // Its text may still be on its way into the note, or have failed to get there.
  return isOver({ status }) ? 'editor.meeting.ended' : 'editor.meeting.recordingNow';
}

function Source() {
  const t = useT();
  // The selector builds a new object each time. Comparing it field by field keeps it from counting
  // as changed on every update of the store.
  const live = useLiveStore(
    useShallow(({ source, captureMode, captureWarning, status }) => ({ source, captureMode, captureWarning, status })),
  );
  // True while a notice below already explains the missing sound. The set is declared further
  // down, which works because it is read only when the component renders, after the module has
  // loaded.
  const isTold = useMeetingNoticesStore(({ notices }) => notices.some(({ kind }) => SAME_IN_MORE_WORDS.has(kind)));
  const { label, warning, icon } = meetingSourceLabel(live, t, isTold);
  // Until the capture mode is known, a call is marked 'pending' and everything else 'mic'. This
  // goes into the data attribute only; the visible words come from meetingSourceLabel.
  const mode = live.captureMode ?? (live.source === 'system' ? 'pending' : 'mic');
  // The warning look stays even when a notice tells the same, but the alert role is dropped, so
  // that a screen reader doesn't announce one problem twice.
  return (
    <span
      className="qv-meeting-source"
      role={warning && !isTold ? 'alert' : undefined}
      data-warning={warning || undefined}
    >
      <Icon name={icon} />
      <span data-capture-mode={mode}>{label}</span>
    </span>
  );
}

/** Notices that say what is missing, and what can be done. */
const SAME_IN_MORE_WORDS = new Set(['mic', 'computerAudio']);

interface ActionsProps extends MeetingBlockProps {
  readonly isOn: boolean;
  readonly isCall: boolean;
}

/**
 * Stopping, resuming and the menu all depend on whether the meeting is ending, so that an end that
 * is under way isn't asked for again from here.
 */
function Actions({ recordingId, view, isOn, isCall }: ActionsProps) {
  const t = useT();
  const { maximized, setMaximized } = useMeetingStore();
  const isEnding = useIsEnding();
  const isPaused = useLiveStore(({ status }) => status === 'paused');
  const isAsked = useMeetingNoticesStore(({ notices }) => notices.some(({ kind }) => kind === 'paused'));
  // Being paused is not enough: the button stays away while a notice of the kind 'paused' is in
  // the list, and once the meeting is ending.
  const canResume = isPaused && !isAsked && !isEnding;
  // A function, so the entry is looked up at the press and not kept from an earlier render. Where
  // there is no entry, the press does nothing.
  const delivery = () => liveDeliveryEntry(recordingId);
  // Looked up by recording id, so a capture for another recording doesn't block this button.
  const isCapturing = useMeetingRecordingStatusStore(
    (state) => screenshotStatusOf(state, recordingId).status === 'capturing',
  );
  // Runs after the person has confirmed in the menu's dialog. The cancelling isn't waited for;
  // focus moves to the editor at once.
  const cancel = () => {
    void delivery()?.cancel();
    // The button that asked can't take the focus back.
    view.focus();
  };
  const size = t(maximized ? 'editor.meeting.restorePanel' : 'editor.meeting.maximize');
  return (
    <div className="qv-meeting-actions">
      <Button variant="primary" size="sm" leftIcon="stop" disabled={isEnding} onClick={() => void delivery()?.stop()}>
        {t('editor.meeting.stopInsert')}
      </Button>
      {canResume && (
        <Button variant="outline" size="sm" leftIcon="play_arrow" onClick={() => void useLiveStore.getState().resume()}>
          {t('meetingPaused.resume')}
        </Button>
      )}
      <MuteButton isOn={isOn} isCall={isCall} />
      <Button
        variant="outline"
        size="sm"
        leftIcon="screenshot_monitor"
        title={t('editor.meeting.captureMeetingHint')}
        disabled={isCapturing}
        data-testid="meeting-screenshot"
        onClick={() => takeScreenshot({ recordingId, view })}
      >
        {t(isCapturing ? 'editor.meeting.screenshotBusy' : 'editor.meeting.captureMeeting')}
      </Button>
      <div className="qv-meeting-views">
        <Button
          variant="ghost"
          size="icon"
          leftIcon="south_east"
          title={t('editor.meeting.background')}
          onClick={() => delivery()?.background()}
        />
        <Button
          variant="ghost"
          size="icon"
          leftIcon={maximized ? 'close_fullscreen' : 'open_in_full'}
          title={size}
          aria-pressed={maximized}
          onClick={() => setMaximized(!maximized)}
        />
        <MeetingMoreMenu disabled={isEnding} onCancel={cancel} />
      </div>
    </div>
  );
}

/**
 * Shared by the button and by the retry in the alert. The start time is read at the press and may
 * still be null, which is passed on as it is. The result isn't waited for: progress and failure
 * reach the block through the status store.
 */
function takeScreenshot({ recordingId, view }: MeetingBlockProps): void {
  const { startedAt } = useMeetingStore.getState();
  void insertMeetingScreenshot({ view, recordingId, startedAt });
}

function ScreenshotAlert({ recordingId, view }: MeetingBlockProps) {
  const t = useT();
  // Any status other than 'error' hides the alert, so it goes away by itself when a retry changes
  // the status. An error without a key still shows the alert with both answers, only without
  // words.
  const { status, errorKey } = screenshotStatusOf(useMeetingRecordingStatusStore(), recordingId);
  if (status !== 'error') return null;
  return (
    <MeetingAlert
      icon="screenshot_monitor"
      tone="error"
      text={errorKey ? t(errorKey) : ''}
      testId="meeting-screenshot-error"
    >
      <AlertButton leftIcon="refresh" onClick={() => takeScreenshot({ recordingId, view })}>
        {t('editor.meeting.screenshotRetry')}
      </AlertButton>
      <CloseButton
        label={t('editor.meeting.screenshotDismiss')}
        onClick={() => dismissMeetingScreenshot(recordingId)}
      />
    </MeetingAlert>
  );
}
