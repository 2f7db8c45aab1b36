/** Tells when a note is empty. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const emptyNotePlaceholderPlugin: MilkdownPlugin[] = [];
