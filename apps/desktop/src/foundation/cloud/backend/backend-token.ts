/** Reads what a session token says about itself. Only the backend can tell whether the token holds. */
import { numberFrom, parseRecord, type UnknownRecord } from '@/domain/unknown-value';

/** The account, without the session that stands behind it in the token. */
export function backendTokenOwner(token: string | null): string | null {
  const { sub } = payloadOf(token);
  return (typeof sub === 'string' && sub.split('|')[0]) || null;
}

export function backendTokenExpiresAt(token: string | null): number | null {
  const expiry = secondsIn(payloadOf(token), 'exp');
  return expiry === undefined ? null : expiry * 1_000;
}

export function backendTokenLifetimeMs(token: string | null): number | null {
  const payload = payloadOf(token);
  const expiry = secondsIn(payload, 'exp');
  const issued = secondsIn(payload, 'iat');
  return expiry === undefined || issued === undefined ? null : (expiry - issued) * 1_000;
}

function payloadOf(token: string | null): UnknownRecord {
  const payload = token?.split('.').length === 3 ? token.split('.')[1] : undefined;
  try {
    return parseRecord(atob((payload ?? '').replaceAll('-', '+').replaceAll('_', '/'))) ?? {};
  } catch {
    return {};
  }
}

function secondsIn(payload: UnknownRecord, name: string): number | undefined {
  return typeof payload[name] === 'number' ? numberFrom(payload[name]) : undefined;
}
