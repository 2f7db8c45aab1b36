/*
 * Clicks links and presses keys in real notes and records what leaves the editor: the event that
 * asks for the link editor, calls to the host, and calls to a view's own opener. Where a host is
 * needed it is a stubbed global that goes when the test ends. Addresses that may be followed share
 * a note with ones that may not, so each test shows both outcomes.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openNote } from '@dev/testing/editor';
import { EDITOR_OPEN_LINK_EVENT, openExternalLink, setLinkOpener } from './link-keymap';

test('the shortcut asks for the link editor where words are selected', async () => {
  const asked = vi.fn();
  window.addEventListener(EDITOR_OPEN_LINK_EVENT, asked);
  onTestFinished(() => window.removeEventListener(EDITOR_OPEN_LINK_EVENT, asked));
  const note = await openNote('some words\n');
  note.select('words', 'after');
  await note.press('Control+k');
  // A caret is an empty selection, for which the command answers false before it sends the event.
  expect(asked).not.toHaveBeenCalled();
  note.select('words');
  await note.press('Control+k');
  expect(asked).toHaveBeenCalledOnce();
  note.close();
});

test('a link opens through the view or the host, and an unsafe one never', async () => {
  const openExternal = vi.fn();
  vi.stubGlobal('quenvarlis', { openExternal });
  onTestFinished(() => void vi.unstubAllGlobals());
  const note = await openNote('[web](https://x.org) [note](qv-vault://a.md) [file](file:///x)\n');
  const follow = async (index: number) => {
    const link = note.view.dom.querySelectorAll('a')[index]!;
    await userEvent.click(link, { modifiers: ['Control'] });
  };
  for (const index of [0, 1, 2]) await follow(index);
  expect(openExternal.mock.calls).toEqual([['https://x.org']]);
  for (const words of ['web', 'file']) {
    note.select(words, 'after');
    await note.press('Control+Enter');
  }
  // The list still holds the click from before. Ctrl+Enter behind `web` adds the second entry, and
  // behind `file` it adds none.
  expect(openExternal.mock.calls).toEqual([['https://x.org'], ['https://x.org']]);
  openExternal.mockClear();

  const opener = vi.fn(() => true);
  setLinkOpener(note.view, opener);
  for (const index of [0, 1, 2]) await follow(index);
  expect(opener.mock.calls).toEqual([['https://x.org'], ['qv-vault://a.md']]);
  await openExternalLink('file:///x');
  expect(openExternal).not.toHaveBeenCalled();
  note.close();
});

test('a link of a vault note opens the file beside it, and nothing outside its vault', async () => {
  const openAttachment = vi.fn(async () => undefined);
  vi.stubGlobal('quenvarlis', { vault: { openAttachment } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const text = '[report](./a%20b.pdf) [out](qv-vault://../../etc/hosts) [up](../../x.pdf)\n';
  const note = await openNote(text, { documentId: 'vault:@v1:Trips/Sea.md' });
  const links = [...note.view.dom.querySelectorAll('a')];
  const follow = async (link: Element) => userEvent.click(link, { modifiers: ['Control'] });
  // What leads to the vault comes late.
  await expect
    .poll(async () => {
      await follow(links[0]!);
      // The loop may click several times, but the first call stays the first. `./a%20b.pdf` is
      // decoded and read from the folder of `Trips/Sea.md`, which gives `Trips/a b.pdf`.
      return openAttachment.mock.calls[0];
    })
    .toEqual(['Trips/a b.pdf', 'v1', undefined]);
  openAttachment.mockClear();
  for (const link of links.slice(1)) await follow(link);
  // The number of links shows that the other two were there to be clicked; a link that wasn't
  // drawn would also make no call.
  expect([links.length, openAttachment.mock.calls]).toEqual([3, []]);
  note.close();
});
