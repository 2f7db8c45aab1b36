/** The page opens no connection but to its own origin, so the app fetches images from the web for it. */
export function toMediaProxyUrl(url: string): string {
  return /^https:/i.test(url) ? `/media?u=${encodeURIComponent(url)}` : url;
}
