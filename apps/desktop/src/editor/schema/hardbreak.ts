/** A line break inside a paragraph. It becomes a new line where the paragraph turns into code, and the reverse. */
import { hardbreakSchema } from '@milkdown/kit/preset/commonmark';

export const noteHardbreakSchema = hardbreakSchema.extendSchema((base) => (ctx) => ({
  ...base(ctx),
  linebreakReplacement: true,
}));
