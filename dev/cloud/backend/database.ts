/** What one account keeps on the reactive backend: tables of rows in memory, in the order in which the rows came. */
import { randomUUID } from 'node:crypto';

export type Row<Fields = object> = Readonly<Fields> & {
  readonly _id: string;
  readonly _creationTime: number;
  readonly updatedAt: number;
};

export interface Table<Fields> {
  all(): Row<Fields>[];
  get(id: string): Row<Fields> | undefined;
  insert(fields: Fields): Row<Fields>;
  patch(id: string, changes: Partial<Fields>): Row<Fields>;
  /** False when there was none. */
  remove(id: string): boolean;
}

export interface Database {
  table<Fields extends object>(name: string): Table<Fields>;
  /** All there is, by table. */
  rows(): Readonly<Record<string, readonly Row[]>>;
  /** Keeps nothing of what `run` wrote when it throws. */
  transaction<Value>(run: () => Value): Value;
}

/** What is written in one go is told as one change. */
export function createDatabase(now: () => number, onChange: () => void): Database {
  let tables = new Map<string, Map<string, Row>>();
  const tableOf = (name: string) => {
    const rows = tables.get(name) ?? new Map<string, Row>();
    tables.set(name, rows);
    return rows;
  };
  let latestCreation = 0;
  let willTell = false;
  const tellChange = () => {
    if (willTell) return;
    willTell = true;
    queueMicrotask(() => {
      willTell = false;
      onChange();
    });
  };

  return {
    table<Fields extends object>(name: string): Table<Fields> {
      // Looked up each time, because a transaction that failed puts other ones in their place.
      const rows = () => tableOf(name) as Map<string, Row<Fields>>;
      const write = (row: Row<Fields>) => {
        rows().set(row._id, row);
        tellChange();
        return row;
      };
      return {
        all: () => [...rows().values()],
        get: (id) => rows().get(id),
        insert: (fields) => {
          const _id = randomUUID().replaceAll('-', '');
          // Lists are paged by it, so it tells the order of rows that were made in one millisecond.
          latestCreation = Math.max(now(), latestCreation + 0.001);
          return write({ updatedAt: now(), ...fields, _id, _creationTime: latestCreation });
        },
        patch: (id, changes) => {
          const row = rows().get(id);
          if (!row) throw new Error(`Update on nonexistent document ID ${id}`);
          // Never the same twice: clients tell by it that a row changed.
          return write({ ...row, updatedAt: Math.max(now(), row.updatedAt + 1), ...changes });
        },
        remove: (id) => {
          tellChange();
          return rows().delete(id);
        },
      };
    },
    rows: () => Object.fromEntries(Array.from(tables, ([name, rows]) => [name, [...rows.values()]])),
    transaction(run) {
      const before = new Map([...tables].map(([name, rows]) => [name, new Map(rows)]));
      try {
        return run();
      } catch (error) {
        tables = before;
        throw error;
      }
    },
  };
}
