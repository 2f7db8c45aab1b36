/**
 * The shell's `media.extractUrl`, for the addresses below. Nothing is downloaded: what stands behind an address is made here, and
 * the stand-in cloud hears it. The shell's list of calls shows what it was asked.
 */
import type { HostProcessLine } from '../process';
import type { RecordingHost } from '../recording-host';

interface PretendedLink {
  readonly title?: string;
  /** How long the recording is, in seconds. */
  readonly seconds?: number;
  readonly takesMs?: number;
  readonly needs?: 'profile' | 'access_token';
  readonly ends?: 'never' | 'halfway';
}

const TALKS = 'https://talks.example';

/** Without their queries. Any other address is a site that the shell doesn't know. */
const PRETENDED_LINKS: ReadonlyMap<string, PretendedLink> = new Map<string, PretendedLink>([
  [`${TALKS}/garden`, { title: 'A garden in one year', seconds: 48 }],
  [`${TALKS}/long`, { title: 'Three minutes and more', seconds: 192 }],
  [`${TALKS}/members`, { title: 'For members: the cellar', seconds: 16, needs: 'profile' }],
  [`${TALKS}/slow`, { title: 'A long way down', seconds: 16, takesMs: 60_000 }],
  [`${TALKS}/broken`, { takesMs: 4_000, ends: 'halfway' }],
  [`${TALKS}/silent`, { ends: 'never' }],
  ['https://drive.example/shared/plan.m4a', { seconds: 16, needs: 'access_token' }],
]);

const PROFILES = {
  status: 'auth_required',
  profiles: [
    { id: 'work', label: 'Chrome (Work)' },
    { id: 'home', label: 'Firefox (Home)' },
  ],
  unreadable: [{ id: 'old', label: 'Edge (Old)', reason: 'Its passwords are locked.' }],
};

/** As somebody would copy them. */
export const LINKS_TO_TRY = [...PRETENDED_LINKS].map(([address, { needs }]) =>
  needs === 'access_token' ? `${address}?access_token=secret-4711` : address,
);

interface Request {
  readonly url: string;
  readonly requestId: string;
  readonly prepareOnly?: boolean;
  readonly consentToken?: string;
  readonly profileId?: string;
}

/** By the id of the request. */
const atWork = new Map<string, AbortController>();
/** How many links the shell is downloading now. */
export const linksAtWork = () => atWork.size;

export function answerForLinks({ answers }: RecordingHost, process: HostProcessLine): void {
  const extract = async ({ url, consentToken, profileId }: Request, signal: AbortSignal): Promise<unknown> => {
    const { origin, pathname, searchParams } = new URL(url);
    const link = PRETENDED_LINKS.get(origin + pathname);
    if (!link) throw hostError(`Unsupported URL: ${url}`);
    const { needs, ends, takesMs = 500, seconds = 16, title } = link;
    if (needs === 'access_token' && !searchParams.get(needs)) throw hostError(`Access denied: ${url}`);
    if (needs === 'profile' && consentToken === undefined) return { ...PROFILES, consentToken: consentFor(url) };
    if (consentToken !== undefined) assertConsent(consentToken === consentFor(url), profileId);
    await waitFor(ends === 'never' ? undefined : takesMs, signal);
    if (ends === 'halfway') throw hostError(`The download broke off: ${url}`);
    const id = await process.call('media.keepNumbers', [seconds]);
    return { status: 'prepared', source: { ...Object(await process.call('media.prepareSource', [id])), title } };
  };

  answers.set('media.extractUrl', async (request: Request) => {
    const { requestId, prepareOnly } = request;
    if (!requestId || prepareOnly !== true || atWork.has(requestId)) throw hostError('Invalid request');
    const end = new AbortController();
    atWork.set(requestId, end);
    try {
      return await extract(request, end.signal);
    } finally {
      atWork.delete(requestId);
    }
  });
  answers.set('media.cancelExtractUrl', (requestId: string) => atWork.get(requestId)?.abort());
}

const consentFor = (url: string) => `consent-${url.length}`;

function assertConsent(isGiven: boolean, profileId: string | undefined): void {
  if (!isGiven || !PROFILES.profiles.some(({ id }) => id === profileId))
    throw hostError('Nobody allowed this profile.');
}

/** Forever without a time. */
function waitFor(ms: number | undefined, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (ms !== undefined) setTimeout(resolve, ms);
    signal.addEventListener('abort', () => reject(hostError('Cancelled')));
  });
}

/** As failures of the shell's other process arrive in the page. */
function hostError(message: string): Error {
  return new Error(`Error invoking remote method 'media:extract-url': Error: ${message}`);
}
