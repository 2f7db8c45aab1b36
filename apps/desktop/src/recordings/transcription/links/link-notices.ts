/** Tells the person what becomes of a link that they may have forgotten by now. It is named by its site. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '../../translate';

const TONES = {
  'transcribe.notifyStarted': 'info',
  'transcribe.notifyCompleted': 'success',
  'transcribe.notifyCancelled': 'info',
} as const;

const siteOf = (url: string) => ({ source: new URL(url).host });

export function tellOfLink(key: keyof typeof TONES, url: string): void {
  const message = translateNow(key, siteOf(url));
  useNotificationsStore.getState().push({ message, context: 'transcription.url' }, TONES[key]);
}

export function linkFailure(url: string, reason: string): string {
  return `${translateNow('transcribe.notifyFailed', siteOf(url))} ${reason}`;
}
