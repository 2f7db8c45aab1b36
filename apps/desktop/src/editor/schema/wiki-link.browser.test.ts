import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';

test.each([
  [
    'its whole source',
    'data-wikilink="Note" data-wikilink-source="[[Note#Part|Alias]]"',
    'Alias',
    '[[Note#Part|Alias]]',
  ],
  ['no source', 'data-wikilink="Note"', 'Alias', '[[Note|Alias]]'],
  [
    'a broken source',
    'data-wikilink="quenvarlis:note:1" data-wikilink-source="[["',
    'a [b',
    '[[quenvarlis:note:1|a \\[b]]',
  ],
  ['no target either', 'data-wikilink=""', 'Alias', 'Alias'],
])('a link pasted with %s stays in the saved note', async (_what, attributes, label, saved) => {
  const note = await openNote('');
  note.view.pasteHTML(`<p>See <span class="qv-wikilink" ${attributes}>${label}</span></p>`);
  expect(note.text()).toBe(`See ${saved}\n`);
  note.close();
});

test('a link shows its label', async () => {
  const note = await openNote('[[quenvarlis:task:1|Pay \\[now\\]]]\n');
  const link = note.view.dom.querySelector('.qv-wikilink');
  expect(link?.outerHTML).toBe(
    '<span class="qv-wikilink" data-wikilink="quenvarlis:task:1" data-wikilink-source="[[quenvarlis:task:1|Pay \\[now\\]]]"' +
      ' role="link" tabindex="0" aria-label="Pay [now]" contenteditable="false">Pay [now]</span>',
  );
  expect(note.view.state.doc.textContent).toBe('Pay [now]');
  note.close();
});

test('a link may hold signs of Markdown, where its brackets are no others', async () => {
  const cases = [
    ['[[a*b*c]] [[_d_|*e*]]\n', ['a*b*c', '*e*']],
    ['| [[a*b*\\|`c`]] |\n| --- |\n', ['`c`']],
    ['[[*a*]] [[*b*]][c] [[*d*]][[e*]] [[*f*]][^g]\n\n[*A*]: /a\n[c]: /c\n\n[^g]: g\n', ['*d*', 'e*', '*f*']],
    ['[[*a*]](b) ![[*c*]](d) ![[*e*]] \\[[*f*]] [[*g*\n]]\n', []],
    ['[[https://example.org/_a_]] [[*a\\*]] [[*&amp;]]\n', []],
  ] as const;
  for (const [text, labels] of cases) {
    const note = await openNote(text);
    const links = [...note.view.dom.querySelectorAll('.qv-wikilink')];
    expect(links.map((link) => link.textContent)).toEqual(labels);
    note.close();
  }
});
