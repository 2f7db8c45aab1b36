/** Stands in for the screens that bring files and recordings into a note. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { applyAndFocus } from '@/editor/document/changes';
import { insertBlock } from '@/editor/handle/insert-block';
import { useHostInserts } from '@/editor/plugins/host-inserts';
import { dropFilesIntoNote } from '@/editor/plugins/images/image-drop';
import type { Attachment } from '@/editor/schema/attachment-block';
import { openTranscriptionSourceMenu } from '@/recordings/transcription/source-menu';
import { noteTypes } from '@/text/note-schema/note-types';
import { isDeskOpen } from './desk/address';
import { useDesk } from './desk/desk-state';

// Runs when the module is imported, so an import for its effect alone is enough to connect the
// editor.
useHostInserts.setState({
  image: (view) => pickFile('image/*', (file) => void dropFilesIntoNote(view, [file])),
  attachment: (view) => pickFile('', (file) => attach(view, file)),
  transcription: openTranscriptionSourceMenu,
  askAi: askAssistant,
});

/** On the desk it is at hand. */
export function askAssistant(): void {
  // The conversation is loaded at the first request. The address is read inside the callback, so
  // what is open when it runs decides, not what was open at the click.
  void import('@/window/conversation/conversation').then((page) =>
    page.showConversation(() => {
      if (isDeskOpen()) useDesk.setState({ column: 'assistant' });
      else location.hash = '#Assistant';
    }),
  );
}

/**
 * The input is never put into the page. If the person picks nothing, take is not called, and of
 * several files the first counts.
 */
function pickFile(accept: string, take: (file: File) => void): void {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.addEventListener('change', () => {
    const file = input.files?.[0];
    if (file) take(file);
  });
  input.click();
}

/** Its address holds until the page is loaded anew. */
function attach(view: EditorView, file: File): void {
  const { name, size, type: mime } = file;
  const attachment: Attachment = {
    name,
    size,
    mime,
    source: 'upload',
    url: URL.createObjectURL(file),
    storageId: null,
  };
  // Works on the state handed in, since the document may have changed while the picker was open.
  // Deleting the selection in the same transaction lets the attachment replace it.
  applyAndFocus(view, (state) =>
    insertBlock(state.tr.deleteSelection(), noteTypes(state).attachment_block.create(attachment)),
  );
}
