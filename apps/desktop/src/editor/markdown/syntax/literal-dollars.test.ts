/*
 * Checks which dollars in a paragraph get a backslash when a pair of them reaches across text and
 * formats.
 */
import { expect, test } from 'vitest';
import { escapeLiteralDollars } from './literal-dollars';
import { type SyntaxNode, textOf } from './syntax-tree';

const text = (value: string): SyntaxNode => ({ type: 'text', value });
const bold = (value: string): SyntaxNode => ({ type: 'strong', children: [text(value)] });
const formula = (value: string): SyntaxNode => ({ type: 'qvMarkdownConvention', value });

test.each([
  ['a formula would reach over bold text', [text('5$, '), bold('not'), text(' 6$')], '5\\$, not 6$'],
  ['a backslash is written as two', [text('a$\\$')], 'a\\$\\$'],
  ['amounts before a number open none', [text('$5 '), bold('or'), text(' $10')], '$5 or $10'],
  ['formulas stay', [formula('$a$'), text(' '), bold('b'), formula('$c$')], '$a$ b$c$'],
  ['an address stays whole', [{ type: 'link', url: 'x:$a', children: [text('x:$a')] }, text(' b$')], 'x:$a b$'],
])('%s', (_what, children, written) => {
  // `raw` comes first, because an escaped dollar has the bare `$` as its value. Backslashes of
  // plain text are not doubled here: `a$\$` gives `a\$\$`, where just the first backslash is new.
  const plain = (node: SyntaxNode): string =>
    typeof node['raw'] === 'string' ? node['raw'] : (node.children?.map(plain).join('') ?? textOf(node));
  expect(plain(escapeLiteralDollars({ type: 'paragraph', children }))).toBe(written);
});
