/** A block whose first line hides or shows the rest. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const toggleBlockSchema: MilkdownPlugin[] = [];
