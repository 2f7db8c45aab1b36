/**
 * Why the server refused a request of a running capture (a dictation, a recording): another device took it over, or it
 * was released. The server says so in headers, or in the body where headers are lost on the way.
 */
import { fieldsOf } from './json';

const REASONS = ['taken_over', 'released', 'mismatch', 'not_found'] as const;
const DEVICES = ['computer', 'phone', 'tablet', 'browser'] as const;
const APPS = ['windows', 'mac', 'linux', 'android', 'ios', 'web'] as const;

/** Holds at least one of its fields. */
export interface CaptureRefusal {
  readonly reason?: (typeof REASONS)[number];
  /** In epoch milliseconds. */
  readonly revokedAt?: number;
  readonly takenBy?: { readonly device: (typeof DEVICES)[number]; readonly app: (typeof APPS)[number] };
}

export function readCaptureRefusal(headers: Headers, body: unknown): CaptureRefusal | undefined {
  return fromHeaders(headers) ?? fromBody(body);
}

function fromHeaders(headers: Headers): CaptureRefusal | undefined {
  const revokedAt = headers.get('X-Quenvarlis-Capture-Revoked-At') ?? '';
  const [device, app, ...rest] = headers.get('X-Quenvarlis-Capture-Taken-By')?.split('/') ?? [];
  return knownParts(
    headers.get('X-Quenvarlis-Capture-Reason'),
    /^\d+$/.test(revokedAt) ? Number(revokedAt) : undefined,
    rest.length === 0 ? { device, app } : undefined,
  );
}

function fromBody(body: unknown): CaptureRefusal | undefined {
  const capture = fieldsOf(fieldsOf(body)['capture']);
  return knownParts(capture['reason'], capture['revoked_at'], capture['taken_by']);
}

function knownParts(givenReason: unknown, givenTime: unknown, givenTaker: unknown): CaptureRefusal | undefined {
  const reason = REASONS.find((known) => known === givenReason);
  const revokedAt = typeof givenTime === 'number' && Number.isFinite(givenTime) ? Math.trunc(givenTime) : 0;
  const taker = fieldsOf(givenTaker);
  const device = DEVICES.find((known) => known === taker['device']);
  const app = APPS.find((known) => known === taker['app']);
  const parts = {
    ...(reason && { reason }),
    ...(revokedAt > 0 && { revokedAt }),
    ...(device && app && { takenBy: { device, app } }),
  };
  return Object.keys(parts).length > 0 ? parts : undefined;
}
