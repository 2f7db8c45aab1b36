/*
 * Checks which parts of a stored transcript are written anew when a note is edited. The constants
 * build one section with two turns, spelled as the editor writes it. The tests derive other
 * spellings and the expected results from it by replacing text, then compare the whole note.
 */
import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';

/**
 * The key kept must come back too, since the first test compares the attribute with this whole
 * object.
 */
const provenance = { schema_version: 1, source_type: 'microphone', captured_at: '2025-03-01T10:00:00Z', kept: 'too' };
const json = JSON.stringify(provenance).replaceAll('"', '&quot;');
/**
 * In the writer's order. Flags stand here only where they differ from their default. Entities are
 * decoded once, so &amp;lt; in the label reads as &lt;.
 */
const SECTION_ATTRIBUTES = [
  'data-source="audio"',
  'data-block-id="tx-1"',
  'data-label="Ana &amp; &lt;Bo&gt; &amp;lt;"',
  `data-provenance="${json}"`,
  'data-baseline="Hello&#10;&#10;&quot;Good morning&quot;"',
  'data-linked="false"',
  'data-originals-hidden="true"',
  'data-meeting-audio="{&quot;sessions&quot;:[]}"',
].join(' ');

const turn = (attributes: string, text: string) =>
  `<div class="qv-turn" data-quenvarlis-block="turn" ${attributes} data-translation-epoch="1" data-translation-status="not_requested" data-bilingual="false">

${text}

</div>`;

const TRANSCRIPT = `<section class="qv-transcription-block" data-quenvarlis-block="transcription" ${SECTION_ATTRIBUTES}>

${turn('data-speaker="1" data-name="Ana" data-time="0:03" data-ord="1" data-me="true" data-start="3.0405" data-end="5" data-turn-id="a" data-source-revision="1"', 'Hello')}

${turn('data-speaker="2" data-audio-source="mic" data-speaker-confidence="0.85" data-name="Bo" data-time="0:07" data-ord="2" data-me="false" data-start="7" data-source-language="en" data-source-revision="2"', 'Good morning')}

</section>`;

test('a transcript keeps every attribute through edits inside and beside it', async () => {
  const note = await openNote(`Before\n\n${TRANSCRIPT}\n\nAfter\n`);
  note.select('Before', 'after');
  await note.type(' it');
  note.select('morning', 'after');
  await note.type(', Ana');
  // The newline picks the turn's paragraph; in the baseline the same words follow &quot; instead.
  const edited = TRANSCRIPT.replace('\nGood morning', '\nGood morning, Ana');
  expect(note.text()).toBe(`Before it\n\n${edited}\n\nAfter\n`);
  expect(note.view.state.doc.child(1).attrs).toMatchObject({ label: 'Ana & <Bo> &lt;', provenance, linked: false });
});

test('of a transcript of another writer only the turn that somebody changes is written anew', async () => {
  // An empty line ends such HTML in Markdown, so this opening tag arrives in pieces that have to
  // be joined.
  const written = TRANSCRIPT.replace('Hello&#10;&#10;&quot;', 'Hello\n\n&quot;')
    .replace('data-label="Ana &amp; &lt;Bo&gt; &amp;lt;"', 'data-label=""')
    .replace('data-ord="2"', "data-ord='none'")
    .replace('0.85', 'high');
  const note = await openNote(`${written}\n\nAfter\n`);
  note.select('After', 'after');
  await note.type(' it');
  expect(note.text()).toBe(`${written}\n\nAfter it\n`);

  note.select('Hello', 'after');
  await note.type('!');
  // The section's tag is written again along with the first turn: the empty label goes, and the
  // line breaks in the baseline become &#10;. The second turn keeps its none and high; written
  // anew, the one would become 1 and the other would be left out.
  const rewritten = TRANSCRIPT.replace('data-label="Ana &amp; &lt;Bo&gt; &amp;lt;" ', '')
    .replace('data-ord="2"', "data-ord='none'")
    .replace('0.85', 'high')
    .replace('\nHello', '\nHello!');
  expect(note.text()).toBe(`${rewritten}\n\nAfter it\n`);
});

test('a section of somebody else stays as it is written, with an edit inside it', async () => {
  const section = '<section class="intro" data-x="1">\n\nHello\n\n</section>';
  const note = await openNote(`Before\n\n${section}\n`);
  note.select('Hello', 'after');
  await note.type('!');
  expect(note.text()).toBe(`Before\n\n${section.replace('Hello', 'Hello!')}\n`);
});
