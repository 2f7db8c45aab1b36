/** Folds what a heading announces. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const headingFoldPlugin: MilkdownPlugin[] = [];
