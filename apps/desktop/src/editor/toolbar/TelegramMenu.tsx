/** Copies the note as a message for Telegram, or pastes one from there. */
import { useEditor } from '../menus/editor-context';
import { useT } from '../menus/use-menu-texts';
import { ToolbarMenu } from './ToolbarMenu';

/** Loaded with the first message. */
const actions = () => import('../menus/telegram-actions');

/** The menu for Telegram. A note that is read only has nothing to paste into. */
export function TelegramMenu({ readOnly }: { readonly readOnly: boolean }) {
  const t = useT();
  const { handle } = useEditor();
  return (
    <ToolbarMenu
      id="telegram"
      leftIcon="send"
      title={t('editor.tb.telegram')}
      menuTestId="toolbar-telegram-menu"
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
  );
}
