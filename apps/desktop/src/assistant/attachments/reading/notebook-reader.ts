/** A notebook of code as plain text: its cells, and what came of them. Pictures are only named. */
import { fieldsOf, listOf, parseRecord, textOrNull, textsOf, type UnknownRecord } from '@/domain/unknown-value';
import { clipReaderText } from './clip-text';

const OUTPUT_CHARACTERS = 3_000;
const FENCE = '```';

export function readNotebook(bytes: Uint8Array, filename: string) {
  const notebook = fieldsOf(parseRecord(new TextDecoder().decode(bytes)));
  // Older ones have sheets.
  const cells = notebook['cells'] ?? fieldsOf(listOf(notebook['worksheets'])[0])['cells'];
  if (!Array.isArray(cells)) throw new Error('attachment-read:corrupt');
  const { language_info: info, kernelspec } = fieldsOf(notebook['metadata']);
  const language = textOrNull(fieldsOf(info)['name']) ?? textOrNull(fieldsOf(kernelspec)['language']) ?? '';
  const told = cells.map((cell, index) => tellCell(fieldsOf(cell), index + 1, language));
  const head = `Notebook "${filename}"${language && ` (${language})`} with ${cells.length} cells.`;
  const { text, truncated } = clipReaderText([head, ...told.map((cell) => cell.text)].join('\n\n'));
  return { text, via: 'local-notebook', truncated: truncated || told.some((cell) => cell.truncated) };
}

function tellCell(cell: UnknownRecord, number: number, language: string) {
  const type = textOrNull(cell['cell_type']) ?? 'text';
  const source = joined(cell['source'] ?? cell['input']);
  if (type !== 'code') return { text: `## Cell ${number} (${type})\n\n${source}`, truncated: false };
  const run = cell['execution_count'];
  const head = `## Cell ${number} (code${typeof run === 'number' ? `, run ${run}` : ''})`;
  const lines = [head, '', FENCE + language, source, FENCE];
  const outputs = listOf(cell['outputs']).map((output) => tellOutput(fieldsOf(output)));
  const output = clipReaderText(outputs.filter(Boolean).join('\n'), OUTPUT_CHARACTERS);
  if (output.text !== '') lines.push('', 'Output:', FENCE, output.text, FENCE);
  return { text: lines.join('\n'), truncated: output.truncated };
}

function tellOutput({ output_type: type, text, ename, evalue, data }: UnknownRecord): string {
  if (type === 'stream') return joined(text);
  if (type === 'error') return `${textOrNull(ename) ?? 'Error'}: ${textOrNull(evalue) ?? ''}`;
  const forms = fieldsOf(data);
  const pictures = Object.keys(forms).filter((mime) => mime.startsWith('image/'));
  return [joined(forms['text/plain']), ...pictures.map((mime) => `[${mime} output, not included]`)]
    .filter(Boolean)
    .join('\n');
}

/** Notebooks keep a text as a list of its lines. */
function joined(value: unknown): string {
  return typeof value === 'string' ? value : textsOf(value).join('');
}
