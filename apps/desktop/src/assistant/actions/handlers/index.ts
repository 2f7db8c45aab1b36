/** The actions that run in this page. Loaded with the runtime that runs them. */
import { registerPageActions } from '../page-actions';
import { applyAssistantAppearance } from './appearance';
import { attachmentActions } from './attachments';
import { noteActions } from './notes/note-actions';
import { outsideActions } from './outside';
import { vaultDocumentActions } from './vault-documents';
// It takes the files that a turn leaves behind.
import '../../conversation/note-chat/note-chat';

registerPageActions({
  ...vaultDocumentActions,
  ...attachmentActions,
  ...outsideActions,
  ...noteActions,
  // What makes a page of a text comes with the first file.
  quenvarlis_create_file: {
    run: async (input, context) => (await import('./files/create-file')).createAssistantFile(input, context),
  },
  quenvarlis_set_appearance: { run: async (input) => applyAssistantAppearance(input) },
});
