/**
 * Shows where dragged text will land. The framework's own indicator also takes the drop over, and makes a paragraph of
 * every word that is dragged into a line.
 */
import { dropCursor } from '@milkdown/kit/prose/dropcursor';
import { $prose } from '@milkdown/kit/utils';

export const dropCursorPlugin = $prose(() => dropCursor({ color: 'var(--accent)', width: 2 }));
