/** How a toggle looks and folds. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const toggleViewPlugin: MilkdownPlugin[] = [];
