import { expect, test } from 'vitest';
import { editorHtmlForStoredBody } from './stored-body-html';

const SECTION = '<section class="qv-transcription-block" data-title="A &quot;plan&quot;">';
const TURN = '<div class="qv-turn" data-start="0">';
const escaped = (html: string) => html.replaceAll('<', '&lt;').replaceAll('>', '&gt;');
const transcript = [SECTION, TURN, 'Hello &amp; welcome', '</div>', TURN, 'a &lt;b&gt; c', '</div>', '</section>'];

test.each([
  ['a plain line', 'Buy milk', '<p>Buy milk</p>'],
  ['nothing', ' \n', ''],
  ['HTML', '<ul><li>a</li></ul>', '<ul><li>a</li></ul>'],
  ['a transcript', transcript.join('\n'), transcript.join('\n')],
  [
    'an escaped transcript in paragraphs',
    transcript.map((line) => `<p>${/^<\/?(?:sec|div)/.test(line) ? escaped(line) : line}</p>`).join(''),
    transcript.join('\n\n'),
  ],
  [
    'an escaped transcript in lines, behind a break',
    `${escaped('<br>')}\n${transcript.map((line) => (/^<\/?(?:sec|div)/.test(line) ? escaped(line) : line)).join('\n')}`,
    transcript.join('\n'),
  ],
  [
    'an escaped turn that ends within a line',
    escaped(`${TURN}\nHello</div> there`),
    escaped(`${TURN}\nHello</div> there`),
  ],
  [
    'another section',
    '&lt;section&gt;\na\n&lt;/section&gt;',
    '<p>&amp;lt;section&amp;gt;<br>a<br>&amp;lt;/section&amp;gt;</p>',
  ],
])('%s', (_name, stored, shown) => {
  expect(editorHtmlForStoredBody(stored)).toBe(shown);
});
