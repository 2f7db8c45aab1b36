/** Several stretches selected at once. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const multiSelectionPlugin: MilkdownPlugin[] = [];
