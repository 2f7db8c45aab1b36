/**
 * Lets the desktop host download what a link leads to. The host keeps it like a file that the person picked, so a job goes on from
 * there and nothing is downloaded twice.
 */
import { fieldsOf, listOf, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { raceAbort, throwIfAborted } from '@/foundation/failures/abort';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { askMediaConsent } from '@/ui/media-consent';
import { translateNow } from '../../translate';
import { type PreparedMedia, preparedMedia, tellHost } from '../media/local-media';

export interface OpenedLink {
  readonly media: PreparedMedia;
  /** As the site calls it. */
  readonly title: string | null;
}

const refusal = (key: TextKey) => new PersonFacingError(translateNow(key));

/** Where a site wants somebody signed in, the person is asked for a browser profile. */
export async function openLink(url: string, signal: AbortSignal): Promise<OpenedLink> {
  const { extractUrl, cancelExtractUrl } = getDesktopBridge()?.media ?? {};
  if (!extractUrl) throw refusal('transcriptionNotice.extractDesktopOnly');
  throwIfAborted(signal);
  const requestId = crypto.randomUUID();
  const cancel = () => void tellHost('transcription.url.cancel', () => cancelExtractUrl?.(requestId));

  const open = async (): Promise<OpenedLink> => {
    const ask = async (consent: object = {}) =>
      fieldsOf(await extractUrl({ url, requestId, prepareOnly: true, ...consent }));
    let reply = await ask();
    while (reply['status'] === 'auth_required') {
      const profileId = await askForProfile(reply, signal);
      throwIfAborted(signal);
      if (profileId === null) {
        cancel();
        throw refusal('transcriptionNotice.extractCanceled');
      }
      reply = await ask({ consentToken: reply['consentToken'], profileId });
    }
    if (reply['status'] !== 'prepared') throw refusal('transcriptionNotice.updateAppToPrepare');
    const title = textOrNull(fieldsOf(reply['source'])['title'])?.trim() || null;
    return { media: preparedMedia(reply['source']), title };
  };

  signal.addEventListener('abort', cancel);
  const opening = open();
  try {
    return await raceAbort(opening, signal);
  } catch (failure) {
    // It may still come, and would be held ready for nobody.
    void opening.then(({ media }) => media.release()).catch(() => undefined);
    throw failure;
  } finally {
    signal.removeEventListener('abort', cancel);
  }
}

function askForProfile({ profiles, unreadable, hint }: UnknownRecord, signal: AbortSignal): Promise<string | null> {
  const read = (list: unknown) =>
    listOf(list).map((entry) => {
      const { id, label, reason } = fieldsOf(entry);
      return { id: String(id), label: String(label), reason: textOrNull(reason) ?? '' };
    });
  const request = { profiles: read(profiles), unreadable: read(unreadable) };
  return askMediaConsent({ ...request, hint: textOrNull(hint) ?? undefined }, signal);
}
