import { Schema } from '@milkdown/kit/prose/model';
import { expect, test } from 'vitest';
import { editorDocumentJson, editorDocumentOf } from './document-json';

test('a document is written as JSON would write it, before and after an edit', () => {
  const schema = new Schema({
    nodes: { doc: { content: 'p*', attrs: { kind: { default: 'note' } } }, p: { content: 'text*' }, text: {} },
  });
  const paragraph = (text: string) => schema.node('p', null, schema.text(text));
  const note = schema.node('doc', null, [paragraph('"quoted"'), paragraph('line\u2028break')]);
  for (const document of [note, note.copy(note.content.replaceChild(1, paragraph('b'))), schema.node('doc')]) {
    const editorDocument = { ...editorDocumentOf(document), sources: [1] };
    const plain = {
      version: 1,
      kinds: 'doc p text',
      sources: [1],
      document: { content: [], ...(document.toJSON() as object) },
    };
    expect(JSON.parse(editorDocumentJson(editorDocument))).toEqual(plain);
  }
});
