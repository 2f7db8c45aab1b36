/**
 * Reads one public page of the web. The desktop app fetches it where there is one; a page can do so itself only where the site allows
 * it, and can't follow redirects, because a browser doesn't tell where they lead.
 */
import { randomId } from '@quenvarlis/api-client';
import { fieldsOf, numberFrom, textOrNull } from '@/domain/unknown-value';
import { withTimeLimit } from '@/foundation/failures/abort';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { type FetchedPage, webFetchResult } from './page-text';
import { nextRedirectUrl, parseWebFetchUrl } from './web-address';

interface WebFetchOptions {
  readonly maxChars?: number | undefined;
  readonly signal?: AbortSignal | undefined;
  /** Gets the whole text, and where the page leads. */
  readonly onRead?: (text: string, links: readonly string[]) => void;
}

const CHARACTERS = { usual: 20_000, most: 100_000 };

export async function webFetch(address: string, { maxChars = CHARACTERS.usual, signal, onRead }: WebFetchOptions = {}) {
  const url = parseWebFetchUrl(address);
  const characters = Math.min(CHARACTERS.most, Math.max(1, Math.floor(maxChars)));
  const page = await (getDesktopBridge()?.assistantWeb?.fetch
    ? fetchByHost(url, signal)
    : fetchPageDirect(url, signal));
  return webFetchResult(url, page, characters, onRead);
}

const cancelled = ({ host }: URL) => new Error(`web.fetch cancelled for ${host}.`);

async function fetchByHost(url: URL, signal?: AbortSignal): Promise<FetchedPage> {
  if (signal?.aborted) throw cancelled(url);
  const web = getDesktopBridge()?.assistantWeb;
  const requestId = randomId();
  const reply = Promise.resolve(web?.fetch?.({ url: url.href, requestId })).then(readReply);
  if (!signal) return reply;
  return new Promise((resolve, reject) => {
    const abort = () => {
      reject(cancelled(url));
      // Whether the app can still stop it changes nothing here.
      Promise.resolve(web?.cancel?.({ requestId })).catch(() => undefined);
    };
    signal.addEventListener('abort', abort, { once: true });
    reply.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}

function readReply(reply: unknown): FetchedPage {
  const { ok, page, message } = fieldsOf(reply);
  const { finalUrl, status, contentType, raw, truncatedByBytes } = fieldsOf(page);
  if (ok !== true || typeof finalUrl !== 'string' || typeof raw !== 'string') {
    throw new Error(textOrNull(message) || 'web.fetch got no page from the desktop app.');
  }
  return {
    finalUrl,
    status: numberFrom(status) ?? 200,
    contentType: textOrNull(contentType),
    raw,
    truncatedByBytes: truncatedByBytes === true,
  };
}

// Without a host

const LIMIT_MS = 20_000;
const MOST_REDIRECTS = 5;
const REDIRECTS: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);
const PAGE_BYTES = 2_000_000;
const ACCEPT = 'text/html,application/xhtml+xml,text/*;q=0.9,*/*;q=0.1';

export async function fetchPageDirect(url: URL, signal?: AbortSignal): Promise<FetchedPage> {
  const late = `web.fetch timed out after 20s: ${url.host}.`;
  try {
    return await withTimeLimit(LIMIT_MS, late, signal, (either) => readPage(url, either));
  } catch (failure) {
    throw signal?.aborted ? cancelled(url) : failure;
  }
}

async function readPage(url: URL, signal: AbortSignal): Promise<FetchedPage> {
  const { response, at } = await followRedirects(url, signal);
  const { raw, truncatedByBytes } = await readBody(response);
  const contentType = response.headers.get('content-type');
  return { finalUrl: response.url || at.href, status: response.status, contentType, raw, truncatedByBytes };
}

async function followRedirects(first: URL, signal: AbortSignal) {
  const request: RequestInit = {
    redirect: 'manual',
    headers: { accept: ACCEPT },
    // The site needn't know who asks, nor from where.
    credentials: 'omit',
    referrerPolicy: 'no-referrer',
    signal,
  };
  let at = first;
  for (let redirects = 0; ; redirects += 1) {
    const response = await fetch(at, request);
    if (response.type === 'opaqueredirect') {
      throw new Error(`web.fetch can't follow the redirect of ${at.host} from here. Try the address that it leads to.`);
    }
    if (REDIRECTS.has(response.status)) {
      await response.body?.cancel();
      if (redirects === MOST_REDIRECTS) throw new Error(`web.fetch exceeded 5 redirects at ${at.host}.`);
      at = nextRedirectUrl(at, response.headers.get('location'));
      continue;
    }
    if (!response.ok) {
      await response.body?.cancel();
      throw new Error(`web.fetch got HTTP ${response.status} for ${at.href.slice(0, 200)}.`);
    }
    return { response, at };
  }
}

async function readBody(response: Response): Promise<Pick<FetchedPage, 'raw' | 'truncatedByBytes'>> {
  const decoder = new TextDecoder();
  const reader = response.body?.getReader();
  let raw = '';
  let length = 0;
  while (reader) {
    const { done, value } = await reader.read();
    if (done) break;
    length += value.length;
    if (length > PAGE_BYTES) {
      await reader.cancel();
      return { raw: raw + decoder.decode(), truncatedByBytes: true };
    }
    raw += decoder.decode(value, { stream: true });
  }
  return { raw: raw + decoder.decode(), truncatedByBytes: false };
}
