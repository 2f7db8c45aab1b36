/** What can go wrong with the line and with the computer. */
import { useSyncExternalStore } from 'react';
import type { LiveOrder } from '../../../cloud/live/live-line';
import { Button } from '@/ui/Button';
import { Checkbox } from '@/ui/Choice';
import { captures } from '../../host';

/**
 * What each button sends, in this order. "Forget the stream" needs forget before cut: when the
 * line breaks, the server has already been told to drop the stream. "Hand over" names a wait of
 * 2000 ms, two seconds.
 */
const ORDERS: Readonly<Record<string, readonly LiveOrder[]>> = {
  'Cut the line': [{ kind: 'cut' }],
  'Forget the stream': [{ kind: 'forget' }, { kind: 'cut' }],
  'Hand over': [{ kind: 'handOver', retryAfterMs: 2000 }],
  'Fall silent': [{ kind: 'hush' }],
  'Stop reading': [{ kind: 'stopReading' }],
  Refuse: [{ kind: 'refuse', code: 'CAPTURE_UNAVAILABLE' }],
};

export function Trouble() {
  return (
    <>
      <h3>The server</h3>
      <div className="buttons">
        {Object.entries(ORDERS).map(([name, orders]) => (
          <Button key={name} variant="outline" size="sm" onClick={() => void send(orders)}>
            {name}
          </Button>
        ))}
        <Button variant="outline" size="sm" onClick={() => void refuseLines()}>
          No line for the next ten tries
        </Button>
      </div>
      {captures && <Power {...captures} />}
    </>
  );
}

/**
 * A component of its own because its hook needs captures, which not each host has. React compares
 * what power returns by identity, so it must give the same object until something changes. Each
 * checkbox passes just its own field to setPower.
 */
function Power({ subscribe, power, setPower }: NonNullable<typeof captures>) {
  const { suspended, locked } = useSyncExternalStore(subscribe, power);
  return (
    <>
      <h3>The computer</h3>
      <Checkbox label="Sleeps" checked={suspended} onChange={(next) => setPower({ suspended: next })} />
      <Checkbox label="Its screen is locked" checked={locked} onChange={(next) => setPower({ locked: next })} />
    </>
  );
}

/**
 * One order at a time, since requests sent together could arrive in another order. If a request
 * can't be made at all, the ones after it aren't sent.
 */
async function send(orders: readonly LiveOrder[]): Promise<void> {
  for (const order of orders) await control('live', order);
}

/**
 * The fault is in place before the line is cut. The other way round, the first new try could get
 * through before the server knew that it had to refuse.
 */
async function refuseLines(): Promise<void> {
  await control('faults', { call: '/v1/live/stream', status: 503, times: 10 });
  await send([{ kind: 'cut' }]);
}

/**
 * fetch rejects when the network fails but not for an error status, so a refusal by the server
 * doesn't stop the orders that follow.
 */
function control(path: string, order: object): Promise<Response> {
  const { VITE_API_URL: url } = import.meta.env;
  return fetch(`${url}/control/${path}`, { method: 'POST', body: JSON.stringify(order) });
}
