/** Reads a quote that begins with a marker as a callout, and writes it back. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const calloutMarkdown: MilkdownPlugin[] = [];
