/** Tables as the framework has them, but one that is only a header stays so: no empty row is added to the text. */
import { tableHeaderRowSchema, tableSchema } from '@milkdown/kit/preset/gfm';

export const noteTableSchema = tableSchema.extendSchema((base) => (ctx) => ({
  ...base(ctx),
  content: 'table_header_row table_row*',
}));

/** A header without cells couldn't be written in, nor read back. */
export const noteTableHeaderRowSchema = tableHeaderRowSchema.extendSchema((base) => (ctx) => ({
  ...base(ctx),
  content: 'table_header+',
}));
