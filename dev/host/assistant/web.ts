/**
 * Fetches pages of the web for the assistant. A public name can lead into the network of the house, so the address behind each name is
 * looked up here, checked, and the line opened to that very address.
 */
import { lookup as lookUpName } from 'node:dns/promises';
import { request as requestHttp } from 'node:http';
import { request as requestHttps } from 'node:https';
import { isIP } from 'node:net';
import type { FetchedPage } from '../../../apps/desktop/src/assistant/tools/web/page-text';
import { isPrivateIpLiteral } from '../../../apps/desktop/src/assistant/tools/web/private-hosts';
import {
  nextRedirectUrl,
  parseWebFetchUrl,
  privateHostError,
} from '../../../apps/desktop/src/assistant/tools/web/web-address';
import type { PlayedSite } from './played-sites';

/**
 * The shape shared by played sites and real lines. Header names are in lower case, since readers
 * look up "location" and "content-type" just so. The body may be a list or a stream; `for await`
 * takes both.
 */
interface WebAnswer {
  readonly status: number;
  readonly headers: Readonly<Record<string, string | undefined>>;
  readonly body: AsyncIterable<Uint8Array> | Iterable<Uint8Array>;
}

/**
 * Covers a whole fetch, with its redirects and the reading of the body. The timeout message spells
 * out "20s", and the one for redirects "5", so change them together.
 */
const LIMIT_MS = 20_000;
const MOST_REDIRECTS = 5;
const MOST_BYTES = 2_000_000;

/** Opens lines to the web, and none into the house. */
export interface WebLines {
  readonly send: (url: URL, signal: AbortSignal) => Promise<WebAnswer>;
  /** Every line that was opened, with the address to which it went. */
  readonly opened: readonly string[];
}

export function webLines(sites: Readonly<Record<string, PlayedSite>>): WebLines {
  const opened: string[] = [];

  /** A site answers for the names below its own, too. What else ends in "example" is nowhere, so nobody else is asked for it. */
  const siteOf = (host: string): PlayedSite | undefined => {
    const site = Object.entries(sites).find(([name]) => host === name || host.endsWith(`.${name}`))?.[1];
    if (!site && host.endsWith('.example')) throw new Error(`There is no ${host}.`);
    return site;
  };

  const addressOf = async (host: string): Promise<string> => {
    // A URL keeps the brackets around an IPv6 address, as in "[::1]", while `isIP` and the name
    // lookup want it bare.
    const name = host.replace(/^\[|\]$/g, '');
    const site = siteOf(name);
    // An address stands for itself, a played name has the address its site gives, and any other
    // name is looked up with all its addresses, so that the check below sees each of them.
    const addresses = isIP(name)
      ? [name]
      : site
        ? [site.address]
        : (await lookUpName(name, { all: true })).map(({ address }) => address);
    const [address] = addresses;
    // One private address among them is enough: the next line could go there.
    if (address === undefined || addresses.some(isPrivateIpLiteral)) throw privateHostError(host);
    return address;
  };

  const send = async (url: URL, signal: AbortSignal): Promise<WebAnswer> => {
    const address = await addressOf(url.hostname);
    // The lookup doesn't take the signal. Without this line, a fetch cancelled meanwhile would
    // still be noted as opened, and a played site would answer it.
    signal.throwIfAborted();
    // Comes after the check, so a refused host leaves no entry.
    opened.push(`${address} ${url.href}`);
    const site = siteOf(url.hostname);
    if (!site) return openLine(url, address, signal);
    // A site that gives neither text nor bytes, such as a 404, has an empty body. Its own headers
    // come last below and so win over "text/html".
    const { status, headers = {}, text = '', bytes = new TextEncoder().encode(text) } = site.answer(url);
    return { status, headers: { 'content-type': 'text/html', ...headers }, body: [bytes] };
  };
  return { send, opened };
}

export function webMembers({ send, opened }: WebLines) {
  // The fetches under way by request id, which is how a cancel finds the one to stop.
  const running = new Map<string, AbortController>();

  // Each redirect goes through `send` again, so a public page can't lead to an address that wasn't
  // checked.
  const load = async (first: URL, signal: AbortSignal): Promise<FetchedPage> => {
    let at = first;
    for (let redirects = 0; ; redirects += 1) {
      const { status, headers, body } = await send(at, signal);
      if ([301, 302, 303, 307, 308].includes(status)) {
        // Five redirects are followed and the sixth fails. From "/5" on `stairs.example`, the
        // fifth leads to "/0"; that answers with a redirect too, while `redirects` is 5, and the
        // fetch ends here.
        if (redirects === MOST_REDIRECTS) throw new Error(`web.fetch exceeded 5 redirects at ${at.host}.`);
        at = nextRedirectUrl(at, headers['location'] ?? null);
        continue;
      }
      if (status < 200 || status > 299) throw new Error(`web.fetch got HTTP ${status} for ${at.href.slice(0, 200)}.`);
      const { bytes, isCut } = await readAtMost(MOST_BYTES, body);
      const raw = new TextDecoder().decode(bytes);
      return { finalUrl: at.href, status, contentType: headers['content-type'] ?? null, raw, truncatedByBytes: isCut };
    }
  };

  return {
    'assistantWeb.fetch': async ({ url: address, requestId }: { readonly url: string; readonly requestId: string }) => {
      const stop = new AbortController();
      running.set(requestId, stop);
      const late = AbortSignal.timeout(LIMIT_MS);
      try {
        // The address is parsed inside the `try`, so a bad one becomes an `ok: false` answer like
        // any other failure.
        const page = await load(parseWebFetchUrl(address), AbortSignal.any([stop.signal, late]));
        return { ok: true, page };
      } catch (failure) {
        const message = failure instanceof Error ? failure.message : String(failure);
        // The timer is asked first, because the error of an aborted request doesn't tell a timeout
        // from a cancel.
        const told = late.aborted ? 'web.fetch timed out after 20s.' : message;
        return { ok: false, message: told.startsWith('web.fetch') ? told : `web.fetch failed: ${told}` };
      } finally {
        running.delete(requestId);
      }
    },
    'assistantWeb.cancel': async ({ requestId }: { readonly requestId: string }) => running.get(requestId)?.abort(),
    /** For tests. */
    'assistantWeb.opened': async () => opened,
  };
}

function openLine(url: URL, address: string, signal: AbortSignal): Promise<WebAnswer> {
  const open = url.protocol === 'https:' ? requestHttps : requestHttp;
  return new Promise((resolve, reject) => {
    // Nothing here unpacks a compressed body, so the server is asked to send it plain.
    const headers = { accept: 'text/html,application/xhtml+xml,text/*;q=0.9,*/*;q=0.1', 'accept-encoding': 'identity' };
    const family = isIP(address);
    const line = open(url, {
      headers,
      signal,
      agent: false,
      // Gives back the address already checked instead of resolving the name again, which could
      // yield another one. The URL keeps its name, so the Host header and the certificate check
      // still go by it. Node asks for either a list or a single address, hence the two forms.
      lookup: (_, { all }, found) => (all ? found(null, [{ address, family }]) : found(null, address, family)),
    });
    line.on('error', reject);
    // Resolves once the headers are in; the body is still on its way and is read by the caller,
    // under the same signal.
    line.on('response', (response) => {
      const { statusCode: status = 0, headers: given } = response;
      const { location, 'content-type': type } = given;
      resolve({ status, headers: { location, 'content-type': type }, body: response });
    });
    line.end();
  });
}

/** Leaves the rest of a longer body on the line. */
export async function readAtMost(most: number, body: WebAnswer['body']) {
  const chunks: Uint8Array[] = [];
  let length = 0;
  let isCut = false;
  for await (const chunk of body) {
    length += chunk.length;
    // A body of exactly `most` bytes is whole. The chunk that goes over is dropped entirely: with
    // a limit of 10, two chunks of 6 give 6 bytes and `isCut`.
    isCut = length > most;
    if (isCut) break;
    chunks.push(chunk);
  }
  return { bytes: new Uint8Array(Buffer.concat(chunks)), isCut };
}
