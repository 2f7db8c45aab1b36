/**
 * Whatever reads a text that others wrote reads it once. Each of these texts repeats a few signs that once made a pattern begin
 * anew at each of them. Measured is the time of the processor, which other programs on the machine don't change, and the bound is
 * far from both: what reads once needs a hundredth of it, and what steps back would go on for minutes.
 */
import { buildDocumentListing } from '@quenvarlis/api-client';
import { fileStemOf } from '@host-shared/document-formats';
import { expect, test } from 'vitest';
import { assignImagesToTextBlocks } from '@/domain/markdown-blocks/assign-images';
import { cutNote } from '@/editor/markdown/cutting/note-pieces';
import { openStretches } from '@/editor/markdown/cutting/open-signs';
import { findTokens } from '@/editor/plugins/code/code-tokens';
import { bordersIn } from '@/editor/plugins/lazy/text-runs';
import { needlesOf } from '@/editor/plugins/review/preview/needles';
import { redactTechnical } from '@/foundation/failures/technical-text';
import { collectExternalAssetReferences } from '@/text/images/asset-references';
import { writeDelimiters } from '@/text/note-text/delimiters';
import { normalizeIncomingBody } from '@/text/note-text/legacy-html';
import { parseMarkdownTree } from '@/text/note-text/markdown-tree';
import { paragraphBreaksFromLines } from '@/text/spellcheck/paragraph-breaks';
import { oneLine } from '@/text/transcript/section-markdown';
import { plainTextToMarkdown } from '@/workspace/files/txt-import/plain-text';
import { extractPortableTranscriptionArtifacts } from '@/workspace/notes/transcription-portability';
import { readNoteAppearance } from '@/workspace/vault/front-matter/metadata';
import { redactSectionSource } from '../../packages/api-client/src/transcription-provenance-redaction';
import { searchDocumentContent } from '../../packages/connector-core/src/notes/bounded-documents';
import { combineNotes } from '../../packages/connector-core/src/notes/combine-notes';
import { extractRange } from '../../packages/connector-core/src/notes/extract-range';
import { groupUnderHeading } from '../../packages/connector-core/src/notes/heading-groups';
import { addNoteLinks } from '../../packages/connector-core/src/notes/link-notes';
import { sameNoteText } from '../../packages/connector-core/src/notes/note-text-compare';
import { leaksInternalDetail } from '../../packages/connector-core/src/results/internal-details';

/**
 * In characters, not repeats: a longer sign is repeated less often, so that the texts of all rows
 * are about equally long.
 */
const LENGTH = 200_000;
const MOST_MS = 10_000;

/**
 * Takes the text alone, so a reader that needs more arguments is wrapped in a function that fills
 * them in. Nothing awaits the result: only work done before the reader returns is measured.
 */
type Read = (text: string) => unknown;

const TRANSCRIPT = 'data-quenvarlis-block="transcription"';
/**
 * Openings whose ends never come, and marks that begin a heading, a table row, a quote or a list
 * item. A reader that looks for the end from each opening would run through the rest of the text
 * every time.
 */
const SIGNS_OF_MARKDOWN = ['<', '<a "', '[[', '[a](', '`', '#', '|', '> ', '- '];

/**
 * Each row holds the name of the test, the reader and then one or more signs, each of which makes
 * a text of its own. The fixed arguments fit the frame that the test puts around the signs: "b"
 * stands only at the very end of the texts made from the Markdown signs, so a range from "a" to
 * "b" has to reach across the whole text. The two notes that are compared differ only in a last
 * full stop, so no difference shows before the end. A new reader of foreign text gets a row here,
 * with the signs that its patterns begin with or repeat.
 */
const READERS: readonly [name: string, read: Read, ...signs: string[]][] = [
  ['whether two notes say the same', (text) => sameNoteText(text, `${text}.`), '\n', ' ', ' data-baseline="'],
  ['a part of a note', (text) => extractRange(text, { fromText: 'a', toText: 'b' }), ...SIGNS_OF_MARKDOWN],
  [
    'the turns of a transcript',
    (text) => extractRange(text, { from: '0' }),
    `<section ${TRANSCRIPT}>`,
    '<div>',
    '<!--',
  ],
  ['a section under its title', (text) => groupUnderHeading(`# a\n${text}`, { at: 0 }), '#', '\n# ', 'a\n-\n'],
  ['a note with one more link', (text) => addNoteLinks(text, [{ id: '1', title: 'Plan' }]), '[[', '\n', '`'],
  ['notes that become one', (text) => combineNotes([{ title: text, content: text }]), '[^', '---\n', '[a]', '```\n'],
  ['what only concerns the servers', leaksInternalDetail, 'A_', 'at a (', 'at a (:', 'https'],
  ['a search in a note', (text) => searchDocumentContent({ id: '', title: '', content: text }, { query: 'aa a' }), 'a'],
  ['the row of a note in a list', buildDocumentListing, 'a=', '![', '<a ', '<a =', 'data:a;', '[['],
  ['a transcript without its source', (text) => redactSectionSource(text, 'tx', null), '<section "', '<section '],
  ['a text file', plainTextToMarkdown, ' ', '\t', '\n', '@'],
  ['the transcripts of a note', extractPortableTranscriptionArtifacts, '<section ', '<section "">', '<section>'],
  ['what a text loads', (text) => collectExternalAssetReferences(`<${text}`), 'a <!-- ', '<?a ', ']]', '1. ', '<style'],
  ['pictures and the words around them', (text) => assignImagesToTextBlocks(text, []), '\n', '![a](', ' '],
  ['an older note', normalizeIncomingBody, ' \u2028', ' '],
  ['front matter', (text) => readNoteAppearance(`---\na: ${text}\n---\n`), '[', '{', '- '],
  ['formats between signs', writeDelimiters, '\ufdd0', '.\ufdd1\ufdd0'],
  ['lines of a correction', paragraphBreaksFromLines, '`', ' '],
  ['a line of a transcript', oneLine, ' ', '\t'],
  ['a proposal’s words', needlesOf, '<', '[[a|'],
  ['an error', redactTechnical, 'eyJa', '\\', '<a', 'a_key', '"'],
  ['the name of a file', fileStemOf, 'a', '.'],
  ['C++', (text) => findTokens(text, 'cpp'), 'a<b(', 'a<b(\n', 'A_'],
  ['TypeScript', (text) => findTokens(text, 'typescript'), '(a', '(a\n', '_a'],
  ['a script', (text) => findTokens(text, 'shell'), '${', '${\n'],
  [
    'where a paragraph may be cut',
    openStretches,
    '*a ',
    'a* ',
    '*a _b ',
    '[',
    '[a](',
    ']',
    '`',
    '<a ',
    '<u>',
    '$',
    '==a ',
    '~a ',
  ],
  [
    'a note in pieces',
    (text) => cutNote(text, 5_000),
    '\n',
    ' ',
    '> ',
    'a\n> ',
    '>\n',
    '| ',
    '|\n',
    '- ',
    '-\n',
    '\t',
    '#',
  ],
  [
    'where a long text may be divided',
    (text) => bordersIn(text, false, { before: 0, isTyped: false }),
    ' ',
    'a ',
    '\t',
    'a',
  ],
  ['any Markdown', parseMarkdownTree, '<!-- ', ']]', '>', '1. ', '<![CDATA['],
];

// The reader and its signs are packed into one value, so that each test gets two arguments however
// many signs there are, and "%s" prints the name.
test.each(READERS.map(([name, ...reading]) => [name, reading] as const))('%s', (_name, [read, ...signs]) => {
  for (const sign of signs) {
    // The letters keep the run away from both ends, where trimming would simply take blanks off. A
    // count that isn't whole is rounded down: "<a " has three characters and is repeated 66,666
    // times, which makes 199,998 characters and the two letters.
    const text = `a${sign.repeat(LENGTH / sign.length)}b`;
    // Taken anew for each sign, so that a slow one isn't charged to the next and the failure names
    // the right one.
    const start = process.cpuUsage();
    read(text);
    // Given the earlier reading, cpuUsage returns the difference in microseconds, so 2,500,000
    // become 2,500 ms. Only user time counts, not what the system spends for the process. The sign
    // is printed as JSON because a bare tab or line end would be invisible in the message.
    expect(process.cpuUsage(start).user / 1_000, JSON.stringify(sign)).toBeLessThan(MOST_MS);
  }
});
