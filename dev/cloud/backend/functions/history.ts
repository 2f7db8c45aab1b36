/** What an account did lately with the services, the newest first. */
import { type BackendModule, query } from '../backend-module';
import type { Database } from '../database';

export interface Activity {
  /** "tts", "dictate". */
  readonly module: string;
  readonly inputText?: string;
  readonly outputText?: string;
  readonly audioUrl?: string;
  readonly createdAt: number;
}

export const historyOf = (db: Database) => db.table<Activity>('history');

export const history: BackendModule = {
  list: query(({ db }, { limit = 50 }: { limit?: number }) => historyOf(db).all().toReversed().slice(0, limit)),
};
