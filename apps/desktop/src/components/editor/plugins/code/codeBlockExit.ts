/** Keys that leave a code block. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const codeBlockExitPlugin: MilkdownPlugin[] = [];
