/** A highlighted box in a note. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const calloutBlockSchema: MilkdownPlugin[] = [];
