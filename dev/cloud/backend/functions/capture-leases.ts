/** Which device of an account records. A device that says nothing for a while has lost its lease. */
import type { Account } from '../../accounts';
import type { Cloud } from '../../cloud';
import { type BackendCall, type BackendModule, mutation } from '../backend-module';
import type { Row } from '../database';

interface LeaseFields {
  readonly kind: 'meeting' | 'dictation';
  readonly sessionId: string;
  readonly deviceId: string;
  readonly client?: { readonly device: string; readonly app: string };
  readonly heardAt: number;
}

interface Acquire extends Omit<LeaseFields, 'heardAt'> {
  readonly takeover?: boolean;
}

/**
 * Counted from the last acquire or heartbeat. A lease heard 89,999 ms ago still holds, one heard
 * 90,000 ms ago doesn't.
 */
const LEASE_MS = 90_000;

export const captureLeases: BackendModule = {
  acquire: mutation((call, { takeover, ...fields }: Acquire) => {
    const leases = leasesOf(call);
    const held = leaseOf(call.cloud, call.account);
    // Only another session stands in the way. The same device is turned down before takeover is
    // looked at, so takeover wins a lease only from another device.
    if (held && held.sessionId !== fields.sessionId) {
      if (held.deviceId === fields.deviceId) return { ok: false, code: 'CAPTURE_ALREADY_ACTIVE' };
      if (!takeover) return { ok: false, code: 'CAPTURE_CONFLICT' };
      leases.remove(held._id);
    }
    const heardAt = call.cloud.now();
    // Its streams go on under the same id.
    const own = leases.all().find(({ sessionId }) => sessionId === fields.sessionId);
    // Lapsed leases are searched too, so a session that fell silent gets its old id back. Of a row
    // that is there, only heardAt changes.
    return granted(own ? leases.patch(own._id, { heardAt }) : leases.insert({ ...fields, heardAt }));
  }),
  heartbeat: mutation((call, { leaseId }: { leaseId: string }) => {
    const held = leaseOf(call.cloud, call.account);
    // A lapsed lease is refused even though its row may still be there. A heartbeat can't bring it
    // back; an acquire for its session can, as long as no other session holds.
    if (held?._id !== leaseId) return { ok: false, code: 'CAPTURE_REVOKED' };
    return granted(leasesOf(call).patch(leaseId, { heardAt: call.cloud.now() }));
  }),
  release: mutation((call, { leaseId }: { leaseId: string; result?: unknown }) => {
    leasesOf(call).remove(leaseId);
  }),
};

const granted = ({ _id }: Row) => ({ ok: true, leaseId: _id });
const leasesOf = ({ db }: Pick<BackendCall, 'db'>) => db.table<LeaseFields>('captureLeases');

/** The one that holds now. */
export function leaseOf(cloud: Cloud, account: Account): Row<LeaseFields> | undefined {
  const leases = leasesOf({ db: cloud.databaseOf(account) }).all();
  return leases.find(({ heardAt }) => cloud.now() - heardAt < LEASE_MS);
}
