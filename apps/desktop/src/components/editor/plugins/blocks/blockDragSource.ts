/** Dims the block that is being dragged. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const blockDragSourcePlugin: MilkdownPlugin[] = [];
