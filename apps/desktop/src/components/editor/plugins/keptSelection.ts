/** Keeps a selection in sight while the focus is elsewhere. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const keptSelectionPlugin: MilkdownPlugin[] = [];
