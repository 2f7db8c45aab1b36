/** Fetches a picture of the web for a note. Says why it doesn't, so that the page can tell the person. */
import { readAtMost, type WebLines } from '../assistant/web';

type Answer =
  | { readonly ok: true; readonly bytes: Uint8Array; readonly finalUrl: string }
  | { readonly ok: false; readonly reason: string };

const MOST_BYTES = 25 * 1024 * 1024;
const MOST_REDIRECTS = 5;
const LIMIT_MS = 20_000;

export async function readRemoteImage({ send }: WebLines, address: string): Promise<Answer> {
  const refuse = (reason: string) => ({ ok: false, reason }) as const;
  const signal = AbortSignal.timeout(LIMIT_MS);
  try {
    let url = new URL(address);
    // Allows the first request and five redirects. The protocol and credentials are checked anew
    // on every round, as a redirect can change both.
    for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects += 1) {
      if (url.protocol !== 'https:')
        return refuse(redirects > 0 && url.protocol === 'http:' ? 'redirect_http' : 'protocol');
      if (url.username !== '' || url.password !== '') return refuse('credentials');
      const { status, headers, body } = await send(url, signal);
      // A 3xx without a location isn't followed; it ends below as, say, "http_304".
      const next = status >= 300 && status < 400 ? headers['location'] : undefined;
      if (next !== undefined) {
        url = new URL(next, url);
        continue;
      }
      if (status !== 200) return refuse(`http_${status}`);
      if (!/^image\//i.test(headers['content-type'] ?? '')) return refuse('bad_mime');
      const { bytes, isCut } = await readAtMost(MOST_BYTES, body);
      // A picture cut short is useless, so going over the limit refuses it whole, unlike a web
      // page, which is kept in part.
      return isCut ? refuse('too_large') : { ok: true, bytes, finalUrl: url.href };
    }
    return refuse('too_many_redirects');
  } catch {
    // Covers all that throws: an address that doesn't parse, a private host, a broken line or the
    // time limit.
    return refuse('unreachable');
  }
}
