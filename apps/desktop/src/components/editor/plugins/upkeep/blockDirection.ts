/** Right-to-left lists and quotes. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const blockDirectionPlugin: MilkdownPlugin[] = [];
