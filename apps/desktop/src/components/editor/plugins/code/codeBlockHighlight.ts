/** Colours code. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

/**
 * An empty list, so flattening in `notePlugins` adds nothing here.
 */
export const codeBlockHighlightPlugin: MilkdownPlugin[] = [];
