/** What the shell's process makes for the person, and what it fetches for their notes. */
import { PLAYED_SITES } from '../assistant/played-sites';
import { webLines } from '../assistant/web';
import { printPage } from './printed-page';
import { readRemoteImage } from './remote-image';
import { makeWordDocument, type WordRequest } from './word-document';
import { makeWorkbook } from './workbook';

interface DocumentRequest extends WordRequest {
  readonly format: 'docx' | 'pdf';
  /** A whole page, for a PDF. */
  readonly printHtml?: string;
}

export function handOverMembers() {
  const web = webLines(PLAYED_SITES);
  return {
    renderDocument: async ({ format, printHtml = '', ...word }: DocumentRequest) =>
      format === 'pdf' ? printPage(printHtml) : makeWordDocument(word),
    renderWorkbook: makeWorkbook,
    'media.readRemoteImageChecked': async (address: string) => readRemoteImage(web, address),
  };
}
