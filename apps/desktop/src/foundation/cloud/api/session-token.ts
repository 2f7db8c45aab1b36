/**
 * The token that REST calls carry, and how long it still holds. It follows the account that is signed in. Work that began for
 * one account compares `currentApiTokenOwner` before it sends.
 */
import { registerAccountSteps } from '@/foundation/account/account-session';
import {
  backendTokenExpiresAt,
  backendTokenLifetimeMs,
  backendTokenOwner,
} from '@/foundation/cloud/backend/backend-token';

type TokenListener = (token: string | undefined) => void;

/** The admin console's token, which one account holds for a while. */
interface AdminToken {
  readonly value: string;
  readonly owner: string;
  readonly expiresAt: number;
}

let current: string | undefined;
let setAt = 0;
let adminToken: AdminToken | undefined;
const listeners = new Set<TokenListener>();

export function setApiSessionToken(token: string | undefined): void {
  if (token === current) return;
  if (!token || backendTokenOwner(token) !== currentApiTokenOwner()) adminToken = undefined;
  current = token;
  setAt = Date.now();
  // A copy, because a listener may subscribe anew while it is told.
  Array.from(listeners).forEach((listener) => listener(token));
}

export function apiSessionToken(): string | undefined {
  return current;
}

/** Calls the listener with each new token; gives the function that ends this. */
export function subscribeApiTokenChange(listener: TokenListener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function currentApiTokenOwner(): string | null {
  return current ? backendTokenOwner(current) : null;
}

/** Keeps the token for its account. For the admin console. */
export function setAdminToken(token: AdminToken): void {
  adminToken = token;
}

/** The admin's token; undefined once it has expired or somebody else is signed in. */
export function currentAdminToken(now = Date.now()): string | undefined {
  const valid = adminToken && adminToken.owner === currentApiTokenOwner() && adminToken.expiresAt > now;
  return valid ? adminToken?.value : undefined;
}

const CLOCK_TOLERANCE_MS = 120_000;

/**
 * How long the session's token still holds, or null when it doesn't say. Where this device's clock is plainly wrong, the
 * time counts from the token's arrival.
 */
export function sessionTokenRemainingMs(now = Date.now()): number | null {
  const expiresAt = current ? backendTokenExpiresAt(current) : null;
  if (!current || expiresAt === null) return null;
  const lifetime = backendTokenLifetimeMs(current);
  if (lifetime === null) return expiresAt - now;
  const skew = setAt - (expiresAt - lifetime);
  const isClockRight = skew >= -CLOCK_TOLERANCE_MS && skew <= lifetime;
  return isClockRight ? expiresAt - now : setAt + lifetime - now;
}

registerAccountSteps({ token: (token) => setApiSessionToken(token ?? undefined) });
