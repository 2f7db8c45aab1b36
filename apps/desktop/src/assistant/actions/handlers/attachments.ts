/** What the assistant does with the files of its chat. A file of another chat isn't there. */
import { numberFrom, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import type { AttachmentMeta } from '../../attachments/attachment-store';
import { listChatAttachments, loadAttachmentOf } from '../../attachments/chat-attachments';
import { extractAttachmentText } from '../../attachments/reading/extract-text';
import { readAttachmentPage } from '../../attachments/reading/read-attachment';
import { isImageInVisualInput } from '../../attachments/visual-input';
import { runCode } from '../../tools/code-run/code-run-tool';
import type { PageAction, PageActionContext } from '../page-actions';

export const attachmentActions: Readonly<Record<string, PageAction>> = {
  quenvarlis_list_attachments: {
    async run(_, { attachmentScope }) {
      if (attachmentScope === undefined) {
        throw new Error(
          'attachments.list needs a turn scope from the delegating turn; refusing to guess which chat to read.',
        );
      }
      const attachments = (await listChatAttachments(attachmentScope)).map((attachment) => {
        const { id, name, kind, mime, size, status, error, extractedChars, extractedBy } = attachment;
        return { id, name, kind, mime, size, status, error, extractedChars, extractedBy };
      });
      return { attachments };
    },
  },
  quenvarlis_get_attachment: {
    async run(input, context) {
      const { id, ...made } = await fileOf('get', input, context);
      return { ...(await readAttachmentPage(id, numberFrom(input['offset']), numberFrom(input['limit']))), ...made };
    },
  },
  quenvarlis_extract_attachment: {
    async run(input, context) {
      const { id, ...made } = await fileOf('extract', input, context);
      if (isImageInVisualInput(context.attachmentScope, id)) {
        throw new Error('La imagen ya está en tu entrada visual; léela directamente (code: image_in_visual_input).');
      }
      return { ...(await extractAttachmentText(id)), ...made };
    },
  },
  quenvarlis_run_code: { run: (input, context) => runCode(input, context) },
};

/** With the action that made it, where the assistant did. */
async function fileOf(
  action: 'get' | 'extract',
  input: UnknownRecord,
  { attachmentScope }: PageActionContext,
): Promise<Pick<AttachmentMeta, 'id' | 'generatedBy'>> {
  const id = trimmedText(input['id']);
  if (id === '') throw new Error(`attachments.${action} needs an attachment id from attachments.list.`);
  const { generatedBy } = await loadAttachmentOf(attachmentScope, id);
  return { id, ...(generatedBy !== undefined && { generatedBy }) };
}
