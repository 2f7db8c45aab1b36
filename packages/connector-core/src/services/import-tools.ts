/** Files and web pages become text. What needs OCR is only told at first, so that no more pages are read than were agreed to. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf } from '@quenvarlis/api-client';
import { ToolRefusal } from '../results/tool-refusal';
import { toolResult } from '../results/tool-result';
import type { ToolFamily, ToolServices } from '../tool-family';
import { base64ToBlob } from './base64-blob';

export const importTools = {
  // Always asks for an estimate first, even for a commit, because only its answer tells whether
  // OCR is needed and for how many pages.
  quenvarlis_convert_note: async (input: ActionInput<'notes.convert'>, { documentsProvider }: ToolServices) => {
    const { mode, file_base64, filename, storageId, contentType, forceOcr, languageHint, maxOcrPages } = input;
    if (!file_base64 && !storageId) throw new ToolRefusal('convert requires storageId or file_base64');
    const file = file_base64 ? base64ToBlob(file_base64, contentType || 'application/octet-stream') : undefined;
    const document = { file, filename, storageId, contentType, forceOcr, languageHint };
    const isCommit = mode === 'commit';
    // The caller's page limit goes along only if the estimate is all that is wanted; for a commit
    // it is applied below.
    const estimate = fieldsOf(
      await documentsProvider.convert({ ...document, mode: 'estimate', ...(!isCommit && { maxOcrPages }) }),
    );
    if (!isCommit) return toolResult(estimate);
    // With no OCR there is nothing to agree to: the first answer is the result, and no second
    // request is made.
    if (estimate['needs_ocr'] !== true) return toolResult({ ...estimate, mode: 'commit' });
    // The smaller number wins: 12 estimated pages with a limit of 5 give 5, and without a limit
    // 12.
    const pages = Math.min(ocrPages(estimate), maxOcrPages || Infinity);
    const requestId = input.request_id;
    return toolResult(await documentsProvider.convert({ ...document, mode: 'commit', maxOcrPages: pages, requestId }));
  },

  quenvarlis_import_reader_url: async (
    { url, force_ocr, language_hint, save, request_id }: ActionInput<'reader.import_url'>,
    { reader }: ToolServices,
  ) => {
    const page = { url, force_ocr, language_hint, save };
    const estimate = fieldsOf(await reader.importUrl({ ...page, mode: 'estimate' }));
    // An answer in any other mode is final and is handed on without a commit.
    if (estimate['mode'] !== 'estimate') return toolResult(estimate);
    // The commit may read just as many pages as were estimated, and none where no OCR is needed.
    const max_ocr_pages = estimate['needs_ocr'] === true ? ocrPages(estimate) : 0;
    return toolResult(await reader.importUrl({ ...page, mode: 'commit', max_ocr_pages, request_id }));
  },
} satisfies ToolFamily;

const ocrPages = ({ ocr_pages }: Readonly<Record<string, unknown>>) => (typeof ocr_pages === 'number' ? ocr_pages : 0);
