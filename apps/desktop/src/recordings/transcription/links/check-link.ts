/** Looks at a link before anything of it leaves this computer. */
import { MEETING_APP_NAMES, parseMeetingLink } from '@/domain/meeting-links';
import { displaySourceUrl, urlProvenance, validateTranscriptionUrl } from '@/domain/sound/transcription-provenance';
import { describeError } from '@/foundation/failures/technical-text';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '../../translate';

const REFUSALS = new Map<string, TextKey>([
  ['transcription-url-too-long', 'transcriptionNotice.linkTooLong'],
  ['transcription-url-scheme', 'transcriptionNotice.linkScheme'],
  ['transcription-url-credentials', 'transcriptionNotice.linkCredentials'],
]);

/** Gives the link in full. What is none, or leads to a call, is refused in words for people. */
export function checkTranscriptionLink(text: string): string {
  const url = urlOf(text);
  assertNotMeetingCallLink(url.href);
  return url.href;
}

function urlOf(text: string): URL {
  try {
    const url = validateTranscriptionUrl(text);
    // A single word would pass for the name of a computer.
    if (!text.includes('://') && !url.hostname.includes('.')) throw new Error('transcription-url-invalid');
    return url;
  } catch (failure) {
    const code = describeError(failure);
    const message = translateNow(REFUSALS.get(code) ?? 'transcriptionNotice.linkInvalid');
    throw new PersonFacingError(message, code, { cause: failure });
  }
}

function assertNotMeetingCallLink(link: string): void {
  const { app, kind } = parseMeetingLink(link) ?? {};
  if (!app || (kind !== 'call' && kind !== 'incomplete')) return;
  throw new PersonFacingError(translateNow('meetingLink.blocked', { app: MEETING_APP_NAMES[app] }));
}

/** The text to show for a checked link. The link itself may carry access tokens. */
export function linkLabel(link: string): string {
  return displaySourceUrl(link, urlProvenance(link)) ?? new URL(link).host;
}
