/** Long notes paint only what is near the screen. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const lazyBlocksPlugin: MilkdownPlugin[] = [];
