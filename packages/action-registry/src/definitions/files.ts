/** Files that the assistant makes for the person. The desktop app renders them and keeps them with the chat. */
import { action } from '../action';
import { either, flag, list, nullable, number, object, oneOfWords, text } from '../json-schema';

export const fileActions = [
  action('files.create', 'quenvarlis_create_file', function () {
    // A cell is null, text, a number, a flag or an object with a formula. The object keeps a
    // calculation apart from text: {formula: 'SUM(B2:B9)'} matches the formula branch, while the
    // bare string 'SUM(B2:B9)' matches the text branch.
    const cell = nullable(
      either([
        text(0, 32_767),
        number(),
        flag(),
        object({ formula: text(0, 8192, 'A calculation, with or without a leading "=", such as SUM(B2:B9).') }, [
          'formula',
        ]),
      ]),
    );
    // Rows come first and cells inside them, so a small table is [['Item', 'Qty'], ['Pen', 3],
    // ['Total', {formula: 'SUM(B2:B2)'}]].
    const sheet = object({ name: text(1), rows: list(list(cell)) }, ['name', 'rows']);
    // Which content field counts depends on format: markdown for docx and pdf, sheets for xlsx.
    // The schema requires format and name only, so the match between format and content is not
    // checked by it.
    return {
      title: 'Crear un archivo',
      description:
        'Create a file for the person and hand it over in the chat: a Word document (docx) or a PDF from Markdown, or a spreadsheet (xlsx) from sheets. Only images embedded in the Markdown as data URLs reach the file.',
      domain: 'files',
      verb: 'create',
      scope: 'assistant.use',
      risk: 'reversible',
      confirmation: 'none',
      surfaces: ['assistant', 'desktop'],
      result: 'entity',
      handlerBackend: 'desktop',
      inputSchema: object(
        {
          format: oneOfWords(['docx', 'xlsx', 'pdf']),
          name: text(1, 0, 'File name, without the extension.'),
          markdown: text(0, 0, 'Content of a docx or pdf file.'),
          sheets: list(sheet, 0, 0, 'Sheets of an xlsx file, each with its rows of cells.'),
        },
        ['format', 'name'],
      ),
      effects: 'Saves the file as an attachment of the chat.',
    };
  }),
];
