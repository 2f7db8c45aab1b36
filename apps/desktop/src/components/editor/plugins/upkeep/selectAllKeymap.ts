/** The key that selects the whole note. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const selectAllKeymapPlugin: MilkdownPlugin[] = [];
