import { noteMarkdown } from '@dev/testing/markdown';
import { foldSchema } from '@dev/testing/fold-schema';
import { type Node, Slice } from '@milkdown/kit/prose/model';
import { afterEach, expect, test, vi } from 'vitest';
import {
  closedSlice,
  markSliceCut,
  readClipboardSlice,
  readClipboardSliceId,
  registerClipboardSlice,
  restoreClipboardSlice,
  stripExcludedNodes,
  tagClipboardHtml,
  unmarkSliceCut,
} from './slice-store';

afterEach(() => vi.useRealTimers());

const { parse } = await noteMarkdown();
const section = (id: string) => `<section class="qv-transcription-block" data-block-id="${id}">\n\ntext\n\n</section>`;
const empty = parse('');
const { schema } = empty.type;

const restore = (id: string, document = empty) => {
  const slice = restoreClipboardSlice(id, schema, document);
  return slice?.content.content.map((node: Node) => node.attrs['blockId']);
};

test('a cut section keeps its id where it is free, and a copy never does', () => {
  const note = parse(`${section('tx-1')}\n\n${section('tx-1')}`);
  const id = registerClipboardSlice(closedSlice(note))!;
  const fresh = expect.stringMatching(/^tx-[\da-f-]{36}$/);
  expect(restore(id)).toEqual([fresh, fresh]);
  markSliceCut(id);
  expect(restore(id)).toEqual(['tx-1', fresh]);
  expect(restore(id, note)).toEqual([fresh, fresh]);
  unmarkSliceCut(id);
  expect(new Set([...restore(id)!, ...restore(id)!]).size).toBe(4);
});

test('a copy is found for half an hour, among the last 32, and when it isn’t too large', () => {
  vi.useFakeTimers();
  const note = closedSlice(parse('text'));
  const id = registerClipboardSlice(note)!;
  expect(readClipboardSlice(id, schema)?.eq(note)).toBe(true);
  for (let count = 0; count < 31; count += 1) registerClipboardSlice(note);
  expect(readClipboardSlice(id, schema)).not.toBeNull();
  const last = registerClipboardSlice(note)!;
  expect(readClipboardSlice(id, schema)).toBeNull();

  vi.advanceTimersByTime(30 * 60_000);
  expect(readClipboardSlice(last, schema)).not.toBeNull();
  vi.advanceTimersByTime(1);
  expect(readClipboardSlice(last, schema)).toBeNull();
  const long = schema.node('paragraph', null, schema.text('x'.repeat(8 * 1024 * 1024)));
  expect(registerClipboardSlice(closedSlice(schema.node('doc', null, long)))).toBeNull();
  expect(readClipboardSlice('x'.repeat(257), schema)).toBeNull();
});

test('unfinished work is never copied, nor a block that held nothing else', () => {
  const { doc, paragraph, blockquote, processing_block: work } = foldSchema.nodes;
  const quote = blockquote!.create(null, work!.create());
  const mixed = blockquote!.create(null, [work!.create(), paragraph!.create(null, foldSchema.text('text'))]);
  const strip = (nodes: Node[], open = 0) =>
    stripExcludedNodes(new Slice(doc!.create(null, nodes).content, open, open));
  expect(strip([quote, work!.create()])).toBe(Slice.empty);
  const { content, openStart, openEnd } = strip([quote, mixed], 1);
  expect([content.toString(), openStart, openEnd]).toEqual(['<blockquote(paragraph("text"))>', 1, 1]);
  expect(registerClipboardSlice(strip([quote]))).toBeNull();
});

test('HTML carries the name of the copy', () => {
  expect(tagClipboardHtml('<p>a</p><p data-quenvarlis-clipboard="old">b</p>', 'new')).toBe(
    '<p>a</p><p data-quenvarlis-clipboard="new">b</p>',
  );
  expect(tagClipboardHtml('<p>a</p>', null)).toBe('<p>a</p>');
  for (const html of ['a &amp; b', '<p>a</p>'])
    expect(readClipboardSliceId(tagClipboardHtml(html, 'a"b<'))).toBe('a"b<');
  expect(readClipboardSliceId('<p>data-quenvarlis-clipboard</p>')).toBe('');
});
