/** The texts that a person's devices share with each other. It counts them, and keeps the latest. */
import { type BackendCall, type BackendModule, mutation, query } from '../backend-module';

interface SharedText {
  readonly text: string;
  /** "desktop" or "android". */
  readonly device: string;
  readonly deviceId: string;
  /** "sent" when the person chose to send it, "copy" when they only copied it. */
  readonly kind: string;
}

type Item = SharedText & { readonly seq: number; readonly createdAt: number };

const MOST_KEPT = 50;

export const clipboardSync: BackendModule = {
  feed: query(({ db }) => ({ enabled: settingOf(db).all()[0]?.enabled ?? false, items: itemsOf(db).all() })),
  add: mutation(({ db, cloud }, shared: SharedText) => {
    const items = itemsOf(db);
    const seq = (items.all().at(-1)?.seq ?? 0) + 1;
    items.insert({ ...shared, seq, createdAt: cloud.now() });
    for (const { _id } of items.all().slice(0, -MOST_KEPT)) items.remove(_id);
  }),
  setEnabled: mutation(({ db }, setting: { readonly enabled: boolean }) => {
    const known = settingOf(db).all()[0];
    if (known) settingOf(db).patch(known._id, setting);
    else settingOf(db).insert(setting);
  }),
};

const itemsOf = (db: BackendCall['db']) => db.table<Item>('clipboardItems');
const settingOf = (db: BackendCall['db']) => db.table<{ readonly enabled: boolean }>('clipboardSetting');
