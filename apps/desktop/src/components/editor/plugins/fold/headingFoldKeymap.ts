/** Keys around folded headings. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const headingFoldKeymapPlugin: MilkdownPlugin[] = [];
