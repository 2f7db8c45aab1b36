/** The handle beside a block. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const blockHandlePlugin: MilkdownPlugin[] = [];
