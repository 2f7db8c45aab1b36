/** Keys where toggles meet lists. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const toggleListKeymapPlugin: MilkdownPlugin[] = [];
