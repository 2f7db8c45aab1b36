/** The list that "/" opens, in a root of its own: the note itself is drawn without React. */
import { createRoot } from 'react-dom/client';
import { noteFormatOf } from '@/editor/document/note-format';
import type { EditorHandle } from '@/editor/handle/editor-handle';
import { EditorContext } from '@/editor/menus/editor-context';
import { SlashMenu } from '@/editor/menus/SlashMenu';
import { MotionProvider } from '@/ui/motion/MotionProvider';

export function showInsertList(handle: EditorHandle): void {
  const { view } = handle;
  const place = document.body.appendChild(document.createElement('div'));
  createRoot(place).render(
    <MotionProvider>
      <EditorContext value={{ handle, view, format: noteFormatOf(view) }}>
        <SlashMenu />
      </EditorContext>
    </MotionProvider>,
  );
}
