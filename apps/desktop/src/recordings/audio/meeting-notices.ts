/**
 * What a person should know while a meeting is recorded, such as that another microphone is in use: short notices in the meeting's
 * block, one of each kind, with buttons that answer them. Who isn't looking at the page gets a notification of the system, too.
 */
import type { IconName } from '@quenvarlis/design-tokens';
import { create } from 'zustand';
import { reportError } from '@/foundation/failures/report-error';
import { type NotificationInput, useNotificationsStore } from '@/foundation/failures/notifications';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/recordings/translate';
import { closeOutsideNotices, notifyOutside, openOutsideKinds } from './outside-notices';

export type NoticeTone = 'info' | 'warning' | 'error';

export interface MeetingNotice {
  readonly kind: string;
  readonly tone: NoticeTone;
  readonly icon: IconName;
  readonly message: string;
  /** Gives the buttons, unless the notice has its own. */
  readonly actionId?: string;
  readonly answers?: readonly NoticeAnswer[];
  /** The context of the notification that says the same. */
  readonly mirrors?: string;
}

export interface NoticeAnswer {
  readonly label: string;
  readonly icon?: IconName;
  readonly run: () => unknown;
  /** The notice stays after the answer. */
  readonly stays?: true;
  /** Shown, but not to be pressed. */
  readonly busy?: true;
}

export const useMeetingNoticesStore = create<{ readonly notices: readonly MeetingNotice[] }>()(() => ({ notices: [] }));

const shown = () => useMeetingNoticesStore.getState().notices;
const show = (notices: readonly MeetingNotice[]) => useMeetingNoticesStore.setState({ notices });
const shownOf = (kind: string) => shown().find((notice) => notice.kind === kind);

let isMuted = false;
/** The messages that the person closed, by the kinds of their notices. */
const snoozed = new Map<string, string>();

interface ShowOptions {
  /** Also when the person closed the same notice, or has just been told outside. */
  readonly again?: boolean;
  readonly outside?: { readonly title: string; readonly body: string; readonly urgent?: boolean };
}

export function showMeetingNotice(notice: MeetingNotice, { again = false, outside }: ShowOptions = {}): void {
  const { kind, message } = notice;
  if (isMuted || (!again && snoozed.get(kind) === message)) return;
  snoozed.delete(kind);
  const earlier = shownOf(kind);
  show(earlier ? shown().map((other) => (other === earlier ? notice : other)) : [...shown(), notice]);
  if (outside && (again || earlier?.message !== message)) notifyOutside(kind, outside);
}

/** Sets the answers of a notice. Without any, those of its action id come back. */
export function setMeetingNoticeAnswers(kind: string, answers?: readonly NoticeAnswer[]): void {
  show(shown().map((notice) => (notice.kind === kind ? { ...notice, answers } : notice)));
}

/** For the button that closes a notice: the same message doesn't come back, another one does. */
export function snoozeMeetingNotice(kind: string): void {
  const notice = shownOf(kind);
  if (!notice) return;
  snoozed.set(kind, notice.message);
  remove([kind]);
}

/** Removes notices of these kinds; without kinds all of them, and new ones may show again. */
export function clearMeetingNotices(kinds?: readonly string[]): void {
  if (!kinds) isMuted = false;
  const gone = kinds ?? [...shown().map(({ kind }) => kind), ...openOutsideKinds(), ...snoozed.keys()];
  for (const kind of gone) snoozed.delete(kind);
  if (!kinds || kinds.includes(COMPUTER_AUDIO)) isRetryingSystemAudio = false;
  remove(gone);
}

/** Removes all notices and shows no others until they are cleared. */
export function muteMeetingNotices(): void {
  clearMeetingNotices();
  isMuted = true;
}

function remove(kinds: readonly string[]): void {
  if (kinds.some(shownOf)) show(shown().filter(({ kind }) => !kinds.includes(kind)));
  closeOutsideNotices(kinds);
}

// Answers

interface NoticeActionSpec {
  readonly labelKey: TextKey;
  readonly run: () => unknown;
  readonly stays?: true;
}

type NoticeActionResolver = (actionId: string) => readonly NoticeActionSpec[] | undefined;

let resolveAction: NoticeActionResolver = () => undefined;

/** For the meeting that runs: what can be done about a notice. */
export function setNoticeActionResolver(resolver: NoticeActionResolver): void {
  resolveAction = resolver;
}

const ANSWER_ICONS: ReadonlyMap<TextKey, IconName> = new Map<TextKey, IconName>([
  ['meetingPaused.resume', 'play_arrow'],
  ['meetingNoVoice.end', 'stop'],
  ['meetingNoVoice.keep', 'radio_button_checked'],
  ['meetingSystemLost.retry', 'refresh'],
]);

export function meetingNoticeAnswers({ answers, actionId }: MeetingNotice): readonly NoticeAnswer[] {
  if (answers) return answers;
  const specs = (actionId && resolveAction(actionId)) || [];
  return specs.map(({ labelKey, run, stays }) => ({
    label: translateNow(labelKey),
    icon: ANSWER_ICONS.get(labelKey),
    run,
    stays,
  }));
}

export function answerMeetingNotice({ kind, mirrors }: MeetingNotice, answer: NoticeAnswer): void {
  if (!answer.stays) {
    if (mirrors) dismissMeetingNotices([mirrors]);
    clearMeetingNotices([kind]);
  }
  // Later, because an answer may end what shows the notice.
  setTimeout(async () => {
    try {
      await answer.run();
    } catch (failure) {
      reportError('meeting.notice.answer', failure);
    }
  });
}

// Notices and notifications that say the same

export const MEETING_PAUSED_NOTICE = 'meeting.paused';
export const NO_VOICE_NOTICE = 'audio.meeting.noVoice';
export const NOTHING_RECORDED_NOTICE = 'audio.meeting.nothingRecorded';
export const MIC_FOLLOWED_NOTICE = 'audio.meeting.micFollowed';
export const MIC_DISCONNECTED_NOTICE = 'audio.meeting.micDisconnected';
export const SYSTEM_SILENT_NOTICE = 'audio.meeting.systemSilent';

export const MEETING_PAUSED_NOTICE_ID = 'meeting-paused';
export const RETRY_AUDIO_NOTICE_ID = 'meeting-retry-audio';

const MIRRORS: ReadonlyMap<string | undefined, Pick<MeetingNotice, 'kind' | 'icon'>> = new Map([
  [MEETING_PAUSED_NOTICE, { kind: 'paused', icon: 'pause_circle' }],
  [NO_VOICE_NOTICE, { kind: 'noVoice', icon: 'voice_over_off' }],
]);

/** The notices that go with the notifications of a context. */
const KINDS_OF_CONTEXT: ReadonlyMap<string, string> = new Map([
  [MEETING_PAUSED_NOTICE, 'paused'],
  [NO_VOICE_NOTICE, 'noVoice'],
  [MIC_FOLLOWED_NOTICE, 'mic'],
  [SYSTEM_SILENT_NOTICE, 'computerAudioSilent'],
]);

const ABOUT_A_MEETING = [MEETING_PAUSED_NOTICE, NO_VOICE_NOTICE, NOTHING_RECORDED_NOTICE, MIC_FOLLOWED_NOTICE];

export function dismissMeetingNotices(contexts: readonly string[] = ABOUT_A_MEETING): void {
  dismissNotifications(contexts);
  clearMeetingNotices(contexts.flatMap((context) => KINDS_OF_CONTEXT.get(context) ?? []));
}

function dismissNotifications(contexts: readonly string[]): void {
  const { items, dismiss } = useNotificationsStore.getState();
  for (const { id, context } of items) if (context && contexts.includes(context)) dismiss(id);
}

/** Takes the place of an earlier notification of the same context, and gives the id of the new one. */
export function reportCaptureProblem(item: NotificationInput & { readonly context: string }, tone: NoticeTone): string {
  const { context, message, detail, actionId } = item;
  dismissMeetingNotices([context]);
  const mirror = MIRRORS.get(context);
  if (mirror) {
    const text = detail ? `${message} ${detail}` : message;
    const noticeTone = tone === 'error' ? 'error' : 'warning';
    showMeetingNotice({ ...mirror, tone: noticeTone, message: text, actionId, mirrors: context }, { again: true });
  }
  return useNotificationsStore.getState().push(item, tone);
}

/** For a recording that waits for the person to go on. */
export function reportMeetingPaused(message: string): void {
  const detail = translateNow('meetingPaused.detail');
  const notice = { context: MEETING_PAUSED_NOTICE, message, detail, actionId: MEETING_PAUSED_NOTICE_ID };
  reportCaptureProblem(notice, 'warning');
}

// The computer's own sound

const COMPUTER_AUDIO = 'computerAudio';
let isRetryingSystemAudio = false;

/** One try at a time to get the computer's sound back. Its notice says meanwhile that it runs. */
export async function runSystemAudioRecovery(step: () => unknown): Promise<void> {
  if (isRetryingSystemAudio) return;
  isRetryingSystemAudio = true;
  const label = translateNow('meetingSystemLost.retrying');
  setMeetingNoticeAnswers(COMPUTER_AUDIO, [{ label, icon: 'refresh', run: () => undefined, stays: true, busy: true }]);
  try {
    await step();
  } finally {
    if (takeSystemAudioRetryFlag()) setMeetingNoticeAnswers(COMPUTER_AUDIO);
  }
}

/** Whether such a try runs. Who asks takes over to tell of its end. */
export function takeSystemAudioRetryFlag(): boolean {
  const isRetrying = isRetryingSystemAudio;
  isRetryingSystemAudio = false;
  return isRetrying;
}
