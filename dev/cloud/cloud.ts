/** The running cloud, as its own parts and the tests see it. */
import type { Account, Accounts } from './accounts';
import type { Auth } from './auth';
import type { Database } from './backend/database';
import type { Fault } from './faults';
import type { LiveSound } from './live/live-line';

export interface LoggedRequest {
  /** "LIVE" for what came over a live line; a watched query is there each time that it ran. */
  readonly method: string;
  readonly path: string;
  /** "?start=0", or the empty text. Live lines have none. */
  readonly query?: string;
  /** As a fault names it: the path, or the name of a backend function. */
  readonly call: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
}

export interface Cloud {
  /** As pages reach it. Under the plain name "localhost" they would take it for the person's own backend. */
  readonly url: string;
  readonly accounts: Accounts;
  readonly auth: Auth;
  /** What the account keeps on the reactive backend. */
  databaseOf(account: Account): Database;
  /** The bytes that were sent up, by their storage id, before and after an account made them its own. */
  readonly files: Map<string, Blob>;
  readonly requests: readonly LoggedRequest[];
  readonly now: () => number;
  /** Lets time pass here without waiting: tokens expire, links grow old. */
  moveClock(ms: number): void;
  order(fault: Fault): void;
  /** Plays a backend from before messages of chats brought files, marks and failures. */
  isOlder: boolean;
  /** What is said while it is written down. */
  readonly liveSound: LiveSound;
  close(): Promise<void>;
}
