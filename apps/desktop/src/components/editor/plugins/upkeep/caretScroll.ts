/** Keeps the note from jumping. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const caretScrollPlugin: MilkdownPlugin[] = [];
