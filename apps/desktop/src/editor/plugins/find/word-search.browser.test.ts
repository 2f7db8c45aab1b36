/*
 * Drives the find bar in a real browser with keys and clicks, and judges it by the bar's count,
 * the match drawn as current and the Markdown of the note. `find` leaves the focus in the bar, so
 * the keys that follow go there until Escape leads back into the note. The open note is shared
 * through `note` and closed after each test, while elements that a test adds to the page are
 * removed by that test.
 */
import { type OpenNote, openNote, phoneKeyboard } from '@dev/testing/editor';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';

let note: OpenNote;
afterEach(() => note.close());

/**
 * Looked up anew on each call, since the bar is built only when it is first opened.
 */
const bar = () => document.querySelector<HTMLElement>('.qv-ws-toolbar');
const count = () => bar()?.querySelector('.qv-ws-count')?.textContent;
const press = (action: string) => bar()?.querySelector<HTMLElement>(`[data-action="${action}"]`)?.click();
/**
 * The text of the whole block around the current match, or undefined when none is drawn.
 */
const current = () => note.view.dom.querySelector('.qv-ws-current')?.closest('p, h1, li')?.textContent;

async function find(text: string, query: string): Promise<void> {
  note = await openNote(text);
  note.view.focus();
  await note.press('Control+f');
  await note.type(query);
}

async function replaceWith(replacement: string): Promise<void> {
  const input = bar()?.querySelector<HTMLInputElement>('.qv-ws-replace-input');
  input?.focus();
  if (replacement) await note.type(replacement);
}

test('keys find, step and lead back into the note', async () => {
  await find('One ab\n\n# Two AB\n\nThree ab\n', 'ab');
  expect([count(), current()]).toEqual(['1/3', 'One ab']);
  await note.press('Enter');
  expect([count(), current()]).toEqual(['2/3', 'Two AB']);
  // Two steps back from the second match pass the first and come round to the third.
  await note.press('Shift+Enter');
  await note.press('Shift+Enter');
  expect([count(), current()]).toEqual(['3/3', 'Three ab']);
  await note.press('Escape');
  expect([bar()?.checkVisibility(), current()]).toEqual([false, undefined]);
  // The current match is still selected after the bar closes, so the letter takes its place.
  await note.type('x');
  expect(note.text()).toBe('One ab\n\n# Two AB\n\nThree x\n');

  await note.press('Control+f');
  // The query outlived the closing, and the search ran anew: one of the three matches was
  // overwritten.
  expect(count()).toBe('1/2');
});

test('the key finds in a note that can only be read, too, and the focus goes back where it was', async () => {
  note = await openNote('One ab\n\nTwo ab\n', { readOnly: true });
  const button = document.body.appendChild(document.createElement('button'));
  // With the focus outside a read-only note, the shortcut has to be caught on the document, not in
  // the editor.
  button.focus();
  await note.press('Control+f');
  await note.type('ab');
  await note.press('Enter');
  expect([count(), current()]).toEqual(['2/2', 'Two ab']);
  await note.press('Escape');
  expect(document.activeElement).toBe(button);
  button.remove();
});

test('what is looked for is never written into a note that was scrolled away', async () => {
  const above = document.body.appendChild(document.createElement('div'));
  above.style.height = '5000px';
  note = await openNote('One ab\n');
  // Without `preventScroll` the browser would bring the note back into sight and the case would be
  // lost.
  note.view.dom.focus({ preventScroll: true });
  await note.press('Control+f');
  await note.type('ab');
  expect([count(), note.text()]).toEqual(['1/1', 'One ab\n']);
  above.remove();
});

test('in a low window, too, the bar leaves the match in the first line in sight', async () => {
  await page.viewport(480, 320);
  const above = document.body.appendChild(document.createElement('div'));
  above.style.height = '400px';
  await find(`${'One '.repeat(12)}ab\n\n${'Two\n\n'.repeat(30)}`, 'ab');
  // Waits until the page has scrolled; before that, the boxes would say nothing about where the
  // match ends up.
  await expect.poll(() => scrollY).toBeGreaterThan(0);
  await expect
    .poll(() => {
      const match = note.view.dom.querySelector('.qv-ws-current')?.getBoundingClientRect();
      const { top = 0, bottom = 0 } = bar()?.getBoundingClientRect() ?? {};
      return match && (match.bottom <= top || match.top >= bottom);
    })
    .toBe(true);
  above.remove();
});

test('what another device writes leaves the person at their match', async () => {
  await find('One ab\n\nTwo ab\n\nThree ab\n', 'ab');
  await note.press('Enter');
  // The new first paragraph holds a match too, so the same place moves from 2 of 3 to 3 of 4.
  await note.give({ content: 'New ab\n\nOne ab\n\nTwo ab\n\nThree ab\n' });
  expect([count(), current()]).toEqual(['3/4', 'Two ab']);
});

test('folds open for the match that is stepped to, and the next step goes on from there', async () => {
  const toggle =
    '<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="true">\n\ntop\n\nin ab\n\n</details>';
  await find(
    `First ab\n\n<h2 data-qv-collapsed="true">Fold</h2>\n\nunder ab\n\n# Next\n\n${toggle}\n\n> [!info]- Box\n> box ab\n\nlast ab\n`,
    'ab',
  );
  const seen = [];
  // Five steps from the first of five matches lead through each fold and back to the start.
  for (let step = 0; step < 5; step += 1) {
    await note.press('Enter');
    const shown = note.view.dom.querySelector('.qv-ws-current');
    seen.push([count(), current(), shown?.checkVisibility()]);
  }
  expect(seen).toEqual([
    ['2/5', 'under ab', true],
    ['3/5', 'in ab', true],
    ['4/5', 'box ab', true],
    ['5/5', 'last ab', true],
    ['1/5', 'First ab', true],
  ]);
});

// The first row has a letter that grows to two code units in lower case, which would shift offsets
// counted in the lowered text. A link keeps its target, so `[[ab]]` gains a label; it stays as it
// was when the new label would hold a bracket, or would be empty for an entity link. In the last
// row matches don't overlap: aa becomes aaaa and the third a stays, which makes five.
test.each([
  ['İstanbul ab ab', 'ab', 'x', 'İstanbul x x'],
  ['[[Plan ab|The AB plan, ab]] [[ab]]', 'ab', 'x', '[[Plan ab|The x plan, x]] [[ab|x]]'],
  ['[[Plan|ab]] ab', 'ab', 'x]', '[[Plan|ab]] x]'],
  [
    '[[quenvarlis:note:n1|ab \\[1\\]]] [[quenvarlis:note:n1|ab]]',
    'ab',
    '',
    '[[quenvarlis:note:n1|ab \\[1\\]]] [[quenvarlis:note:n1|ab]]',
  ],
  ['**ab** [ab](https://x.org) `ab` ==ab== a*ab*', 'ab', 'x', '**x** [x](https://x.org) `x` ==x== a*x*'],
  ['aaa', 'aa', 'aaaa', 'aaaaa'],
])('in %j all %j become %j, and undo brings them back', async (text, query, replacement, replaced) => {
  await find(`${text}\n`, query);
  await replaceWith(replacement);
  press('replace-all');
  expect(note.text()).toBe(`${replaced}\n`);
  // Leads the focus back into the note, so that the undo key reaches the editor.
  await note.press('Escape');
  await note.press('Control+z');
  expect(note.text()).toBe(`${text}\n`);
});

test('what was passed over stays, and the new text is not found again', async () => {
  await find('one ab\n\ntwo ab ab\n\nthree ab\n', 'ab');
  await note.press('Enter');
  await replaceWith('abab');
  await note.press('Enter');
  // The new abab counts as matches 2 and 3, and the current one is the next behind it, number 4 of
  // 5.
  expect([count(), current()]).toEqual(['4/5', 'two abab ab']);
  await note.press('Enter');
  await note.press('Enter');
  expect(note.text()).toBe('one ab\n\ntwo abab abab\n\nthree abab\n');
  // Nothing is left behind the last replacement, so it goes round to the first: 1 + 4 + 2 matches
  // make 7.
  expect(count()).toBe('1/7');
});

test('a word that is composed beside a match, or over one, keeps its letters', async () => {
  await find('ab one\n\nab two ab\n', 'ab');
  note.select('ab one', 'before');
  await note.compose('a', 'ab', 'abc');
  await note.type('1');
  note.select('two ab', 'after');
  await note.compose('a', 'ab', 'abc');
  await note.type('2');
  expect(note.text()).toBe('abc1ab one\n\nab two ababc2\n');

  // As phones do when the caret is put into a word.
  note.select('ab two', 'before');
  const start = note.view.dom.innerText.indexOf('ab two');
  await phoneKeyboard.show('ab', { from: start, to: start + 2 });
  // The matches change during the composition: abs and abso hold one, absab holds two.
  for (const word of ['abs', 'abso', 'absab']) await phoneKeyboard.show(word);
  await phoneKeyboard.take('absab');
  await note.type('!');
  expect(note.text()).toBe('abc1ab one\n\nabsab! two ababc2\n');
});

test('of many matches those on the screen are drawn, wherever the person reads', async () => {
  await find('ab cd. '.repeat(60).concat('\n\n').repeat(300), 'ab');
  // 300 paragraphs with 60 matches each.
  await vi.waitFor(() => expect(count()).toBe('1/18000'));
  const isInSight = (element: Element) => {
    const { top, bottom } = element.getBoundingClientRect();
    return top >= 0 && bottom <= innerHeight;
  };
  for (const place of [0, 0.5, 1]) {
    document.documentElement.scrollTop = document.documentElement.scrollHeight * place;
    await vi.waitFor(() => {
      const drawn = [...note.view.dom.querySelectorAll('.qv-ws-match')];
      // Far below 18,000, which shows that not all are drawn; the next check shows that the screen
      // itself isn't left bare.
      expect(drawn.length).toBeLessThan(2_000);
      expect(drawn.filter(isInSight).length).toBeGreaterThan(50);
    });
  }
});
