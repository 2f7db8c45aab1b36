import { expect, test } from 'vitest';
import { noteExportHtml } from './export-html';

test.each([
  // Footnotes, also those with one word, and those that nothing refers to.
  [
    'Beans[^1]\n\n[^1]: Daily\n[^2]: *Rarely*',
    '<p>Beans<sup>1</sup></p><p><sup>1</sup> Daily</p><p><sup>2</sup> <em>Rarely</em></p>',
  ],
  // Signs of Markdown in formulas and names of notes.
  ['$\\{2*x*y\\}$ [[a*b*c]]\n*next*', '<p>$\\{2*x*y\\}$ [[a*b*c]]<br><em>next</em></p>'],
  // Words beside a comment.
  ['Use \\<b> <!-- later --> here', '<p>Use &lt;b&gt;  here</p>'],
  [
    '3. a\n4. b\n\n---\n\n- [x] c\n\n- [ ] d',
    '<ol start="3"><li>a</li><li>b</li></ol><hr><ul><li><p>☑ c</p></li><li><p>☐ d</p></li></ul>',
  ],
  [
    '| a |\n| -: |\n| b \\| c |',
    '<table><thead><tr><th align="right">a</th></tr></thead><tbody><tr><td align="right">b | c</td></tr></tbody></table>',
  ],
  [
    '[a][r] <u>b</u> ~~c~~\n\n[r]: https://a.example "T"',
    '<p><a href="https://a.example" title="T">a</a> <u>b</u> <del>c</del></p>',
  ],
  ['```js\na < b\n```\n\n> `c`', '<pre><code>a &lt; b\n</code></pre><blockquote><p><code>c</code></p></blockquote>'],
])('%j is exported with all that it says', (markdown, html) => {
  expect(noteExportHtml(markdown)).toBe(html);
});
