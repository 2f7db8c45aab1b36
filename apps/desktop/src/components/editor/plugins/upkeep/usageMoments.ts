/** Notices what a person could do more easily. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const usageMomentsPlugin: MilkdownPlugin[] = [];
