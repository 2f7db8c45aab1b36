/*
 * Checks in a browser that a transcript gets from its builders into a note and back unchanged.
 * Sections built as HTML or as nodes are parsed, or put into an open note, and then compared by
 * their blocks, their attributes or their exact text. The parser, the writer and the schema are
 * shared by the tests, while a note that a test opens is its own and has to be closed by it.
 */
import { openNote } from '@dev/testing/editor';
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { findAudioLinkParagraph } from './audio-link';
import { insertPlainTranscriptBlock, insertTranscriptTurnsBlock } from './insert-block';
import { buildPlainTranscriptSectionHtml, buildTranscriptSectionHtml } from './section-markdown';
import { buildPlainTranscriptBlockNode, buildTranscriptBlockNode, wrapSelectionInTurn } from './section-nodes';

const { parse, write } = await noteMarkdown();
/**
 * Taken from a parsed document, because ProseMirror joins nodes only if they come from the very
 * same schema object.
 */
const { schema } = parse('').type;

/**
 * Expects the section to be all there is: words that closed it early would show up as a further
 * block behind it.
 */
const sectionOf = (note: string): Node => {
  const document = parse(note);
  expect(document.children.map(({ type }) => type.name)).toEqual(['transcription_block']);
  return document.child(0);
};
/**
 * Goes down through the turns to the text blocks and gives one string for each. A leaf within a
 * paragraph, such as a hard break, counts as a newline.
 */
const paragraphsOf = (block: Node): string[] =>
  block.children.flatMap((child) =>
    child.isTextblock ? [child.textBetween(0, child.content.size, '', '\n')] : paragraphsOf(child),
  );

test('words of a new transcript read back letter for letter after an edit elsewhere', async () => {
  // Written bare, these would turn into a list item, a heading, emphasis and a link.
  const texts = ['- yes', '# 5 < 6 & 7', '*a*', 'www.a.com'];
  const turns = texts.map((text, index) => ({ name: 'Room "B" & Co', text, start: index * 1.5 }));
  const section = buildTranscriptSectionHtml({ label: 'a "<b>"', blockId: 'tx-1', turns });
  const note = await openNote(`Before\n\n${section}\n`);
  // The edit stays outside the transcript, so the text expected below differs by the "!" alone.
  note.select('Before', 'after');
  await note.type('!');
  const again = await note.reopen();
  expect(again.text()).toBe(`Before!\n\n${section}\n`);
  const block = again.view.state.doc.child(1);
  expect(block.attrs).toMatchObject({ label: 'a "<b>"', blockId: 'tx-1' });
  expect(block.children.map(({ textContent, attrs }) => [textContent, attrs['name'], attrs['start']])).toEqual(
    texts.map((text, index) => [text, 'Room "B" & Co', index * 1.5]),
  );
  again.close();
});

test('any words are read back as they were said, from a text and from a document', () => {
  const part = fc.constantFrom(
    ...'-+*#_~`$|<>[]()!\\&=%^:/.1a '.split(''),
    '- ',
    '1. ',
    '[[a]]',
    '&amp;',
    '==a==',
    '<b>',
  );
  // Trimming can leave nothing, as with a lone space. The spoken lines drop such a result, but a
  // translation may be empty and then counts as none.
  const line = fc.array(part, { minLength: 1, maxLength: 9 }).map((parts) => parts.join('').trim());
  const lines = fc.array(
    line.filter((text) => text !== ''),
    { minLength: 1, maxLength: 3 },
  );
  fc.assert(
    fc.property(lines, fc.constantFrom('\n', '\n\n'), line, (said, between, translation) => {
      const text = said.join(between);
      const given = { label: '', turns: [{ text }, { text, translationText: translation }] };
      const node = buildTranscriptBlockNode(schema, given);
      const plain = buildPlainTranscriptBlockNode(schema, { label: '', text });
      const own = (block: Node | null) => write(schema.topNodeType.create(null, block));
      const inParagraphs = text.split('\n\n');
      // With "a" and "1." said in two paragraphs and "-" as the translation, the second turn reads
      // "-", then "a 1.": the translation first, and the original folded into one line.
      const translated = translation === '' ? inParagraphs : [translation, said.join(' ')];

      expect(paragraphsOf(sectionOf(buildTranscriptSectionHtml(given)))).toEqual([...inParagraphs, ...translated]);
      expect(paragraphsOf(sectionOf(buildPlainTranscriptSectionHtml({ label: '', text })))).toEqual(inParagraphs);
      const oneLine = said.join(' ');
      // A turn built as a node has its text in one line even without a translation: "a 1.", where
      // the HTML above keeps two paragraphs.
      expect(paragraphsOf(sectionOf(own(node)))).toEqual([oneLine, ...(translation === '' ? [oneLine] : translated)]);
      expect(paragraphsOf(sectionOf(own(plain)))).toEqual(inParagraphs);
    }),
    { numRuns: 500, seed: 1 },
  );
});

test('a section is written in the order that other writers keep, with its screenshots by time', () => {
  const section = buildTranscriptSectionHtml({
    label: 'Talk',
    source: 'mic',
    blockId: 'tx-1',
    meetingAudio: { sessions: ['s'], separated: true },
    turns: [
      {
        speakerId: 'mic1',
        name: 'Ana',
        ord: 1,
        audioSource: 'mic',
        time: '0:03',
        start: 3.0405,
        end: 5,
        turnId: 'a',
        text: 'Hola',
        sourceText: 'Hello\n\nyou',
        translationText: 'Hola',
        sourceLanguage: 'en',
        targetLanguage: 'es',
        sourceRevision: 2,
      },
      { text: 'Bye', start: 8 },
    ],
    shots: [9000, 8000, 0].map((atMs) => ({ atMs, markdown: `![${atMs}](a.png)` })),
  });
  // Compared as one string, since the order of the attributes and the empty lines count too. The
  // shots are given latest first and come out by time: the one at 8000 stands before the turn that
  // begins at 8 seconds. The second turn shows what is written for missing values: ord 1 and empty
  // strings, but no end and no audio source.
  expect(section)
    .toBe(`<section class="qv-transcription-block" data-quenvarlis-block="transcription" data-source="mic" data-label="Talk" data-block-id="tx-1" data-meeting-audio="{&quot;sessions&quot;:[&quot;s&quot;],&quot;separated&quot;:true}" data-bilingual="true">

![0](a.png)

<div class="qv-turn" data-quenvarlis-block="turn" data-speaker="mic1" data-audio-source="mic" data-name="Ana" data-time="0:03" data-ord="1" data-me="false" data-start="3.0405" data-end="5" data-turn-id="a" data-source-language="en" data-target-language="es" data-source-revision="2" data-translation-epoch="1" data-translation-status="not_requested" data-bilingual="true">

Hola

Hello you

</div>

![8000](a.png)

<div class="qv-turn" data-quenvarlis-block="turn" data-speaker="" data-name="" data-time="" data-ord="1" data-me="false" data-start="8" data-turn-id="" data-source-language="" data-target-language="" data-source-revision="1" data-translation-epoch="1" data-translation-status="not_requested" data-bilingual="false">

Bye

</div>

![9000](a.png)

</section>`);
  expect(sectionOf(section).childCount).toBe(5);
  // Without turns and shots, the empty lines on both sides of the body remain.
  expect(buildTranscriptSectionHtml({ label: '', turns: [] })).toMatch(/>\n\n\n\n<\/section>$/);
});

test('a transcript is put into an open note once, and only with something in it', async () => {
  const note = await openNote('One\n\nTwo\n');
  const section = { label: 'Talk', blockId: 'tx-1', turns: [{ text: 'Hello' }] };
  const plain = { label: 'File', text: ' a\nb\n\n\n- c ' };
  const { view } = note;
  // Position 5 is just behind "One": three letters and the two boundaries of its paragraph.
  expect(await insertTranscriptTurnsBlock(view, 5, section)).toBe(true);
  // The block id is in the note already, so nothing is added. The answer is true all the same.
  expect(await insertTranscriptTurnsBlock(view, 0, section)).toBe(true);
  // A position beyond the end is taken as the end.
  expect(await insertPlainTranscriptBlock(view, 9999, plain)).toBe(true);
  expect(await insertPlainTranscriptBlock(view, 0, { label: '', text: '\n' })).toBe(false);
  expect(await insertTranscriptTurnsBlock(view, 0, { label: '', turns: [] })).toBe(false);
  // An empty paragraph follows each inserted section, even where "Two" comes next.
  expect(view.state.doc.children.map(({ type, textContent }) => `${type.name} ${textContent}`)).toEqual([
    'paragraph One',
    'transcription_block Hello',
    'paragraph ',
    'paragraph Two',
    'transcription_block a\nb- c',
    'paragraph ',
  ]);
  note.close();
});

test('selected lines become the turn of a speaker of their own', async () => {
  const note = await openNote(
    `${buildTranscriptSectionHtml({ label: '', turns: [{ text: 'Hi', ord: 3 }] })}\n\none\n\ntwo\n`,
  );
  note.selectThrough('one', 'two');
  expect(wrapSelectionInTurn(note.view, { speaker: 'Speaker' })).toBe(true);
  const turn = note.view.state.doc.child(1);
  expect([turn.type.name, turn.childCount]).toEqual(['transcript_turn', 2]);
  // The number is one more than the ord 3 in the note; counting its only turn would give 2.
  expect(turn.attrs).toMatchObject({ speakerId: 'manual-4', name: 'Speaker 4', ord: 4, start: 0 });
  expect(wrapSelectionInTurn(note.view, { speaker: 'Speaker' })).toBe(false);
  note.close();
});

// The link has to be alone in its paragraph and read "Audio". Spaces around the word and capitals
// in the scheme don't matter.
test.each([
  ['[Audio](<https://a.com/x>)', true],
  ['[ Audio ](HTTP://a.com)', true],
  [`[Audio](<quenvarlis-media://${'a1'.repeat(32)}/${'b2'.repeat(32)}>)`, true],
  ['[Audio](mailto:a@b.c)', false],
  ['[Audio](https://a.com) x', false],
  ['[Sound](https://a.com)', false],
  ['Audio', false],
])('%s is the link of a recording: %s', (line, isLink) => {
  const document = parse(`Transcript\n\n${line}\n\nAfter`);
  // The range includes the boundaries of the paragraph: "Transcript" has 10 letters and 2
  // boundaries, so the link begins at 12.
  const [from, to] = [document.child(0).nodeSize, document.child(0).nodeSize + document.child(1).nodeSize];
  expect(findAudioLinkParagraph(document, 0)).toEqual(isLink ? { from, to } : null);
  // The search runs onwards from the given position, and behind the link only "After" is left.
  expect(findAudioLinkParagraph(document, to)).toBeNull();
});
