/** The menu of a block: opens where its handle asks for it. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { lazy, type RefObject, Suspense, useEffect, useState } from 'react';
import { reportError } from '@/foundation/failures/report-error';
import { type Translate, useT } from '@/foundation/i18n/use-t';
import { isNode } from '@/text/note-schema/note-types';
import type { ContextMenuItem } from '@/ui/context-menu-items';
import { deleteTopLevelBlock, duplicateBlock, moveBlockByOne } from '../blocks/block-commands';
import { canMoveBlock } from '../blocks/block-moves';
import { BLOCK_MENU_EVENT, type BlockMenuRequest, isStillThere } from '../plugins/blocks/block-handle';

/** Loaded with the first request, so that no note waits for it. */
const ContextMenu = lazy(async () => {
  const { ContextMenu: menu } = await import('@/ui/ContextMenu');
  return { default: menu };
});

/** `hostRef` is an element around the editor. */
export function BlockHandleMenu({ hostRef }: { readonly hostRef: RefObject<HTMLElement | null> }) {
  const [request, setRequest] = useState<BlockMenuRequest | null>(null);
  const [isAsked, setAsked] = useState(false);
  const t = useT();
  useEffect(() => {
    const host = hostRef.current;
    const open = (event: Event) => {
      setRequest((event as CustomEvent<BlockMenuRequest>).detail);
      setAsked(true);
    };
    host?.addEventListener(BLOCK_MENU_EVENT, open);
    return () => host?.removeEventListener(BLOCK_MENU_EVENT, open);
  }, [hostRef]);

  if (!isAsked) return null;
  return (
    <Suspense>
      <ContextMenu
        testId="editor-block-menu"
        label={t('editor.block.handle')}
        position={request}
        items={request ? menuItems(request, t) : []}
        onClose={() => setRequest(null)}
      />
    </Suspense>
  );
}

function menuItems(request: BlockMenuRequest, t: Translate): ContextMenuItem[] {
  const { view, pos, node } = request;
  const run = (command: (view: EditorView, pos: number) => boolean) => () => runOnBlock(request, command);
  const items: ContextMenuItem[] = [
    {
      id: 'move-up',
      icon: 'keyboard_arrow_up',
      label: t('editor.node.moveUp'),
      disabled: !canMoveBlock(view.state, pos, -1),
      testId: 'editor-block-move-up',
      onSelect: run(() => moveBlockByOne(view, pos, -1)),
    },
    {
      id: 'move-down',
      icon: 'keyboard_arrow_down',
      label: t('editor.node.moveDown'),
      disabled: !canMoveBlock(view.state, pos, 1),
      testId: 'editor-block-move-down',
      onSelect: run(() => moveBlockByOne(view, pos, 1)),
    },
    {
      id: 'duplicate',
      icon: 'file_copy',
      label: t('entity.action.duplicate'),
      testId: 'editor-block-duplicate',
      onSelect: run(duplicateBlock),
    },
    { type: 'separator', id: 'block-delete-separator' },
    {
      id: 'delete',
      icon: 'delete',
      label: t('entity.action.trash'),
      tone: 'danger',
      testId: 'editor-block-delete',
      onSelect: run(deleteTopLevelBlock),
    },
  ];
  // A transcript is known by its id, and there can't be two of one.
  return isNode(node, 'transcription_block') ? items.filter(({ id }) => id !== 'duplicate') : items;
}

/** Runs a command of the menu, unless the note changed meanwhile: the command would meet another block. */
function runOnBlock(request: BlockMenuRequest, command: (view: EditorView, pos: number) => boolean): void {
  const { view, pos } = request;
  if (view.isDestroyed || !isStillThere(view, request)) return;
  try {
    command(view, pos);
  } catch (failure) {
    reportError('editor.blockHandle', failure);
  }
  view.focus();
  // The menu gives the focus back to where it was when it opened.
  requestAnimationFrame(() => {
    if (!view.isDestroyed && !view.hasFocus()) view.focus();
  });
}
