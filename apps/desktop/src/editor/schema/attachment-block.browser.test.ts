/*
 * Puts a file in place of a selected word in an open note and expects the saved text and the file
 * read back from it to agree. The tests after it call the address and picture checks directly on
 * plain strings.
 */
import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { isNode } from '@/text/note-schema/note-types';
import {
  type Attachment,
  attachmentOf,
  isImageAttachment,
  isOpenableAttachmentUrl,
  isSafeAttachmentUrl,
} from './attachment-block';

/**
 * Quotes, angle brackets and ampersands make writing and reading both depend on the escapes, and
 * the null ids must come back as null from empty attributes.
 */
const FILE: Attachment = {
  name: 'a "b" <c> & d.pdf',
  size: 1536,
  mime: 'application/pdf',
  source: 'vault',
  url: 'files/a.pdf?x=1&y=2',
  storageId: null,
  artifactId: null,
};

test('a file comes in place of the selection, with the caret behind it, and reads as it was written', async () => {
  const note = await openNote('onetwothree\n');
  note.select('two');
  note.handle.insertAttachment(FILE);
  await note.type('X');
  expect(note.text()).toBe(`one

<div class="qv-attachment" data-quenvarlis-block="attachment" data-name="a &quot;b&quot; &lt;c&gt; &amp; d.pdf" data-size="1536" data-mime="application/pdf" data-source="vault" data-url="files/a.pdf?x=1&amp;y=2" data-storage-id="" data-artifact-id=""></div>

Xthree
`);
  const again = await note.reopen();
  const file = again.view.state.doc.children.find((node) => isNode(node, 'attachment_block'));
  expect(file && attachmentOf(file)).toEqual(FILE);
  again.close();
});

// Control characters go before the scheme is read: the sixth address becomes one that begins
// `data: text/html`, so its scheme passes but it may not be opened as a page.
test.each([
  ['https://a.example/x', true, true],
  ['notes/file.pdf', true, true],
  ['quenvarlis-media://x', true, true],
  ['data:image/png;base64,AAAA', true, true],
  ['data:text/html,<script>', true, false],
  [' da\nta: text/\thtml,<script>', true, false],
  ['mailto:a@example.org', false, false],
  ['java\tscript:alert(1)', false, false],
  ['//a.example/x', false, false],
  ['\\\\a.example\\x', false, false],
  ['', false, false],
])('%j is safe: %s, may be opened: %s', (address, isSafe, isOpenable) => {
  expect([isSafeAttachmentUrl(address), isOpenableAttachmentUrl(address)]).toEqual([isSafe, isOpenable]);
});

test('pictures are known by their type, their address or their name', () => {
  const isImage = (mime: string, src: string, name: string) => isImageAttachment({ mime, src, name });
  expect([isImage('image/tiff', 'x', 'x'), isImage('', 'x', 'a.JPG?v=2'), isImage('', 'data:image/x,', '')]).toEqual([
    true,
    true,
    true,
  ]);
  // An image ending needs a dot right before it, which neither `/png` nor `png.pdf` has.
  expect(isImage('application/pdf', 'https://a.example/png', 'png.pdf')).toBe(false);
});
