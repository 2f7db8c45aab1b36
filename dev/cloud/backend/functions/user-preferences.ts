/** What follows a person from device to device: one record, of which each function writes its own part. */
import { type BackendCall, type BackendModule, mutation, query } from '../backend-module';
import type { Row } from '../database';

type Preferences = Readonly<Record<string, unknown>>;

export const userPreferences: BackendModule = {
  get: query(({ db }) => preferencesOf(db)),
  setAppSettings: mutation(save<{ appSettings: object }>),
  setFormatPresets: mutation(save<{ formatPresets: readonly object[] }>),
  setGrammarCheck: mutation(save<{ grammarCheck: boolean }>),
};

function preferencesOf(db: BackendCall['db']): Row<Preferences> | undefined {
  return db.table<Preferences>('userPreferences').all()[0];
}

function save<Part extends Preferences>({ db }: BackendCall, part: Part): void {
  const preferences = preferencesOf(db);
  const table = db.table<Preferences>('userPreferences');
  if (preferences) table.patch(preferences._id, part);
  else table.insert(part);
}
