/** Columns are resized by their borders. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const columnResizePlugin: MilkdownPlugin[] = [];
