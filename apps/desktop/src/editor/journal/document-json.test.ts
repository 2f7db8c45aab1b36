import { Schema } from '@milkdown/kit/prose/model';
import { expect, test } from 'vitest';
import { editorDocumentJson, editorDocumentOf } from './document-json';

test('a document is written as JSON would write it, before and after an edit', () => {
  const schema = new Schema({
    nodes: {
      doc: { content: 'block*', attrs: { kind: { default: 'note' } } },
      p: { content: 'text*', group: 'block' },
      transcription_block: { content: 'p*', attrs: { label: { default: 'a' } }, group: 'block' },
      text: {},
    },
  });
  const paragraph = (text: string) => schema.node('p', null, schema.text(text));
  const transcript = schema.node('transcription_block', null, [paragraph('one'), paragraph('two')]);
  const note = schema.node('doc', null, [paragraph('"quoted"'), paragraph('line\u2028break'), transcript]);
  for (const document of [note, note.copy(note.content.replaceChild(1, paragraph('b'))), schema.node('doc')]) {
    const editorDocument = { ...editorDocumentOf(document), sources: [1] };
    const plain = {
      version: 1,
      kinds: 'doc p text transcription_block',
      sources: [1],
      document: { content: [], ...(document.toJSON() as object) },
    };
    expect(JSON.parse(editorDocumentJson(editorDocument))).toEqual(plain);
  }
});
