/*
 * Drives a real editor through its locked phase and checks where the text typed meanwhile ends up.
 * Each test opens a note, mostly locked through a journal that isn't ready, taps and types, then
 * unlocks it and compares the note's Markdown. Text whose place is gone must show up in a notice
 * instead. The open note is shared through one variable that the cleanup closes.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type OpenNote, openNote, phoneKeyboard, settled } from '@dev/testing/editor';
import { useNotificationsStore } from '@/foundation/failures/notifications';

let note: OpenNote;

afterEach(() => {
  note.close();
  useNotificationsStore.getState().clear();
  // One test counts all stored entries, so leftovers from another would fail it.
  localStorage.clear();
});

/** Opens a note whose host can't keep edits yet. */
async function openLocked(content: string): Promise<void> {
  note = await openNote('');
  await note.give({ documentId: 'n', content, crashJournalReady: false });
  expect(note.view.editable).toBe(false);
}

/** Taps the end of the block with these words; without words the first empty line. */
async function tap(words?: string): Promise<void> {
  const blocks = [...note.view.dom.querySelectorAll('p, h1, li > p')];
  const block = blocks.find((each) => (words ? each.textContent === words : each.textContent === ''));
  if (!block) throw new Error(`There is no block "${words}".`);
  // Clicking 2 px inside the right edge, at half height, puts the caret behind the last letter of
  // a one-line block.
  await userEvent.click(block, { position: { x: block.clientWidth - 2, y: block.clientHeight / 2 } });
}

async function unlock(changes = {}): Promise<void> {
  await note.give({ crashJournalReady: true, ...changes });
  // The note becomes editable before the caught text is written, which happens in a later task
  // after a lazy import.
  await expect.poll(() => note.view.editable).toBe(true);
  await settled();
}

test('what is typed into a note that opens stands where it was meant, as if it were typed then', async () => {
  await openLocked('One\n\n<br />\n\n- Two\n\nEnd\n');
  await tap();
  await note.type('# Plan');
  await note.press('Enter');
  await note.type('uno');
  await tap('Two');
  await note.type(' **b** [[c');
  await note.press('Enter');
  await note.type('Three');
  await tap('End');
  await note.press('Enter');
  await note.type('/table');
  await note.press('Enter');
  await note.type('1');
  await unlock();
  await note.type('2');
  // Typed Markdown takes effect as in an open note: "# Plan" is a heading and "**b**" is bold,
  // while "[[c" and "/table" stay plain text. The "2" typed after unlocking joins the "1", so
  // focus and caret have moved into the note.
  expect(note.text()).toBe('One\n\n# Plan\n\nuno\n\n- Two **b** \\[\\[c\n- Three\n\nEnd\n\n/table\n\n12\n');
  expect(localStorage.length).toBe(0);
});

test('who is in a new note as soon as it is on the page writes no letter in vain', async () => {
  const host = {
    onCrashJournalTransaction: () => true,
    // The journal reports success only after 500 ms, which leaves time to type before the note is
    // ready.
    onCrashJournalCompact: () => new Promise<boolean>((resolve) => setTimeout(resolve, 500, true)),
  };
  // Not awaited yet, since the typing has to begin while the note still opens.
  const opened = openNote('One\n', host);
  await new Promise<void>((resolve) => {
    new MutationObserver((_changes, observer) => {
      const text = document.querySelector<HTMLElement>('.ProseMirror');
      if (!text) return;
      observer.disconnect();
      text.focus();
      resolve();
    }).observe(document.body, { childList: true, subtree: true });
  });
  await userEvent.keyboard('Zero ');
  note = await opened;
  await expect.poll(() => note.text()).toBe('Zero One\n');
});

test('a word that is still being composed is waited for', async () => {
  await openLocked('One\n');
  await tap('One');
  await phoneKeyboard.show(' ni');
  await unlock();
  // The note is editable by now, but nothing is written until the composition ends.
  expect(note.text()).toBe('One\n');
  await phoneKeyboard.show(' niñ');
  await phoneKeyboard.take(' niño');
  await settled();
  expect(note.text()).toBe('One niño\n');
});

test.each([
  ['Zero\n\nOne\n\nTwo\n\nFour\n', 'Zero\n\nOne\n\nTwo and a half\n\nFour\n'],
  ['One\n\nTwo words\n\nThree\n', 'One\n\nTwo and a half words\n\nThree\n'],
  ['One\n\nThree\n', 'One\n\nThree\n'],
])('the host gives %j meanwhile: what is typed follows its line, or is told when that is gone', async (given, text) => {
  await openLocked('One\n\nTwo\n\nThree\n');
  await tap('Two');
  await note.type(' and a half');
  await note.give({ content: given });
  await unlock();
  expect(note.text()).toBe(text);
  const [notice] = useNotificationsStore.getState().items;
  expect(notice?.message.includes(' and a half') ?? false).toBe(!text.includes('half'));
});

test('what was typed into a line that a host took out of a list is told, not written elsewhere', async () => {
  await openLocked('One\n\n- Two\n-\n');
  await tap();
  await note.type('Three');
  await note.give({ content: 'One\n\n- Two\n' });
  await unlock();
  expect(note.text()).toBe('One\n\n- Two\n');
  expect(useNotificationsStore.getState().items[0]?.message).toContain('Three');
});

test('words for one note never land in another', async () => {
  await openLocked('One\n');
  await tap('One');
  await note.type(' private');
  // The content is the same, so only the differing id can keep the words out.
  await unlock({ documentId: 'other', content: 'One\n' });
  expect(note.text()).toBe('One\n');
  expect(useNotificationsStore.getState().items[0]?.message).toContain(' private');
});
