/** Tells which formats the selection has. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const formatStatePlugin: MilkdownPlugin[] = [];
