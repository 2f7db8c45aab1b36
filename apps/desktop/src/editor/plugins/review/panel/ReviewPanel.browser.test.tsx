/*
 * Drives the review panel in a browser against open notes. Each test opens a note, lets `propose`
 * put changes into its view, then presses buttons by their accessible names and compares the
 * note's Markdown as a whole. The tests cover accepting, rejecting and undoing, where the focus
 * goes, edits made while a review is pending, and whether the controls can be reached in a long
 * note.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openNote } from '@dev/testing/editor';
import { show } from '@dev/testing/show';
import { EditorFrame } from '../../../session/EditorFrame';
import { propose } from '../propose';
import { ReviewPanel } from './ReviewPanel';

/**
 * Exact, because a name otherwise matches as a part: "Accept" would also find "Accept all".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const PLAN = 'We need:\n\nbread and cheese\n\nThen we *go*.\n';

// The cases turn a paragraph into other blocks, change two places at once, or alter formats while
// the letters stay the same.
test.each([
  ['a list', PLAN.replace('bread and cheese', '* bread\n* cheese')],
  ['a check list', PLAN.replace('bread and cheese', '* [ ] bread\n* [x] cheese')],
  ['a table', PLAN.replace('bread and cheese', '| What  | Where |\n| ----- | ----- |\n| bread | Mill  |')],
  ['words and a list', PLAN.replace('bread and cheese', '* bread\n* cheese').replace('Then', 'Later')],
  ['formats', PLAN.replace('bread', '**bread**').replace('*go*', 'go')],
])('a proposal with %s can be accepted as a whole, or rejected', async (_name, proposed) => {
  const note = await openNote(PLAN);
  show(<ReviewPanel view={note.view} />);
  await expect.element(button('Accept all')).not.toBeInTheDocument();
  propose(note.view, PLAN, proposed);
  await userEvent.click(button('Reject all'));
  await expect.element(button('Accept all')).not.toBeInTheDocument();
  expect(note.text()).toBe(PLAN);

  // Rejecting must leave nothing behind that keeps the same proposal from being made again.
  propose(note.view, PLAN, proposed);
  await userEvent.click(button('Accept all'));
  await expect.element(button('Accept all')).not.toBeInTheDocument();
  expect(note.text()).toBe(proposed);
  // The pressed button is gone with the panel, so the focus has to move into the note.
  expect(note.view.hasFocus()).toBe(true);
  // A single undo has to take back the whole proposal, even where it changed several blocks.
  note.handle.undo();
  expect(note.text()).toBe(PLAN);
  note.close();
});

test('after a press on a change undo is for the note, and not for the line in which the person asked', async () => {
  const note = await openNote(PLAN);
  show(<input aria-label="Request" />);
  propose(note.view, PLAN, PLAN.replace('bread', 'cakes'));
  // Typing leaves the focus in the input, which has an undo history of its own. If the press on
  // the change didn't move the focus to the note, Ctrl+Z would shorten "Cakes!" instead.
  await userEvent.type(page.getByLabelText('Request'), 'Cakes!');
  await userEvent.click(page.getByRole('button', { name: 'Accept' }));
  expect(note.text()).toContain('cakes and cheese');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(note.text()).toBe(PLAN);
  await expect.element(page.getByLabelText('Request')).toHaveValue('Cakes!');
  note.close();
});

test('what was written meanwhile stays, and a locked note says that it took nothing', async () => {
  const note = await openNote(`${PLAN}\nThe end.\n`);
  show(<ReviewPanel view={note.view} />);
  const list = note.text().replace('bread and cheese', '* bread\n* cheese');
  propose(note.view, note.text(), list.replace('The end', 'An end'));
  // Position 1 is the start of the first paragraph's text, which no change concerns; both
  // proposals have to move along by six characters.
  note.view.dispatch(note.view.state.tr.insertText('Well, ', 1));
  await expect.element(page.getByRole('status')).toHaveTextContent('2 proposed changes');
  // While the note is locked, accepting must raise the alert and keep the changes pending, or the
  // second press below would have nothing to accept.
  note.view.setProps({ editable: () => false });
  await userEvent.click(button('Accept all'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Not every change');
  note.view.setProps({ editable: () => true });
  await userEvent.click(button('Accept all'));
  await expect.element(button('Accept all')).not.toBeInTheDocument();
  expect(note.text()).toBe('Well, We need:\n\n* bread\n* cheese\n\nThen we *go*.\n\nAn end.\n');
  note.close();
});

/**
 * A string pattern replaces just the first match, so the proposal changes only the first of the 60
 * paragraphs, far from the end that is scrolled to.
 */
const LONG = 'A line of the note.\n\n'.repeat(60);

/**
 * The panel and the frame are siblings, since the panel sets its height as a style property on
 * their common parent. It gets null until the editor is ready.
 */
function LongNote() {
  const [view, setView] = useState<EditorView | null>(null);
  return (
    <>
      <ReviewPanel view={view} />
      <EditorFrame
        content={LONG}
        onEditorReady={(editor) => {
          setView(editor.view);
          if (editor.view) propose(editor.view, LONG, LONG.replace('line', 'word'));
        }}
      />
    </>
  );
}

test('at the end of a long note its panel and its bar are both within reach', async () => {
  show(<LongNote />);
  await expect.element(button('Accept all')).toBeVisible();
  scrollTo(0, document.body.scrollHeight);
  for (const name of ['Accept all', 'Bold']) {
    const element = page.getByRole('button', { name }).first().element();
    const { x, y, width, height } = element.getBoundingClientRect();
    // A button hidden under another element would still count as visible. So this asks what lies
    // at its centre: the button or something inside it, such as an icon. Outside the window the
    // answer is null, which fails too.
    expect(element.contains(document.elementFromPoint(x + width / 2, y + height / 2)), name).toBe(true);
  }
});
