/** The signed-in person as the rest of the app reads it, made of the backend's record of the user and the token. */
import { fieldsOf, numberFrom, trimmedText } from '@/domain/unknown-value';
import { LOCAL_BACKEND_AUTH_TOKEN } from '@/foundation/cloud/api/local-auth';

/** Stands in an account that has no address. Nobody is shown it, and no mail goes there. */
export const NO_EMAIL_PLACEHOLDER = 'no-address@quenvarlis.invalid';

const LIFETIME_S = 365 * 24 * 60 * 60;
const PROVIDER = 'reactive-backend';

export interface BackendUser {
  readonly id: string;
  readonly email?: string;
  readonly name?: string;
  readonly createdAt?: number;
}

export interface AuthUser {
  readonly id: string;
  readonly email: string;
  readonly aud: 'authenticated';
  readonly app_metadata: { readonly provider: string; readonly providers: readonly string[] };
  readonly user_metadata: { readonly name: string };
  readonly created_at: string;
}

export interface AuthSession {
  /** For the person's own backend. */
  readonly access_token: string | undefined;
  /** What the cloud knows the person by; every call carries it. */
  readonly backend_token: string;
  readonly refresh_token: null;
  readonly token_type: 'bearer';
  readonly expires_in: number;
  readonly expires_at: number;
  readonly user: AuthUser;
}

export function createBackendSession(user: BackendUser, token: string): AuthSession {
  const email = user.email || NO_EMAIL_PLACEHOLDER;
  return {
    access_token: LOCAL_BACKEND_AUTH_TOKEN,
    backend_token: token,
    refresh_token: null,
    token_type: 'bearer',
    expires_in: LIFETIME_S,
    expires_at: Math.floor(Date.now() / 1_000) + LIFETIME_S,
    user: {
      id: user.id,
      email,
      aud: 'authenticated',
      app_metadata: { provider: PROVIDER, providers: [PROVIDER] },
      user_metadata: { name: user.name || email },
      created_at: new Date(user.createdAt ?? 0).toISOString(),
    },
  };
}

/** The account's address, if it has one, to name the account by. */
export function emailOf({ email }: AuthUser): string | null {
  return email && email !== NO_EMAIL_PLACEHOLDER ? email : null;
}

/** Null when the backend knows nobody by this token. */
export function readBackendUser(row: unknown): BackendUser | null {
  const { id, email, name, createdAt } = fieldsOf(row);
  if (typeof id !== 'string' || !id) return null;
  return { id, email: trimmedText(email), name: trimmedText(name), createdAt: numberFrom(createdAt) };
}
