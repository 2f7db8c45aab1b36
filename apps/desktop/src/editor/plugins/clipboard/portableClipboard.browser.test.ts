/*
 * Copies, cuts and pastes with real key presses, and checks both what other programs would read
 * and what a note gets back. `open` gives a note that closes when its test ends, `copied` returns
 * the forms that were written, and `paste` waits until the note has settled. The selection has to
 * be made before `copied`, because the editor leaves an empty one alone and writes nothing.
 */
import { type OpenNote, openNote, settled } from '@dev/testing/editor';
import { NodeSelection } from '@milkdown/kit/prose/state';
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { useNotificationsStore } from '@/foundation/failures/notifications';

const BLOCKS = [
  '> [!warning] Careful\n> with [[Other note|this note]]',
  '| Name | Amount |\n| :--- | -----: |\n| a    |      1 |',
  '# Folded\n\n<!-- for me -->',
  '<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="true">\n\nSeen\n\nFolded away\n\n</details>',
].join('\n\n');
const section = (id: string) =>
  `<section class="qv-transcription-block" data-quenvarlis-block="transcription" data-block-id="${id}">\n\nSaid\n\n</section>`;

async function open(text: string): Promise<OpenNote> {
  const note = await openNote(text);
  onTestFinished(note.close);
  return note;
}

/** What the clipboard gets. Chromium doesn't give RTF to a paste, so it is read where it's written. */
async function copied({ view }: OpenNote, how: 'copy' | 'cut'): Promise<(type: string) => string> {
  const forms = new Map<string, string>();
  const read = ({ clipboardData }: ClipboardEvent) => {
    for (const type of clipboardData?.types ?? []) forms.set(type, clipboardData?.getData(type) ?? '');
  };
  view.focus();
  // The editor listens further inside the page, so the event gets here after its forms are written
  // and while they can still be read.
  document.addEventListener(how, read, { once: true });
  await userEvent[how]();
  return (type) => forms.get(type) ?? '';
}

async function paste(note: OpenNote): Promise<void> {
  note.view.focus();
  await userEvent.paste();
  await settled();
}

test('blocks are pasted into another note of the page as they were, and other programs can read them', async () => {
  const note = await open(`${BLOCKS}\n`);
  note.handle.selectAll();
  const form = await copied(note, 'copy');
  expect(form('text/plain')).toContain('Careful\n\nwith this note\n\nName\tAmount\na\t1\n\nFolded');
  expect(form('text/html')).not.toMatch(/class=|data-quenvarlis-block|<aside|<details|for me/);
  expect(form('text/rtf')).toMatch(/^\{\\rtf1.*Careful.*Name\\tab Amount/);

  const other = await open('Here\n');
  other.select('Here', 'after');
  await other.press('Enter');
  await paste(other);
  // The HTML has lost the classes and the folded state, so a block that comes back with both can't
  // have been rebuilt from it.
  expect(other.text()).toBe(`Here\n\n${BLOCKS}\n`);
  await other.type('on');
  expect(other.text()).toBe(`Here\n\n${BLOCKS}\n\non\n`);
});

test('a transcript is moved by a cut, and copied by whatever follows', async () => {
  const note = await open(`${section('tx-1')}\n\nend\n`);
  const ids = () => [...note.text().matchAll(/data-block-id="([^"]*)"/g)].map(([, id]) => id);
  // Position 0 lies right before the first block, so the node selection takes the whole section
  // and not the text in it.
  const select = () =>
    note.view.dispatch(note.view.state.tr.setSelection(NodeSelection.create(note.view.state.doc, 0)));
  select();
  await copied(note, 'cut');
  expect(ids()).toEqual([]);
  note.select('end', 'after');
  await paste(note);
  expect(ids()).toEqual(['tx-1']);
  note.select('end', 'before');
  await paste(note);
  // The first paste after the cut kept the id. This one lands before "end", ahead of the first, so
  // the fresh id leads the list.
  expect(ids()).toEqual([expect.stringMatching(/^tx-.{36}$/), 'tx-1']);
});

test('what the clipboard refuses stays in the note, and the person hears of it', async () => {
  const note = await open('stay\n');
  note.select('stay');
  // With `setData` throwing for each form, the handler has nothing written and returns before it
  // deletes the selection.
  const refuse = vi.spyOn(DataTransfer.prototype, 'setData').mockImplementation(() => {
    throw new Error('refused');
  });
  onTestFinished(() => refuse.mockRestore());
  await userEvent.cut();
  await settled();
  expect(note.text()).toBe('stay\n');
  expect(useNotificationsStore.getState().items[0]).toMatchObject({
    message: expect.stringContaining('Nothing was cut'),
  });
});
