import { expect, test } from 'vitest';
import { findTokens } from './code-tokens';

test('a very long line has no colours, and those below it keep their places', () => {
  const code = `let a;\n"${'x'.repeat(2_000)}"\nlet b;\n${'y'.repeat(1_000)}\nlet c;`;
  const keywords = findTokens(code, 'js').filter(({ colour }) => colour === 'keyword');
  expect(keywords.map(({ from, to }) => [code.slice(from, to), code.charAt(to + 1)])).toEqual([
    ['let', 'a'],
    ['let', 'b'],
    ['let', 'c'],
  ]);
});
