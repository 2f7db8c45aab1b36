/*
 * Checks which HTML pieces of a note become records and which stay as they are. The samples are
 * joined with blank lines, parsed as Markdown and lifted, and the resulting tree is printed as a
 * short string for comparison. The cases that must stay are compared with a run that knows no
 * blocks, and the mass of tags skips the parser and goes to the lifting as ready nodes.
 */
import { fromMarkdown } from 'mdast-util-from-markdown';
import { expect, test } from 'vitest';
import type { SyntaxNode } from '../markdown/syntax/syntax-tree';
import { calloutBlock } from './callout-block';
import { liftHtmlBlocks, STORED_BLOCKS } from './stored-html-blocks';

const SECTION = '<section class="qv-transcription-block">';
const TURN = '<div class="qv-turn">';

// In the first case the plain div takes the first closing tag, so the turn gets the second: tags
// pair by nesting, even those that no block knows.
test.each([
  [[SECTION, TURN, '<div>', 'a', '</div>', '</div>', '</section>'], 'Transcription(Turn(<div>, "a", </div>))'],
  [['<aside data-variant="information">\nx', 'a', '</aside>', 'b'], 'Callout info("x", "a"), "b"'],
  [['<aside class="qv-callout"><p>a<br>b &amp; c</p><b>d</b></aside>'], 'Callout tip("a b & c", "d")'],
  [['<aside>', '</aside>', 'a'], '"a"'],
  [['<details class="qv-toggle" data-collapsed="true">', 'a', '</details>'], 'Toggle folded("a")'],
  [['a <!-- b -->\nc'], '"a ", HtmlComment <!-- b -->, "\nc"'],
  [['<div class="qv-attachment" data-name="a"></div>'], 'Attachment a()'],
  // What an older writer spilled out of an attribute goes, when the turns say it again.
  [
    [SECTION, 'a', 'b">', TURN, 'a', '</div>', TURN, 'b', '</div>', '</section>'],
    'Transcription(Turn("a"), Turn("b"))',
  ],
  [[SECTION, 'a', 'b">', TURN, 'c', '</div>', '</section>'], 'Transcription("a", "b\\">", Turn("c"))'],
])('%j', (blocks, expected) => {
  expect(lift(blocks)).toBe(expected);
});

test.each([
  [[SECTION, 'a']],
  [[TURN, '> a\n>\n> </div>']],
  [[`${TURN}\na`, 'b', '</div>']],
  [['<aside class="other">', 'a', '</aside>']],
  [['<aside>a</aside>\nb']],
  [['<details>', 'a', '</details>']],
  [['<!-- a --> b <!-- c -->']],
  [['# a <!-- b -->']],
  [['<div class="qv-attachment"></div>\na']],
])('%j has text that no record could hold, or nothing to close it, and stays', (blocks) => {
  // With an empty list of blocks nothing can be lifted, so the second call prints the tree just as
  // Markdown parsed it.
  expect(lift(blocks)).toBe(lift(blocks, []));
});

test('what no block knows stays HTML', () => {
  const blocks = ['<aside>', SECTION, 'a', '</section>', '</aside>'];
  // Without the callout its tags are unknown, yet the section between them must still be lifted.
  const others = STORED_BLOCKS.filter((block) => block !== calloutBlock);
  expect(lift(blocks, others)).toBe('<aside>, Transcription("a"), </aside>');
});

test.each([
  ['never closed', TURN, 0],
  ['nested', TURN, 40_000],
])('40,000 tags that are %s', (_how, tag, closings) => {
  const html = (value: string): SyntaxNode => ({ type: 'html', value });
  const tags = [...Array<string>(40_000).fill(tag), ...Array<string>(closings).fill('</div>')];
  // Guards against a stack overflow or a runaway search more than against a wrong result. Records
  // print without their tags, so some opening tag must still be HTML, in the nested case too.
  expect(outline({ type: 'root', children: liftHtmlBlocks(tags.map(html)) })).toContain('<div');
});

function lift(blocks: readonly string[], known = STORED_BLOCKS): string {
  const { children } = fromMarkdown(blocks.join('\n\n')) as SyntaxNode;
  return liftHtmlBlocks(children ?? [], known)
    .map(outline)
    .join(', ');
}

/** The tree in short: records by their name, paragraphs by their text. */
function outline({ type, children, value, attrs }: SyntaxNode): string {
  if (type === 'html') return String(value);
  if (type === 'text') return JSON.stringify(value).replaceAll('\\n', '\n');
  const inside = children ? children.map(outline).join(', ') : ` ${String(value)}`;
  if (type === 'paragraph') return inside;
  const { variant, collapsed, name: file } = (attrs ?? {}) as { variant?: string; collapsed?: boolean; name?: string };
  // The first of variant, file name and fold state that is there follows the name. An open toggle
  // yields false here, which the filter drops.
  const name = [type.replace(/^qv|Block$/g, ''), variant ?? file ?? (collapsed && 'folded')].filter(Boolean).join(' ');
  return children ? `${name}(${inside})` : name + inside;
}
