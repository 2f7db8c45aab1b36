/** The addresses that a page of the web may have. Each redirect is checked as the first one was. */
import { isPrivateHost } from './private-hosts';

export function parseWebFetchUrl(text: string): URL {
  const written = text.trim();
  if (!URL.canParse(written)) {
    throw new Error(`web.fetch needs an absolute http(s) URL, got: ${written.slice(0, 120) || '(empty)'}`);
  }
  const url = new URL(written);
  if (!isWeb(url)) throw new Error(`web.fetch only supports http(s) URLs, got protocol "${url.protocol}".`);
  return publicOnly(url);
}

export function nextRedirectUrl(current: URL | string, location: string | null): URL {
  if (!location) throw new Error('web.fetch got a redirect without a Location header.');
  if (!URL.canParse(location, current)) {
    throw new Error(`web.fetch got an invalid redirect target: ${location.slice(0, 200)}.`);
  }
  const url = new URL(location, current);
  if (!isWeb(url)) throw new Error(`web.fetch refuses redirect to protocol "${url.protocol}".`);
  return publicOnly(url);
}

const isWeb = ({ protocol }: URL) => protocol === 'http:' || protocol === 'https:';

function publicOnly(url: URL): URL {
  if (isPrivateHost(url.hostname)) throw privateHostError(url.hostname);
  return url;
}

export function privateHostError(host: string): Error {
  return new Error(
    `web.fetch only reads public internet pages: ${host} is on this device, a local network or an internal address, so it was not opened.`,
  );
}
