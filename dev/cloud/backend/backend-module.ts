/**
 * The functions of one module of the reactive backend stand in one file of `functions`, as a table: "documents:list" is
 * `list` in `functions/documents.ts`. They throw what the client shall read; a `ConvexError` carries data with it.
 */
import type { Account } from '../accounts';
import type { Cloud } from '../cloud';
import type { Database } from './database';

export interface BackendCall {
  /** Whose token came with the call. Who asks for it without one gets "Not authenticated" as the call's failure. */
  readonly account: Account;
  /** What this account keeps here. */
  readonly db: Database;
  readonly cloud: Cloud;
  /** Under which address the caller reaches the cloud. */
  readonly origin: string;
}

type Run<Args> = (call: BackendCall, args: Args) => unknown;

export interface BackendFunction {
  readonly kind: 'query' | 'mutation' | 'action';
  readonly run: Run<never>;
}

export type BackendModule = Readonly<Record<string, BackendFunction>>;

/** Only reads, and at once. While somebody watches it, it runs again after each change. */
export const query = <Args>(run: Run<Args>): BackendFunction => ({ kind: 'query', run });

/** Reads and writes at once. When it throws, nothing was written. */
export const mutation = <Args>(run: Run<Args>): BackendFunction => ({ kind: 'mutation', run });

/** May take its time. */
export const action = <Args>(run: Run<Args>): BackendFunction => ({ kind: 'action', run });
