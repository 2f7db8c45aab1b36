/**
 * Where the page loads a picture of the note from. It opens no connection but to its own origin, so the app fetches
 * pictures from the web for it; and since the app's journal takes edits at an address there, no picture may lead to it.
 */
export function toMediaProxyUrl(url: string): string {
  if (leadsToJournal(url)) return '';
  return /^https:/i.test(url) ? `/media?u=${encodeURIComponent(url)}` : url;
}

/** Reads the address as the browser will, and its path as an app that decodes it may. */
function leadsToJournal(url: string): boolean {
  if (!URL.canParse(url, document.baseURI)) return false;
  const { host, pathname } = new URL(url, document.baseURI);
  const path = pathname.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16)));
  // Decoding can bring up new steps to a folder above.
  return host === location.host && /^\/+journal\//i.test(new URL(`http://page${path}`).pathname);
}
