import { type Node, Schema } from '@milkdown/kit/prose/model';
import { expect, test } from 'vitest';
import { markerOf } from '@/domain/phone-markers';
import { blockGroups } from './groups';

const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'inline*' },
    callout: { group: 'block' },
    html_comment: { group: 'block', attrs: { value: {} } },
    html: { group: 'inline', inline: true },
    text: { group: 'inline' },
  },
});

/** "[1" and "1]" are the markers of the region 1, "C" is a block that the editor knows, "<" a paragraph with a tag. */
function block(sign: string): Node {
  const comment = (value: string) => schema.node('html_comment', { value });
  if (sign.startsWith('[')) return comment(markerOf('source-start', sign.slice(1)));
  if (sign.endsWith(']')) return comment(markerOf('source-end', sign.slice(0, -1)));
  if (sign === '<') return schema.node('paragraph', null, schema.node('html'));
  return sign === 'C' ? schema.node('callout') : schema.node('paragraph', null, schema.text(sign));
}

test.each([
  ['a | [1 C 1] | [2 C 2] | b'],
  ['a | [1 < b < 1] | c'],
  // A copy has the same markers.
  ['[1 < b < 1] | [1 < b < 1]'],
  // Written below the block, before a marker that nobody sees.
  ['[1 C | a | b 1] | c'],
  // One of the two markers is gone, or what stood between them.
  ['[1 C | a | [2 < 2] | b'],
  ['[1 < | a | b'],
  ['a | C 1] | b'],
  ['a | [1 1] b | c'],
])('%s', (note) => {
  const signs = note.split(' | ').map((group) => group.split(' '));
  const document = schema.node('doc', null, signs.flat().map(block));
  const groups = blockGroups(document);
  expect(groups.map(({ nodes }) => nodes.length)).toEqual(signs.map((group) => group.length));
  for (const { from, to, first, last, nodes } of groups) {
    expect(document.children.slice(first, last + 1)).toEqual(nodes);
    expect(document.slice(from, to).content.content).toEqual(nodes);
  }
});
