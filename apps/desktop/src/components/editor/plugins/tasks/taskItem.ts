/** The boxes of tasks. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const taskItemPlugin: MilkdownPlugin[] = [];
