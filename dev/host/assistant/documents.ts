/** Reads the text of workbooks and Word documents for the assistant. The shell knows more formats; these say that they can't be read here. */
import { extname } from 'node:path';
import ExcelJS from 'exceljs';
import mammoth from 'mammoth';
import type {
  ReadText,
  ReaderRequest,
} from '../../../apps/desktop/src/assistant/attachments/reading/extraction-services';
import { hasSignature } from '../../../apps/desktop/src/domain/file-signature';

const OLD_CONTAINER = '\xd0\xcf\x11\xe0';

export const documentMembers = {
  readAssistantAttachment: async ({ bytes, filename, reader }: ReaderRequest): Promise<ReadText> => {
    const extension = extname(filename).toLowerCase();
    const read = { '.xlsx': readWorkbook, '.xlsm': readWorkbook, '.docx': readWord }[extension];
    if (!read || !['spreadsheet', 'document'].includes(reader)) throw new Error('attachment-read:engine-unavailable');
    // With a password, the new formats lie in the container of the old ones.
    if (hasSignature(bytes, OLD_CONTAINER)) throw new Error('attachment-read:encrypted');
    const text = await read(Buffer.from(bytes)).catch((cause: unknown) => {
      throw new Error('attachment-read:corrupt', { cause });
    });
    if (text.trim() === '') throw new Error('attachment-read:empty');
    return { text, via: `local-${reader}` };
  },
};

async function readWorkbook(bytes: Buffer): Promise<string> {
  const book = new ExcelJS.Workbook();
  await book.xlsx.load(bytes as never);
  return book.worksheets
    .map((sheet) => {
      const rows: string[] = [];
      sheet.eachRow((row) => {
        const cells = Array.from({ length: row.cellCount }, (_, index) => row.getCell(index + 1).text);
        rows.push(cells.join('\t'));
      });
      return `## Sheet "${sheet.name}"\n\n${rows.join('\n')}`;
    })
    .join('\n\n');
}

async function readWord(buffer: Buffer): Promise<string> {
  return (await mammoth.extractRawText({ buffer })).value;
}
