/*
 * Follows pictures through each form they take: Markdown, the document, HTML and elements on
 * screen. Most tests read one form, check the attributes or the shape of the document, and write
 * it out again to compare. The last one types a picture into an open editor instead, so that the
 * input rule is covered too.
 */
import { openNote } from '@dev/testing/editor';
import { noteMarkdown } from '@dev/testing/markdown';
import { DOMParser, DOMSerializer, Fragment } from '@milkdown/kit/prose/model';
import { expect, test } from 'vitest';
import {
  imageElementMarkdown,
  imageMarkdown,
  imageNodeMarkdown,
  joinTextAndImageMarkdown,
} from '../markdown/image-markdown';

const { parse, write } = await noteMarkdown();

const IMAGE = 'paragraph(image)';

// A paragraph is split around its pictures and the marks around them are repeated on each part, as
// with the link around "or". A heading keeps its picture inline.
test.each([
  ['Text ![a](x.png) more', `paragraph("Text"), ${IMAGE}, paragraph("more")`],
  ['![a](x.png)![b](y.png)\n![c](z.png)', `${IMAGE}, ${IMAGE}, ${IMAGE}`],
  ['**![a](x.png)** caption', 'paragraph(strong(image)), paragraph("caption")'],
  ['[![a](x.png)](page)', 'paragraph(link(image))'],
  ['[![a](x.png) or ![b](y.png)](c)', 'paragraph(link(image)), paragraph(link("or")), paragraph(link(image))'],
  ['- ![a](x.png) one\n- two', `bullet_list(list_item(${IMAGE}, paragraph("one")), list_item(paragraph("two")))`],
  ['# ![a](x.png) one', 'heading(image, " one")'],
])('%j is read with each picture in a paragraph of its own, and written as it was', (text, blocks) => {
  const note = parse(text);
  expect(note.toString()).toBe(`doc(${blocks})`);
  // The blanks and line breaks dropped at the splits must come back: "Text" has lost its space in
  // the document, yet the written text has it.
  expect(write(note)).toBe(text);
});

const CROP = '#w=300&h=200&c=1000,0,1000,0';
const FRAMING = '#w=300&cz=2&cx=0.25&cy=1&ca=2.5';

test.each(['', '#w=320', CROP, FRAMING, '#qv=1&cz=2&cx=0.5&cy=0.5&ca=1.5'])(
  'the size %j comes back from the note, from copied HTML, and from an element on screen',
  (size) => {
    const text = `![A](a.png${size} "T")`;
    const note = parse(text);
    // The picture sits in a paragraph of its own, hence two steps down from the document.
    const image = note.firstChild!.firstChild!;
    // A copy has no memory of how it was written.
    expect(write(note.copy(Fragment.from(note.firstChild!.copy(Fragment.from(image)))))).toBe(`${text}\n`);
    const html = document.createElement('div');
    html.append(DOMSerializer.fromSchema(image.type.schema).serializeNode(image));
    // Parsing puts the bare picture into a paragraph again. All attributes are compared, so size
    // and crop have to survive the trip through HTML.
    expect(DOMParser.fromSchema(image.type.schema).parse(html).firstChild?.firstChild?.attrs).toEqual(image.attrs);
    expect([imageNodeMarkdown(image)?.markdown, imageElementMarkdown(html)?.markdown]).toEqual([text, text]);
  },
);

// Sizes in HTML come from several places. A percentage gives no width, and the address wins over
// the `width` attribute: 20000 there is capped at 12000 and the 9 is ignored. A crop without a
// height is dropped while the width stays; a crop of four zeros leaves no height either.
test.each([
  ['<img src="a.png" alt="A">', { title: 'A', width: null }],
  ['<img src="a.png" style="color: red; width: 240px;">', { width: 240 }],
  ['<img src="a.png" style="width: 50%; max-width: 9px">', { width: null }],
  ['<img src="a.png#w=20000" width="9">', { src: 'a.png', width: 12_000 }],
  ['<img src="a.png" data-qv-image-width="300" data-qv-image-crop="1000,0,0,0">', { width: 300, cropLeft: 0 }],
  [
    '<img src="a.png" data-qv-image-width="300" data-qv-image-height="200" data-qv-image-crop="0,0,0,0">',
    { width: 300, height: null },
  ],
])('%s is read as a picture', (html, attrs) => {
  // `window.` is needed because the import above takes the name `DOMParser` for ProseMirror's own.
  const page = new window.DOMParser().parseFromString(html, 'text/html');
  const image = DOMParser.fromSchema(parse('').type.schema).parse(page.body).firstChild?.firstChild;
  expect(image?.attrs).toMatchObject(attrs);
});

test('a picture among words is written so that it reads back, and joined to a text once', () => {
  const markdown = imageMarkdown('my pictures/a (1).png', 'a ] b', ' The "hut" ');
  // The spaces and brackets of address and alt text come back unchanged, while the title loses its
  // quotes and outer blanks.
  expect(parse(markdown).firstChild?.firstChild?.attrs).toMatchObject({
    src: 'my pictures/a (1).png',
    alt: 'a ] b',
    title: 'The hut',
  });
  const image = { src: 'a', alt: '', title: '', markdown };
  // The same picture is passed twice and must appear once.
  expect(joinTextAndImageMarkdown(' two\n  words ', [image, image])).toBe(`two words\n${markdown}`);
});

test('a typed picture has the size that its address names', async () => {
  const note = await openNote('');
  note.view.focus();
  await note.type('![A](data:,#w=320)');
  // `#w=320` has moved out of `src` into `width`, and is put back when the note is written.
  expect(note.view.state.doc.firstChild?.firstChild?.attrs).toMatchObject({ src: 'data:,', alt: 'A', width: 320 });
  expect(note.text()).toBe('![A](data:,#w=320)\n');
  note.close();
});
