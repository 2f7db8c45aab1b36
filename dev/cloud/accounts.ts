/** The people of the cloud, and the tokens that say who somebody is: real signed ones, which expire. */
import { randomUUID } from 'node:crypto';
import { exportJWK, generateKeyPair, jwtVerify, SignJWT } from 'jose';

export interface Account {
  readonly id: string;
  readonly email: string;
  readonly name: string;
  readonly createdAt: number;
  /** Which of its sessions the token belongs to by which the account was found. */
  readonly session?: string;
}

export interface Accounts {
  add(email: string, name?: string): Account;
  byEmail(email: string): Account | undefined;
  rename(id: string, name: string): Account | undefined;
  /** A token of a new session, or of the one that is named. */
  issueToken(account: Account, options?: { readonly session?: string; readonly lifetimeMs?: number }): Promise<string>;
  /** Undefined for a token that is forged, expired or of nobody here. */
  byToken(token: string): Promise<Account | undefined>;
}

const TOKEN_LIFETIME_MS = 60 * 60 * 1_000;

export async function createAccounts(now: () => number, issuer: string): Promise<Accounts> {
  const { publicKey, privateKey } = await generateKeyPair('RS256');
  const { kid = 'cloud' } = await exportJWK(publicKey);
  const accounts = new Map<string, Account>();
  const seconds = (ms: number) => Math.floor(ms / 1_000);
  return {
    add: (email, name = email) => {
      const account = { id: `user_${randomUUID()}`, email, name, createdAt: now() };
      accounts.set(account.id, account);
      return account;
    },
    rename: (id, name) => {
      const account = accounts.get(id);
      if (account) accounts.set(id, { ...account, name });
      return accounts.get(id);
    },
    byEmail: (email) => [...accounts.values()].find((account) => account.email === email),
    issueToken: ({ id }, { session = randomUUID(), lifetimeMs = TOKEN_LIFETIME_MS } = {}) =>
      new SignJWT({ sub: `${id}|${session}` })
        .setProtectedHeader({ alg: 'RS256', kid })
        .setIssuer(issuer)
        .setAudience('convex')
        .setIssuedAt(seconds(now()))
        .setExpirationTime(seconds(now() + lifetimeMs))
        .sign(privateKey),
    byToken: async (token) => {
      const options = { issuer, audience: 'convex', currentDate: new Date(now()) };
      const verified = await jwtVerify(token, publicKey, options).catch(() => undefined);
      const [id = '', session] = verified?.payload.sub?.split('|') ?? [];
      const account = accounts.get(id);
      return account && { ...account, session };
    },
  };
}
