/**
 * Tells the person what is wrong with the sound of their meeting: in the app, and as a notification of the system while the window is
 * behind others. What was told once isn't told again by a pause or a restart, until there was sound in between.
 */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import {
  NO_VOICE_NOTICE,
  type NoticeAnswer,
  SYSTEM_SILENT_NOTICE,
  clearMeetingNotices,
  dismissMeetingNotices,
  reportCaptureProblem,
  setMeetingNoticeAnswers,
  showMeetingNotice,
} from '@/recordings/audio/meeting-notices';
import type { SystemNotice } from '@/recordings/audio/outside-notices';
import { translateNow } from '@/recordings/translate';
import { notifyInInbox } from './mic-fallback';
import { isTimeToSayOutside, longSilenceMinutes, mayRepeat } from './silence-times';

/** The way to a person who looks elsewhere. */
export interface Outside {
  readonly focused: () => boolean;
  readonly systemNotice: (notice: SystemNotice) => void;
  readonly closeSystemNotices: (tags: readonly string[]) => void;
}

const MIC_SILENT = 'audio.meeting.micSilent';
const LONG_SILENCE = 'audio.meeting.micLongSilent';
const COOLDOWN_MS = 60_000;
const SYSTEM_SILENT_KIND = 'computerAudioSilent';
const LONG_SILENCE_TAG = 'meeting.micLongSilent';
const NO_VOICE_TAG = 'meeting.noVoice';
const OTHERS_TAG = 'meeting.othersUnheard';

/** What the person was told in this meeting, and when. */
interface Told {
  micSilentAt?: number;
  /** Of the silence that lasts. */
  isMicSilent?: boolean;
  longSilenceAt?: number;
  longSilenceOutsideAt?: number;
  systemSilentAt?: number;
  isSystemSilent?: boolean;
  areOthersUnheard?: boolean;
}

let told: Told = {};
/** Of the notification that is open outside. */
let noVoiceMinutes = 0;
let isOthersNoticeOpen = false;

/** For a new meeting. */
export function forgetWarnings(): void {
  told = {};
}

/** Closes the warnings at the end of a recording. What was told stays known. */
export function closeWarnings(outside: Outside): void {
  endNoVoiceWarning(outside);
  hideSystemWarning();
  followUnheardOthers('heard', outside);
  if (told.longSilenceOutsideAt !== undefined) outside.closeSystemNotices([LONG_SILENCE_TAG]);
}

// The microphone

/** The silence of which the person was told is over, or another microphone is in use. */
export function endMicSilence({ closeSystemNotices }: Outside): void {
  if (told.isMicSilent) [MIC_SILENT, LONG_SILENCE].forEach(useNotificationsStore.getState().markContextRead);
  if (told.longSilenceOutsideAt !== undefined) closeSystemNotices([LONG_SILENCE_TAG]);
  Object.assign(told, { isMicSilent: false, longSilenceAt: undefined, longSilenceOutsideAt: undefined });
}

/** For each look at a silent one: it is told once, and a minute after another one at the earliest. */
export function warnOfSilentMic(name: string, now: number): void {
  if (told.isMicSilent || isWithin(told.micSilentAt, now)) return;
  Object.assign(told, { isMicSilent: true, micSilentAt: now });
  notifyInInbox({
    context: MIC_SILENT,
    message: translateNow('audio.meeting.micSilentNamed', { name }),
    detail: translateNow('audio.meeting.micSilentHint'),
  });
}

export function warnOfLongSilence(name: string, since: number | undefined, now: number, outside: Outside): void {
  const minutes = longSilenceMinutes(since, now);
  if (minutes === null) return;
  if (mayRepeat(told.longSilenceAt, now)) {
    told.longSilenceAt = now;
    notifyInInbox({
      context: LONG_SILENCE,
      message: translateNow('audio.meeting.micLongSilent', { minutes, name }),
      detail: translateNow('audio.meeting.micLongSilentHint'),
    });
  }
  if (outside.focused() || !mayRepeat(told.longSilenceOutsideAt, now)) return;
  told.longSilenceOutsideAt = now;
  outside.systemNotice({
    title: translateNow('audio.meeting.micLongSilentTitle'),
    body: translateNow('audio.meeting.micLongSilentBody', { minutes, name }),
    tag: LONG_SILENCE_TAG,
  });
}

// The computer's sound

/** `app` is the name of the one in which the meeting takes place, where that is known. */
export function warnOfSilentSystem(app: string | null, now: number, retry: NoticeAnswer): void {
  const title = translateNow(app ? 'meetingLinkWatch.noSound' : 'audio.meeting.systemSilent');
  const body = app
    ? `${translateNow('meetingLinkWatch.maybe', { app })} ${translateNow('meetingLinkWatch.noSoundHint')}`
    : translateNow('audio.meeting.systemSilentHint');
  const tone = app ? 'warning' : 'error';
  const message = `${/[.!?]$/.test(title) ? title : `${title}.`} ${body}`;
  const notice = { kind: SYSTEM_SILENT_KIND, icon: 'volume_off', tone, message, answers: [retry] } as const;
  showMeetingNotice(notice, told.isSystemSilent ? {} : { outside: { title, body } });
  if (!told.isSystemSilent && !isWithin(told.systemSilentAt, now)) {
    told.systemSilentAt = now;
    notifyInInbox({ context: SYSTEM_SILENT_NOTICE, message: title, detail: body, tone });
  }
  told.isSystemSilent = true;
}

export function setSystemRetryAnswer(retry: NoticeAnswer): void {
  setMeetingNoticeAnswers(SYSTEM_SILENT_KIND, [retry]);
}

/** Hides the warning about the computer's sound, because it is back or asked for anew. */
export function hideSystemWarning(): void {
  clearMeetingNotices([SYSTEM_SILENT_KIND]);
}

/** `isAudible` when it may have been a person. */
export function noteSystemSound(isAudible: boolean): void {
  if (told.isSystemSilent) dismissMeetingNotices([SYSTEM_SILENT_NOTICE]);
  told.isSystemSilent = false;
  if (isAudible) told.areOthersUnheard = false;
}

// The others

/** Follows the state: one notification for each time that they are missing. */
export function followUnheardOthers(state: 'heard' | 'unheard' | 'lost', outside: Outside): void {
  if (state === 'heard') {
    if (isOthersNoticeOpen) outside.closeSystemNotices([OTHERS_TAG]);
    isOthersNoticeOpen = false;
    return;
  }
  if (told.areOthersUnheard || outside.focused()) return;
  told.areOthersUnheard = true;
  isOthersNoticeOpen = true;
  outside.systemNotice({
    title: translateNow('meetingOthersUnheard.title'),
    body: translateNow(state === 'lost' ? 'meetingSystemLost.noticeBody' : 'meetingOthersUnheard.noticeBody'),
    tag: OTHERS_TAG,
  });
}

// Nobody speaks

interface NoVoice {
  readonly minutes: number;
  /** Where nothing was heard in the whole meeting, it may not have begun. */
  readonly app: string | null;
  readonly recordingId: string | null;
}

export function warnOfNoVoice({ minutes, app, recordingId }: NoVoice, outside: Outside): void {
  const [message, detail] = app
    ? [
        translateNow('meetingLinkWatch.neverHeard', { minutes }),
        `${translateNow('meetingLinkWatch.maybe', { app })} ${translateNow('meetingLinkWatch.neverHeardHint')}`,
      ]
    : [translateNow('meetingNoVoice.message', { minutes }), translateNow('meetingNoVoice.detail')];
  const actionId = recordingId === null ? undefined : `meeting-no-voice:${recordingId}`;
  reportCaptureProblem({ context: NO_VOICE_NOTICE, message, detail, actionId }, 'warning');
  if (outside.focused() || !isTimeToSayOutside(minutes, noVoiceMinutes)) return;
  noVoiceMinutes = minutes;
  outside.systemNotice({
    title: translateNow('meetingAlert.noVoice.title'),
    body: translateNow('meetingAlert.noVoice.body', { minutes }),
    tag: NO_VOICE_TAG,
  });
}

export function endNoVoiceWarning(outside: Outside): void {
  if (noVoiceMinutes > 0) outside.closeSystemNotices([NO_VOICE_TAG]);
  noVoiceMinutes = 0;
  const { items } = useNotificationsStore.getState();
  if (items.some(({ context }) => context === NO_VOICE_NOTICE)) dismissMeetingNotices([NO_VOICE_NOTICE]);
}

function isWithin(at: number | undefined, now: number): boolean {
  return at !== undefined && now - at < COOLDOWN_MS;
}
