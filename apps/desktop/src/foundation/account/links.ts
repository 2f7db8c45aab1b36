/**
 * The links that bring a sign-in back to the app: from the mail that confirms an address, which names that address, and
 * from the browser, which doesn't. Both carry a code that works once.
 */
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';

const DEEP_LINK_PROTOCOLS: readonly string[] = [
  'quenvarlis:',
  'quenvarlis-rolling:',
  'quenvarlis-dev:',
  'quenvarlis-hot:',
];

/** Where the mail's link leads; the backend adds the code. */
export function verificationRedirectLink(email: string): string {
  const scheme = getDesktopBridge()?.deepLinkScheme || 'quenvarlis';
  return `${scheme}://auth/callback?email=${encodeURIComponent(normalizeEmail(email))}`;
}

export function isVerificationLink(link: string): boolean {
  return URL.parse(link)?.searchParams.has('email') ?? false;
}

export function parseVerificationLink(link: string): { readonly email: string; readonly code: string } {
  const code = codeOfLink(link);
  const email = normalizeEmail(new URL(link).searchParams.get('email') ?? '');
  if (!email) throw invalidLink();
  return { email, code };
}

export function codeOfLink(link: string): string {
  const { protocol = '', host, searchParams } = URL.parse(link) ?? {};
  const code = searchParams?.get('code')?.trim();
  if (!DEEP_LINK_PROTOCOLS.includes(protocol) || host !== 'auth' || !code) throw invalidLink();
  return code;
}

function invalidLink(): Error {
  return new Error('Invalid verification link');
}

export function normalizeEmail(email: string): string {
  return email.trim().toLowerCase();
}
