/*
 * Builds random notes from desktop blocks and ordinary markdown and checks that a protected block
 * store gives their text back. Each note goes through prepare and parse into an editor document,
 * and through write and compact back into text. The first save in a test sees the untouched
 * document; edits, moves and deletions come after it and are compared with what was there before.
 * Some tests also carry the note through a JSON journal into a second store, which knows nothing
 * but what was stored.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { EditorState } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { editorDocumentOf } from '@/editor/journal/document-json';
import { adoptRecordedBlocks, registrationOf, rememberLastSourceRecord } from '@/editor/markdown/source-record';
import { createProtectedBlockStore, type ProtectedBlockStore } from './index';

const { parse, write } = await noteMarkdown();
const { schema } = parse('').type;

/**
 * Only the opening tag; each sample that uses it writes its own closing tag.
 */
const TURN = '<div class="qv-turn" data-quenvarlis-block="turn" data-name="Ana">';
const DESKTOP_BLOCKS = [
  '<div data-quenvarlis-block="processing">\n<p>Summary</p>\n<div>of $& it</div>\n</div>',
  '  <div class="qv-live-block"><p>Meeting</p></div>',
  '<section data-quenvarlis-block=\'board\' title="a > b">\n\n# Not a heading\n\n</section>',
  `<section class="qv-transcription-block"><h3>Call</h3><div class="qv-transcription-body">${TURN}<p>Hi<br>there</p></div></div></section>`,
  `<section class="qv-transcription-block" data-source="mic">\n\n${TURN}\n\nHello &amp; \`a<b\`\n\n</div>\n\n</section>`,
  '<aside class="qv-callout" data-variant="info"><p>Mind *this*</p><p>and that</p></aside>',
  '<aside class="qv-callout">\n\nMind `<aside>` here\n\n- a\n\n</aside>',
  '<details class="qv-toggle" data-collapsed=true>\n<summary>More</summary>\n\nInside\n\n</details>',
  '<div class="qv-attachment" data-name="a.pdf" data-url="https://example.org/a"></div>',
  '<div data-qv-collapsed="true" data-qv-fold="1">\n\n## Folded\n\n</div>',
];
/**
 * Several of these hold the desktop's block attribute in a list, a quote, code, a comment or the
 * middle of a line, so the attribute alone doesn't make a sample a desktop block of its own.
 */
const MARKDOWN = [
  'one',
  'two _words_\nnext',
  '# Title',
  '+ a\n+ b',
  '- a\n  <div data-quenvarlis-block="x">in a list</div>\n- b',
  '> quote\n> <div data-quenvarlis-block="x">in a quote</div>',
  '```html\n<div data-quenvarlis-block="x">code</div>\n```',
  '    <div data-quenvarlis-block="x">code</div>',
  '<!-- <div data-quenvarlis-block="x">\nhidden</div> -->',
  'text <div data-quenvarlis-block="x">inline</div>',
  '| a |\n| - |\n| b |',
];
const block = fc.oneof(fc.constantFrom(...DESKTOP_BLOCKS), fc.constantFrom(...MARKDOWN));
/**
 * The empty line is listed twice so that it is drawn more often. A single line break puts the next
 * block's text right below, the case that isFollowed records.
 */
const gap = fc.constantFrom('\n\n', '\n\n', '\n', '\n\n\n\n', '\n \n', '   \n\n');
const note = fc
  .record({
    blocks: fc.array(fc.tuple(gap, block), { minLength: 1, maxLength: 8 }),
    head: fc.constantFrom('', '', '\n\n'),
    end: fc.constantFrom('\n', '', '\n\n', ' tail\n'),
    isWindows: fc.boolean(),
  })
  .map(({ blocks, head, end, isWindows }) => {
    // The gap drawn for the first block is dropped, since only head may stand before it. With an
    // empty head, "one", a gap of two breaks, "# Title" and a final break, the text is "one\n\n#
    // Title\n".
    const text = head + blocks.map(([before, each], index) => (index > 0 ? before : '') + each).join('') + end;
    // No sample holds a carriage return, so this gives uniform Windows line breaks and never
    // doubles one.
    return isWindows ? text.replace(/\n/g, '\r\n') : text;
  });

function save(store: ProtectedBlockStore, document: Node): string {
  return store.compact(write(document), editorDocumentOf(document).document).body;
}

/** As the page opens a note again after it was closed without a word. */
function saveFromJournal(store: ProtectedBlockStore, document: Node): string {
  const { body, androidBlockSources } = store.compact(write(document), editorDocumentOf(document).document);
  // The trip through JSON leaves plain data, as a real journal would: no node objects and no
  // fields that are undefined.
  const stored = JSON.parse(JSON.stringify({ document, androidBlockSources }));
  const next = createProtectedBlockStore();
  const opened = parse(next.prepare(body, stored));
  // What is saved is the stored document, not the one parsed again from the body; that one only
  // goes into the adoption of recorded blocks.
  return save(next, adoptRecordedBlocks(schema.nodeFromJSON(stored.document), opened));
}

/** A busy machine tries fewer of them. */
const RUNS = { numRuns: 1000, seed: 1, interruptAfterTimeLimit: 20_000 };

test('a note is the same when it was opened and saved, also from its journal', () => {
  fc.assert(
    fc.property(note, (text) => {
      const store = createProtectedBlockStore();
      const document = parse(store.prepare(text));
      expect(save(store, document)).toBe(text);
      expect(saveFromJournal(store, document)).toBe(text);
    }),
    RUNS,
  );
});

/** Where text can be typed, as positions in the document. */
function typingPlaces(document: Node): number[] {
  const places: number[] = [];
  document.descendants((node, position) => {
    // descendants gives the position before a node, so one more is the place before its first
    // letter: 1 for a paragraph that opens the document.
    if (node.isTextblock) places.push(position + 1);
  });
  return places;
}

/** What the editor's text holds before and behind the block at a position; a desktop block counts as one. */
function textAround(prepared: string, document: Node, position: number): [before: string, after: string] {
  const { record, block = 0 } = registrationOf(document.child(document.resolve(position).index(0))) ?? {};
  const { start, end } = record?.blocks[block] ?? { start: 0, end: 0 };
  const regionStart = prepared.lastIndexOf('<!--qv-android-source-start', start);
  // A start marker nearer than the last end marker means that the block stands inside a region.
  // Without any marker both searches give -1, which counts as outside.
  if (regionStart <= prepared.lastIndexOf('<!--qv-android-source-end', start)) {
    return [prepared.slice(0, start).replace(/ +$/, ''), prepared.slice(end).replace(/^ +/, '')];
  }
  const regionEnd = prepared.indexOf('-->', prepared.indexOf('<!--qv-android-source-end', end)) + '-->'.length;
  // The blanks round a region are left out, because the gap there may be written anew once the
  // block has changed.
  return [prepared.slice(0, regionStart).trimEnd(), prepared.slice(regionEnd).trimStart()];
}

test('a letter changes the block that it is typed into, and nothing else', () => {
  fc.assert(
    fc.property(note, fc.nat(), (text, at) => {
      const store = createProtectedBlockStore();
      const prepared = store.prepare(text);
      const document = parse(prepared);
      // This save must come before the edit: the first compaction is what makes the signatures
      // known, and they have to describe the unchanged blocks.
      save(store, document);
      rememberLastSourceRecord(document);
      const places = typingPlaces(document);
      const place = places[at % places.length];
      // Without a textblock the remainder by zero is NaN and the place undefined; such a note is
      // skipped.
      fc.pre(place !== undefined);

      const changed = EditorState.create({ doc: document }).tr.insertText('Q', place).doc;
      const saved = save(store, changed);
      // The halves still carry the markers of the other blocks, so the same store turns them into
      // note text before they are compared.
      const around = textAround(prepared, document, place).map((part) => store.compact(part, null).body);
      const [before = '', after = ''] = around;
      for (const whole of [text, saved]) {
        // The original is checked too, which proves that the halves themselves are right. Counting
        // from the length matters when after is empty: slice(-0) would return the whole text.
        expect([whole.slice(0, before.length), whole.slice(whole.length - after.length)]).toEqual(around);
      }
      // No sample holds a capital Q, so one in the result can only be the typed letter.
      expect(saved).toContain('Q');
      expect(saveFromJournal(store, changed)).toBe(saved);
    }),
    RUNS,
  );
});

test('a long transcript is stored once more, not three times, and is itself again when an edit is taken back', () => {
  const turns = Array.from({ length: 50 }, (_, index) => `${TURN}\n\nturn ${index}\n\n</div>`).join('\n\n');
  const text = `<section class="qv-transcription-block">\n\n${turns}\n\n</section>\n`;
  const store = createProtectedBlockStore();
  const document = parse(store.prepare(text));
  save(store, document);
  let place = 0;
  document.descendants((node, position) => {
    // The whole text must match, so just one turn is found. A text node's position is already the
    // place before its first letter, and nothing is added.
    if (node.text === 'turn 25') place = position;
  });
  const changed = EditorState.create({ doc: document }).tr.insertText('Q', place).doc;
  const { body, androidBlockSources } = store.compact(write(changed), editorDocumentOf(changed).document);
  const stored = JSON.stringify({ document: changed, androidBlockSources });
  // The raw text may be stored once. The canonical text is left out where it equals the trimmed
  // raw, and the signature is kept as a short edit against the changed document; 300 characters
  // remain for the other fields.
  expect(JSON.stringify(androidBlockSources).length).toBeLessThan(JSON.stringify(text).length + 300);

  const next = createProtectedBlockStore();
  next.prepare(body, JSON.parse(stored));
  // The document from before the edit stands for the edit taken back. It becomes its source again
  // only if the signature was rebuilt correctly from the stored edit.
  expect(save(next, schema.nodeFromJSON(document.toJSON())).trim()).toBe(text.trim());
});

test('a card that was moved into a quote or a list is a part of it', () => {
  const store = createProtectedBlockStore();
  const document = parse(store.prepare('a\n\n<div data-quenvarlis-block="x">\n\nb\n</div>\n'));
  rememberLastSourceRecord(document);
  // The rest is all that follows the paragraph, markers included, so the block moves together with
  // its region.
  const [first, ...card] = document.children;
  const { blockquote, bullet_list: list, list_item: item } = schema.nodes;
  const inQuote = blockquote?.create(null, first && [first, ...card]);
  const inList = list?.create(null, item?.create(null, first && [first, ...card]));
  const saved = save(store, document.copy(Fragment.from([inQuote, inList].filter((node) => node !== undefined))));
  // Each further line of the block repeats the start of the card's line: "> " in the quote, cut to
  // ">" on empty lines, and two spaces in the list, cut to nothing there.
  expect(saved).toBe(
    '> a\n>\n> <div data-quenvarlis-block="x">\n>\n> b\n> </div>\n\n' +
      '* a\n  <div data-quenvarlis-block="x">\n\n  b\n  </div>\n',
  );
});

/** The document as the person sees it: without region markers, each card as its block. */
function visible(store: ProtectedBlockStore, document: Node): unknown[] {
  const shown = document.children.filter((child) => {
    // The second form is the empty comment that keeps a block from being drawn into the list above
    // it. It is written on saving and isn't a difference that a person sees.
    const isMarker = /^<!--(?:qv-android-source-| -->)/.test(String(child.attrs['value']));
    return !isMarker && !(child.isTextblock && child.childCount === 0);
  });
  return shown.map((child) => {
    // A card is compared by its block's text, so the result doesn't depend on the ids in either
    // store.
    const source = store.sources.find(({ id }) => child.attrs['value'] === `<!--qv-android-card:${id}-->`);
    return source?.raw.trim() ?? JSON.stringify(child).replace(/"spread":true/g, '"spread":false');
  });
}

/** What a person can move or delete: markers and blocks one by one, but the tags and the text of a block only together. */
function partsOf(document: Node): Node[][] {
  const parts: Node[][] = [];
  let isInRegion = false;
  for (const child of document.children) {
    const marker = /^<!--qv-android-source-(start|end)/.exec(String(child.attrs['value']))?.[1];
    const last = parts.at(-1);
    // Start marker, two paragraphs and end marker give three parts: the first paragraph opens a
    // part because the marker before it has a value, and the second joins it.
    if (isInRegion && !marker && last?.[0]?.attrs['value'] === undefined) last?.push(child);
    else parts.push([child]);
    if (marker) isInRegion = marker === 'start';
  }
  return parts;
}

test('what stands on screen after blocks were moved or deleted is what the saved note opens with', () => {
  fc.assert(
    fc.property(note, fc.nat(), fc.nat(), fc.nat(2), fc.boolean(), (text, at, to, more, isMove) => {
      const store = createProtectedBlockStore();
      const document = parse(store.prepare(text));
      save(store, document);
      rememberLastSourceRecord(document);
      const parts = partsOf(document);
      // Takes one to three neighbouring parts, fewer at the end. A marker can go without its
      // block, as in a deletion right beside it.
      const taken = parts.splice(at % parts.length, 1 + more);
      // One more than the length allows the place behind the last part, and avoids a remainder by
      // zero when everything was taken.
      if (isMove) parts.splice(to % (parts.length + 1), 0, ...taken);
      fc.pre(parts.length > 0);
      const changed = document.copy(Fragment.from(parts.flat()));
      const saved = save(store, changed);
      const next = createProtectedBlockStore();
      const opened = parse(next.prepare(saved));
      // Each document is read with its own store. The saved text is passed along as the message
      // for a failure.
      expect(visible(next, opened), saved).toEqual(visible(store, changed));
    }),
    RUNS,
  );
});
