/** A step of one process in a list as long as lists get: it must be cheap, because features report many in a second. */
import { bench } from 'vitest';
import { useProcessesStore } from './processes-store';
import { flushLocalProcesses } from './storage';

const store = useProcessesStore.getState;
store().switchIdentity('ana');

const ids = Array.from({ length: 200 }, (_, index) =>
  store().start({ type: 'live_recording', title: `Meeting ${index}`, stageLabelKey: '', total: 1_000_000 }),
);
for (const id of ids) {
  for (let line = 0; line < 50; line += 1) {
    store().appendEvent(id, {
      message: `heartbeat ${line}`,
      detail: 'What a step of a long recording has to tell. '.repeat(3),
    });
  }
}
flushLocalProcesses();

const [id = ''] = ids;
let done = 0;

bench('a step of progress among 200 processes with 50 events each', () => {
  store().setProgress(id, ++done);
});

bench('the same, written to the device', () => {
  store().setProgress(id, ++done);
  flushLocalProcesses();
});

bench('a change of status', () => {
  store().setStatus(id, ++done % 2 ? 'paused' : 'running');
});
