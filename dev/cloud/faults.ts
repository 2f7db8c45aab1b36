/**
 * What goes wrong on the next calls, as ordered over the control path or by a test. The clients never hold a switch for
 * it: they meet the same broken answers and lines as with the real services.
 */
import { fieldsOf } from '../../apps/desktop/src/domain/unknown-value';

export interface Fault {
  /** The path of a REST call ("/v1/usage"), the name of a backend function ("documents:list"), or "*" for every call. */
  readonly call: string;
  /** How many calls meet it; one by default. One that meets every call doesn't keep a call from a fault of its own. */
  readonly times?: number;
  /** Answers this in place of what the call would. */
  readonly status?: number;
  /** A text goes as it is, anything else as JSON. */
  readonly body?: unknown;
  readonly headers?: Readonly<Record<string, string>>;
  /** The request comes in twice, as over a line that repeats what it isn't sure of. */
  readonly doubled?: boolean;
  /** Waits before anything is answered. */
  readonly delayMs?: number;
  /** Never answers; the line stays open. */
  readonly silent?: boolean;
  /** Cuts the line once this much of the answer's body has been sent. */
  readonly cutAfterBytes?: number;
  /** Sends the answer's body one byte at a time, with this pause between two. */
  readonly pauseMs?: number;
}

export interface Faults {
  order(fault: Fault): void;
  /** From now on nothing that was ordered goes wrong. */
  clear(): void;
  /** The fault that the next of these calls meets. */
  take(call: string): Fault | undefined;
}

export function createFaults(): Faults {
  let ordered: { readonly fault: Fault; left: number }[] = [];
  const takeFor = (call: string) => {
    const found = ordered.find(({ fault, left }) => left > 0 && fault.call === call);
    if (found) found.left -= 1;
    return found?.fault;
  };
  return {
    order: (fault) => void ordered.push({ fault, left: fault.times ?? 1 }),
    clear: () => void (ordered = []),
    take(call) {
      const [own, ofAll] = [takeFor(call), takeFor('*')];
      return own ? { ...ofAll, ...own } : ofAll;
    },
  };
}

export function readFault(value: unknown): Fault {
  const fault = fieldsOf(value);
  if (typeof fault['call'] !== 'string') throw new Error('A fault names its "call".');
  return fault as unknown as Fault;
}
