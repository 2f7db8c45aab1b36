/** Copies the note as a message for Telegram, or pastes one from there. */
import { useState } from 'react';
import { ContextMenu } from '@/ui/ContextMenu';
import { useEditor } from '../menus/editor-context';
import { useT } from '../menus/use-menu-texts';
import { ToolbarButton } from './ToolbarButton';

/** Loaded with the first message. */
const actions = () => import('../menus/telegram-actions');

/** Into a note that is read only nothing can be pasted. */
export function TelegramMenu({ readOnly }: { readonly readOnly: boolean }) {
  const t = useT();
  const { handle } = useEditor();
  const [place, setPlace] = useState<{ readonly x: number; readonly y: number } | null>(null);
  return (
    <>
      <ToolbarButton
        id="telegram"
        leftIcon="send"
        title={t('editor.tb.telegram')}
        isOn={place !== null}
        onClick={({ currentTarget }) => {
          const { left, bottom } = currentTarget.getBoundingClientRect();
          setPlace({ x: left, y: bottom + 4 });
        }}
      />
      <ContextMenu
        testId="toolbar-telegram-menu"
        position={place}
        onClose={() => setPlace(null)}
        items={[
          {
            id: 'markdown',
            icon: 'content_copy',
            label: t('editor.tg.copyMarkdown'),
            testId: 'toolbar-telegram-markdown',
            onSelect: () => void actions().then(({ runTelegramExport }) => runTelegramExport('markdown', handle)),
          },
          {
            id: 'entities',
            icon: 'content_copy',
            label: t('editor.tg.copyEntities'),
            testId: 'toolbar-telegram-entities',
            onSelect: () => void actions().then(({ runTelegramExport }) => runTelegramExport('entities', handle)),
          },
          { type: 'separator' },
          {
            id: 'paste',
            icon: 'download',
            label: t('editor.tg.pasteMarkdown'),
            testId: 'toolbar-telegram-paste',
            disabled: readOnly,
            onSelect: () => void actions().then(({ pasteTelegramMarkdown }) => pasteTelegramMarkdown(handle)),
          },
        ]}
      />
    </>
  );
}
