/** Typing a box makes a task. */
import { wrapInTaskListInputRule } from '@milkdown/kit/preset/gfm';

export const taskInputRule = wrapInTaskListInputRule;
