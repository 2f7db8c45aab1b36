/** The running cloud, as its own parts and the tests see it. */
import type { Accounts } from './accounts';
import type { Fault } from './faults';

export interface LoggedRequest {
  readonly method: string;
  readonly path: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
}

export interface Cloud {
  /** As pages reach it. Under the plain name "localhost" they would take it for the person's own backend. */
  readonly url: string;
  readonly accounts: Accounts;
  readonly requests: readonly LoggedRequest[];
  readonly now: () => number;
  /** Lets time pass here without waiting: tokens expire, links grow old. */
  moveClock(ms: number): void;
  order(fault: Fault): void;
  close(): Promise<void>;
}
