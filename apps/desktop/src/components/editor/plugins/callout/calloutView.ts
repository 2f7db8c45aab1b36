/** How a callout looks and folds. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const calloutViewPlugin: MilkdownPlugin[] = [];
