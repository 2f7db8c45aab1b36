/*
 * Measures the contrast of both kinds of links, as the browser computes their colours, in each
 * skin and in light and dark. One note is opened, and a search for "link" is left standing in it,
 * so that selected text and found text can be measured in the same pass. The look is switched on
 * the root element, which is cleaned after the test.
 */
import { contrastOf } from '@dev/testing/contrast';
import { openNote } from '@dev/testing/editor';
import { SKIN_IDS } from '@quenvarlis/design-tokens';
import { afterEach, expect, test, vi } from 'vitest';
import '@/ui/kit.css';

afterEach(() => {
  delete document.documentElement.dataset['skin'];
  document.documentElement.className = '';
});

test('a link can be read in every look while it is selected or found', async () => {
  // Without motion a colour can't be read halfway through a change from one look to the next.
  document.documentElement.dataset['motionLevel'] = 'off';
  const note = await openNote('A [web link](https://example.org), then [[a note link]].\n');
  const element = (selector: string) => note.view.dom.querySelector(selector) ?? document.body;
  const selected = (selector: string, below?: string) => {
    const { color } = getComputedStyle(element(selector), '::selection');
    return contrastOf(color, getComputedStyle(element('p'), '::selection').backgroundColor, below);
  };
  const found = (selector: string) => {
    const { color, backgroundColor } = getComputedStyle(element(selector));
    return contrastOf(color, backgroundColor);
  };
  // The search starts from the top, so its current match is the word in the web link, the first of
  // the two.
  note.select('A ', 'before');
  await note.press('Control+f');
  await note.type('link');
  await vi.waitFor(() => expect(element('a .qv-ws-current').textContent).toBe('link'));
  expect(getComputedStyle(element('.qv-wikilink')).textDecorationLine).toBe('underline');

  for (const skin of SKIN_IDS) {
    for (const mode of ['light', 'dark']) {
      document.documentElement.dataset['skin'] = skin;
      document.documentElement.className = mode;
      const ratios = {
        webLink: selected('a'),
        noteLink: selected('.qv-wikilink'),
        selectedFind: selected('.qv-ws-current', 'var(--accent)'),
        currentFind: found('.qv-ws-current'),
      };
      // 4.5 is the least contrast that WCAG asks for normal text at level AA. Keeping just the
      // pairs below it makes a failure name the link and its ratio, and the message adds the look.
      expect(
        Object.entries(ratios).filter(([, ratio]) => ratio < 4.5),
        `${skin}, ${mode}`,
      ).toEqual([]);
    }
  }
  note.close();
});
