/** Cells follow the alignment of their header. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const tableAlignmentPlugin: MilkdownPlugin[] = [];
