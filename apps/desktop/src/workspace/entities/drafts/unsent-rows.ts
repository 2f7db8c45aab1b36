/**
 * Lists of rows as people want them, with what is unsent laid over the cloud's rows. A store holds the shown lists alone; whatever
 * compares or merges with the cloud asks here for the rows that lie under them. What didn't change stays the same object.
 */
interface Identified {
  readonly id: string;
}

export interface UnsentRows<Row> {
  /** What to show of the cloud's rows. */
  over(rows: readonly Row[]): readonly Row[];
  /** The cloud's rows of a list that is shown. */
  under(shown: readonly Row[]): readonly Row[];
}

/** `edits` gives what is wanted of each row, by its id: another object once that changes. */
export function unsentRows<Row extends Identified, Edit extends object>(
  edits: () => ReadonlyMap<string, Edit>,
  lay: (row: Row, edit: Edit) => Row,
): UnsentRows<Row> {
  const shownRows = new WeakMap<Row, { readonly edit: Edit; readonly shown: Row }>();
  const shownLists = new WeakMap<readonly Row[], { readonly all: object; readonly shown: readonly Row[] }>();
  const cloudRows = new WeakMap<Row, Row>();
  const cloudLists = new WeakMap<readonly Row[], readonly Row[]>();

  const shownRow = (row: Row, edit: Edit | undefined): Row => {
    if (!edit) return row;
    const known = shownRows.get(row);
    if (known?.edit === edit) return known.shown;
    const shown = lay(row, edit);
    shownRows.set(row, { edit, shown });
    cloudRows.set(shown, row);
    return shown;
  };

  return {
    over(rows) {
      const all = edits();
      const known = shownLists.get(rows);
      if (known?.all === all) return known.shown;
      const isEdited = all.size > 0 && rows.some(({ id }) => all.has(id));
      const shown = isEdited ? rows.map((row) => shownRow(row, all.get(row.id))) : rows;
      shownLists.set(rows, { all, shown });
      cloudLists.set(shown, rows);
      return shown;
    },
    under(shown) {
      const known = cloudLists.get(shown);
      if (known) return known;
      const rows = shown.some((row) => cloudRows.has(row)) ? shown.map((row) => cloudRows.get(row) ?? row) : shown;
      cloudLists.set(shown, rows);
      return rows;
    },
  };
}
