/**
 * Which link addresses may become live in a note. Browsers read over blanks and control characters in a scheme, so an
 * address that hides a script behind them is as unsafe as the script itself.
 */
export const SAFE_LINK_SCHEMES: ReadonlySet<string> = new Set([
  'http',
  'https',
  'mailto',
  'tel',
  'quenvarlis',
  'quenvarlis-hot',
  'qv-vault',
]);

/** An address without a scheme leads to another place in the notes and is safe. */
export function isSafeLinkHref(href: unknown): href is string {
  if (typeof href !== 'string') return false;
  const printed = href.replace(/[^!-~\u0080-\uffff]/g, '');
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(printed)?.[1];
  return scheme === undefined || SAFE_LINK_SCHEMES.has(scheme.toLowerCase());
}

/** Whether the system may open this address: only complete ones of the web, of mail and of telephones. */
export function isExternalLink(href: string): boolean {
  return /^(?:https?:\/\/|mailto:|tel:)/i.test(href);
}
