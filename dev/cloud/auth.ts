/**
 * Signing in at the cloud with an address and a password, as the sign-in library calls it, and the code that a browser
 * hands to the app. Mails don't leave: their links are kept for whoever tries things out.
 */
import { randomUUID } from 'node:crypto';
import { fieldsOf, trimmedText } from '../../apps/desktop/src/domain/unknown-value';
import type { Account, Accounts } from './accounts';

/**
 * Everything behind this interface lives in the memory of one `createAuth` call: passwords,
 * confirmed addresses, codes and refresh tokens. Password sign-in, mail code, renewal and handoff
 * all end in `issueTokens`, which is why each of them leaves a renewable session behind.
 */
export interface Auth {
  /** The library sends everything by which somebody gets tokens: a password, a code, or a token to renew. */
  signIn(request: SignInRequest): Promise<{ readonly tokens: Tokens | null }>;
  /**
   * Ends the renewing only. A token that was already issued holds until it expires, since
   * `byToken` checks its signature, its claims and the account, not the session.
   */
  signOut(session: string): void;
  /**
   * The live array that `sendMail` pushes to, oldest first, so a reference taken early shows later
   * mails too.
   */
  readonly mails: readonly Mail[];
  /** As the web site does for somebody who signed in there. An earlier code of the account is replaced. */
  issueHandoffCode(account: Account): string;
  /** Answers "/desktop-exchange". */
  exchangeHandoffCode(request: Request): Promise<Response>;
}

export interface SignInRequest {
  readonly provider?: string;
  readonly params?: Readonly<Record<string, string>>;
  readonly refreshToken?: string;
}

interface Tokens {
  readonly token: string;
  readonly refreshToken: string;
}

export interface Mail {
  readonly to: string;
  readonly link: string;
}

const MAIL_CODE_LIFETIME_MS = 24 * 60 * 60 * 1_000;
const HANDOFF_CODE_LIFETIME_MS = 10 * 60 * 1_000;
/** Two windows may renew the same token at once. */
const RENEWED_TWICE_MS = 10_000;

export function createAuth(accounts: Accounts, now: () => number): Auth {
  const passwords = new Map<string, string>();
  const confirmed = new Set<string>();
  const mails: Mail[] = [];
  const mailCodes = new Map<string, { readonly email: string; readonly expiresAt: number }>();
  // Keyed by refresh token. `usedAt` stays unset until the first renewal, and several entries can
  // share one session.
  const renewals = new Map<string, { readonly account: Account; readonly session: string; usedAt?: number }>();
  const handoffs = new Map<string, { readonly account: Account; readonly expiresAt: number; isUsed: boolean }>();

  const issueTokens = async (account: Account, session: string = randomUUID()): Promise<Tokens> => {
    const refreshToken = `${randomUUID()}|${session}`;
    renewals.set(refreshToken, { account, session });
    return { token: await accounts.issueToken(account, { session }), refreshToken };
  };

  const signOut = (session: string) => {
    for (const [token, renewal] of renewals) if (renewal.session === session) renewals.delete(token);
  };

  // Each renewal hands out a new pair within the same session. If a token was first used at 0 s,
  // using it again at 8 s gives another pair. At 12 s it gives null and signs the whole session
  // out, the newer refresh tokens included.
  const renew = async (refreshToken: string): Promise<Tokens | null> => {
    const renewal = renewals.get(refreshToken);
    if (!renewal) return null;
    // Keeps the time of the first use, so that repeated renewals can't stretch the window.
    renewal.usedAt ??= now();
    if (now() - renewal.usedAt <= RENEWED_TWICE_MS) return issueTokens(renewal.account, renewal.session);
    signOut(renewal.session);
    return null;
  };

  const sendMail = (email: string, redirectTo = 'quenvarlis://auth/callback') => {
    // Accepts the plain scheme and one with a suffix of word characters after a hyphen. It is
    // checked before the code is stored, so a refused address leaves neither code nor mail.
    if (!/^quenvarlis(?:-\w+)?:/.test(redirectTo)) throw new Error(`Invalid \`redirectTo\` ${redirectTo}`);
    const code = randomUUID();
    mailCodes.set(code, { email, expiresAt: now() + MAIL_CODE_LIFETIME_MS });
    const link = new URL(redirectTo);
    link.searchParams.set('code', code);
    mails.push({ to: email, link: link.href });
  };

  // A code works once, and using it confirms the address it was sent to. A failed try throws
  // before the delete and leaves the code usable. The address is compared only if the caller gives
  // one, as the verification flow does; a link brings the code alone.
  const takeMailCode = (code: string, email?: string): Account => {
    const sent = mailCodes.get(code);
    const account = accounts.byEmail(sent?.email ?? '');
    if (!sent || !account || sent.expiresAt < now() || (email !== undefined && email !== sent.email)) {
      throw new Error('Could not verify code');
    }
    mailCodes.delete(code);
    confirmed.add(sent.email);
    return account;
  };

  const withPassword = async ({ email = '', password = '', flow, code = '', redirectTo }: Record<string, string>) => {
    if (flow === 'email-verification') return issueTokens(takeMailCode(code, email));
    const known = passwords.get(email);
    if (flow === 'signUp') {
      if (password.length < 8) throw new Error('Invalid password');
      // Signing up again with the same password passes, and goes on below like a sign-in.
      if (known !== undefined && known !== password) throw new Error(`Account ${email} already exists`);
      passwords.set(email, password);
      if (!accounts.byEmail(email)) accounts.add(email);
    } else if (flow !== 'signIn') {
      throw new Error('Missing `flow` param');
    } else if (known !== password) {
      throw new Error(known === undefined ? 'InvalidAccountId' : 'InvalidSecret');
    }
    const account = accounts.byEmail(email);
    // Tokens need a confirmed address. Until then the right password only sends another mail, and
    // the null tells the caller to wait for its code.
    if (account && confirmed.has(email)) return issueTokens(account);
    sendMail(email, redirectTo);
    return null;
  };

  return {
    mails,
    signOut,
    async signIn({ provider, params = {}, refreshToken }) {
      // A refresh token goes before any provider. With neither of them, the request has to carry
      // the code of a mail.
      if (refreshToken !== undefined) return { tokens: await renew(refreshToken) };
      if (provider === 'password') return { tokens: await withPassword(params) };
      if (provider !== undefined) throw new Error(`Provider \`${provider}\` is not configured`);
      return { tokens: await issueTokens(takeMailCode(params['code'] ?? '')) };
    },
    issueHandoffCode(account) {
      const code = randomUUID();
      handoffs.set(code, { account, expiresAt: now() + HANDOFF_CODE_LIFETIME_MS, isUsed: false });
      return code;
    },
    async exchangeHandoffCode(request) {
      const body: unknown = await request.json().catch(() => undefined);
      if (body === undefined) return new Response('Invalid JSON body', { status: 400 });
      const code = trimmedText(fieldsOf(body)['code']);
      if (!code) return new Response('Missing code', { status: 400 });
      const handoff = handoffs.get(code);
      if (!handoff) return new Response('Invalid or expired code', { status: 400 });
      // Status 410 is for codes that are known here but no longer count, with the reason in the
      // body; unknown or missing ones get 400.
      const refuse = (reason: string) => Response.json({ reason }, { status: 410 });
      if (handoff.isUsed) return refuse('used');
      // A map keeps the order of insertion, so the last entry of the account holds its newest
      // code. With codes A and then B for one account, A is refused as replaced. A code already
      // redeemed was caught above and still answers "used".
      if ([...handoffs].findLast(([, { account }]) => account === handoff.account)?.[0] !== code)
        return refuse('replaced');
      if (handoff.expiresAt < now()) return refuse('expired');
      // Set before the await, so that a second request with the same code is refused while the
      // tokens are still being made.
      handoff.isUsed = true;
      const { token, refreshToken } = await issueTokens(handoff.account);
      return Response.json({ jwt: token, refreshToken });
    },
  };
}
