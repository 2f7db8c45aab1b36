/** Shows what the formulas of tables give. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';

export const tableFormulaPlugin: MilkdownPlugin[] = [];
