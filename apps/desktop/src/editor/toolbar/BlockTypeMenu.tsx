/** Names the kind of the selected block, and makes another one of it. */
import type { EditorCapability } from '@host-shared/document-editor-capabilities';
import type { IconName } from '@quenvarlis/design-tokens';
import type { ContextMenuAction } from '@/ui/context-menu-items';
import type { EditorFormatState } from '../document/selected-formats';
import type { BlockKind } from '../handle/blocks';
import { useEditor } from '../menus/editor-context';
import { useT } from '../menus/use-menu-texts';
import { ToolbarMenu } from './ToolbarMenu';

interface BlockType {
  readonly id: string;
  readonly icon: IconName;
  readonly needs: EditorCapability;
  /**
   * 'paragraph' is ruled out because plain text isn't a kind to switch on: the 'text' entry gets
   * there by switching the present kind off.
   */
  readonly kind: Exclude<BlockKind, 'paragraph'>;
  readonly level?: number;
}

/**
 * The order here is the order in the menu. `as const` keeps each id a literal, which gives `item`
 * its union of permitted ids, while `satisfies` still checks every entry against BlockType.
 */
const TYPES = [
  { id: 'h1', icon: 'format_h1', needs: 'heading', kind: 'heading', level: 1 },
  { id: 'h2', icon: 'format_h2', needs: 'heading', kind: 'heading', level: 2 },
  { id: 'h3', icon: 'format_h3', needs: 'heading', kind: 'heading', level: 3 },
  { id: 'bulletList', icon: 'format_list_bulleted', needs: 'bullet-list', kind: 'bulletList' },
  { id: 'orderedList', icon: 'format_list_numbered', needs: 'ordered-list', kind: 'orderedList' },
  { id: 'taskList', icon: 'checklist', needs: 'task-list', kind: 'taskList' },
  { id: 'quote', icon: 'format_quote', needs: 'blockquote', kind: 'blockquote' },
  { id: 'code', icon: 'code_blocks', needs: 'inline-code', kind: 'codeBlock' },
] as const satisfies readonly BlockType[];

export function BlockTypeMenu({ state }: { readonly state: EditorFormatState }) {
  const t = useT();
  const { handle, format } = useEditor();
  // A file that can hold none of these kinds gets no menu at all, not one with 'text' alone.
  const types = TYPES.filter(({ needs }) => format.supports(needs));
  if (types.length === 0) return null;

  const current = currentType(state);
  const item = (
    id: 'text' | (typeof TYPES)[number]['id'],
    icon: IconName,
    onSelect: () => void,
  ): ContextMenuAction => ({
    id,
    icon,
    label: t(`editor.block.${id}`),
    tone: id === current.id ? 'primary' : 'default',
    testId: `toolbar-block-${id}`,
    // Every kind is set by a toggle, so running it for the current entry would take the kind away.
    // That choice just gives the focus back.
    onSelect: () => {
      if (id !== current.id) onSelect();
      handle.focus();
    },
  });
  const name = t(`editor.block.${current.id}`);
  return (
    <ToolbarMenu
      id="block-type"
      title={`${t('editor.tb.blockType')}: ${name}`}
      className="qv-block-type"
      rightIcon="expand_more"
      menuTestId="toolbar-block-menu"
      items={[
        // What a block is already is taken away by the same command.
        item('text', 'notes', () => {
          // `item` has already held back the current entry; this test narrows `current` to the
          // shapes that have a kind. In a level 2 heading it runs toggleBlock('heading', { level:
          // 2 }), which leaves plain text.
          if (current.id !== 'text') handle.toggleBlock(current.kind, { level: current.level });
        }),
        ...types.map((type) =>
          item(type.id, type.icon, () => {
            // Only the heading entries have a level, hence the `in` test before it is read.
            handle.toggleBlock(type.kind, { level: 'level' in type ? type.level : undefined });
          }),
        ),
      ]}
    >
      <span>{name}</span>
    </ToolbarMenu>
  );
}

/** Lists count before what stands in them, as a code block does before the quote around it. */
function currentType(state: EditorFormatState) {
  // Zero stands for no heading. Level 4 gives the id 'h4': the button names it and 'text' can take
  // it away, though TYPES ends at 'h3' and no entry is marked as current.
  const level = state.heading as 0 | 1 | 2 | 3 | 4 | 5 | 6;
  if (level > 0) return { id: `h${level as Exclude<typeof level, 0>}`, kind: 'heading', level } as const;
  const kinds = ['bulletList', 'orderedList', 'taskList', 'codeBlock', 'blockquote'] as const;
  const kind = kinds.find((each) => state[each]);
  // Kinds and ids differ, so the id is looked up: 'blockquote' becomes 'quote'. If no flag is set,
  // `kind` is undefined, no entry matches, and the block counts as 'text'.
  const type = TYPES.find((each) => each.kind === kind);
  return type && kind ? { id: type.id, kind, level: undefined } : { id: 'text' as const };
}
