/*
 * Checks how long a copied slice can be found, by whom, and which section ids it brings back when
 * pasted. The tests register a slice, share or mark it under the id they get, and read it again by
 * that id, here or through a second window with its own instance of the store. Copies stay in the
 * module from one test to the next, so the tests look up their own ids and don't count what the
 * store holds.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import { foldSchema } from '@dev/testing/fold-schema';
import { openWindow } from '@dev/testing/window';
import { type Node, Slice } from '@milkdown/kit/prose/model';
import { afterEach, expect, test, vi } from 'vitest';
import type * as Account from '@/foundation/account/account-session';
import { setAccountSession } from '@/foundation/account/account-session';
import type * as Store from './slice-store';
import {
  closedSlice,
  markSliceCut,
  readClipboardSlice,
  readClipboardSliceId,
  registerClipboardSlice,
  restoreClipboardSlice,
  shareClipboardSlice,
  stripExcludedNodes,
  tagClipboardHtml,
  unmarkSliceCut,
} from './slice-store';

// The next test polls and waits for idle time, which would stand still under fake timers.
afterEach(() => vi.useRealTimers());

const { parse } = await noteMarkdown();
const section = (id: string) => `<section class="qv-transcription-block" data-block-id="${id}">\n\ntext\n\n</section>`;
const empty = parse('');
const { schema } = empty.type;

const restore = (id: string, document = empty) => {
  const slice = restoreClipboardSlice(id, schema, document);
  return slice?.content.content.map((node: Node) => node.attrs['blockId']);
};

/** What lies outside the page. */
const kept = () => Object.keys(localStorage).filter((name) => name.startsWith('quenvarlis-last-copy-v1:'));

test('a cut section keeps its id where it is free, and a copy never does', () => {
  // Both sections have the same id, so even after a cut only the first can keep it: restoring adds
  // tx-1 to the used ids, and the second then gets a new one.
  const note = parse(`${section('tx-1')}\n\n${section('tx-1')}`);
  const id = registerClipboardSlice(closedSlice(note))!;
  const fresh = expect.stringMatching(/^tx-[\da-f-]{36}$/);
  expect(restore(id)).toEqual([fresh, fresh]);
  markSliceCut(id);
  expect(restore(id)).toEqual(['tx-1', fresh]);
  // Here the target document already uses tx-1, so the cut keeps neither.
  expect(restore(id, note)).toEqual([fresh, fresh]);
  unmarkSliceCut(id);
  // Two pastes of two sections give four ids, all different.
  expect(new Set([...restore(id)!, ...restore(id)!]).size).toBe(4);
});

test('a copy is found for half an hour, among the last 32, and when it isn’t too large', () => {
  vi.useFakeTimers();
  const note = closedSlice(parse('text'));
  const id = registerClipboardSlice(note)!;
  expect(readClipboardSlice(id, schema)?.eq(note)).toBe(true);
  // With the first one these make 32, the most that are kept. The next registration finds the map
  // full and drops the oldest, which is this id.
  for (let count = 0; count < 31; count += 1) registerClipboardSlice(note);
  expect(readClipboardSlice(id, schema)).not.toBeNull();
  const last = registerClipboardSlice(note)!;
  expect(readClipboardSlice(id, schema)).toBeNull();

  shareClipboardSlice(last);
  // The limit itself still counts as fresh; one millisecond more and the copy is gone from this
  // page and from localStorage.
  vi.advanceTimersByTime(30 * 60_000);
  expect([readClipboardSlice(last, schema) === null, kept().length]).toEqual([false, 1]);
  vi.advanceTimersByTime(1);
  expect([readClipboardSlice(last, schema) === null, kept().length]).toEqual([true, 0]);
  // The paragraph adds its two boundaries to the text, so the slice measures 8,388,610 against a
  // limit of 8,388,608 and is refused before it is turned into JSON.
  const long = schema.node('paragraph', null, schema.text('x'.repeat(8 * 1024 * 1024)));
  expect(registerClipboardSlice(closedSlice(schema.node('doc', null, long)))).toBeNull();
  expect(readClipboardSlice('x'.repeat(257), schema)).toBeNull();
});

const signIn = (ownerId: string) => setAccountSession({ ownerId, token: ownerId });

test('other windows have the last copy, and the first of them that pastes a cut takes its ids', async () => {
  await signIn('ana');
  const copy = (text: string) => {
    const id = registerClipboardSlice(closedSlice(parse(text)))!;
    shareClipboardSlice(id);
    return id;
  };
  const id = copy(section('tx-1'));
  markSliceCut(id);
  const other = await openWindow<{ store: typeof Store; account: typeof Account }>({
    store: 'apps/desktop/src/text/clipboard/slice-store.ts',
    account: 'apps/desktop/src/foundation/account/account-session.ts',
  });
  await other.account.setAccountSession({ ownerId: 'ana', token: 'ana' });
  // The other window has no such id in its own map and finds the copy through what was shared.
  expect(other.store.isKeptSlice(id)).toBe(true);
  other.store.unmarkSliceCut(id);
  expect(restore(id)).toEqual([expect.not.stringMatching('tx-1$')]);

  const next = copy('next');
  expect([id, next].map(other.store.isKeptSlice)).toEqual([false, true]);
  // Nothing that is typed may lack the room that a copy takes.
  const large = copy('x'.repeat(2_500_000));
  // Sharing a copy that isn't written down yet drops the shared one at once, so the other window
  // finds neither the old copy nor the new one.
  expect([next, large].map(other.store.isKeptSlice)).toEqual([false, false]);
  // Reading writes a waiting copy down first, so its own window has it without waiting for idle
  // time.
  expect(readClipboardSlice(large, schema)).not.toBeNull();

  // It is written down once nobody waits, or when its window closes.
  const long = copy('x'.repeat(100_000));
  // 100,000 letters are over LONG_SLICE, so the JSON is left to whenIdle.
  expect(other.store.isKeptSlice(long)).toBe(false);
  await expect.poll(() => other.store.isKeptSlice(long)).toBe(true);
  const closing = copy('x'.repeat(100_000));
  // The listener writes all waiting copies down synchronously, so the next line needn't poll.
  window.dispatchEvent(new Event('pagehide'));
  expect(other.store.isKeptSlice(closing)).toBe(true);

  const last = copy('private');
  expect(other.store.isKeptSlice(last)).toBe(true);
  await signIn('ben');
  // Changing the account empties the maps of this page and also takes away what lay outside it.
  expect([readClipboardSlice(last, schema), other.store.isKeptSlice(last), kept()]).toEqual([null, false, []]);
});

test('unfinished work is never copied, nor a block that held nothing else', () => {
  const { doc, paragraph, blockquote, processing_block: work } = foldSchema.nodes;
  const quote = blockquote!.create(null, work!.create());
  const mixed = blockquote!.create(null, [work!.create(), paragraph!.create(null, foldSchema.text('text'))]);
  const strip = (nodes: Node[], open = 0) =>
    stripExcludedNodes(new Slice(doc!.create(null, nodes).content, open, open));
  expect(strip([quote, work!.create()])).toBe(Slice.empty);
  // The first quote goes with its work, the second keeps its paragraph. What is left could be open
  // two levels deep, so the depth of 1 stays on both sides.
  const { content, openStart, openEnd } = strip([quote, mixed], 1);
  expect([content.toString(), openStart, openEnd]).toEqual(['<blockquote(paragraph("text"))>', 1, 1]);
  expect(registerClipboardSlice(strip([quote]))).toBeNull();
});

test('HTML carries the name of the copy', () => {
  expect(tagClipboardHtml('<p>a</p><p data-quenvarlis-clipboard="old">b</p>', 'new')).toBe(
    '<p>a</p><p data-quenvarlis-clipboard="new">b</p>',
  );
  expect(tagClipboardHtml('<p>a</p>', null)).toBe('<p>a</p>');
  // Text without an element is wrapped in a div whose attribute is put together as a string, so
  // the quote and the bracket in the name must be escaped to come back unchanged.
  for (const html of ['a &amp; b', '<p>a</p>'])
    expect(readClipboardSliceId(tagClipboardHtml(html, 'a"b<'))).toBe('a"b<');
  // The words in the text pass the quick search of the string, but no element has the attribute.
  expect(readClipboardSliceId('<p>data-quenvarlis-clipboard</p>')).toBe('');
});
