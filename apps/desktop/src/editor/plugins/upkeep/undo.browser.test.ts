import { openNote, type OpenNote, pasteData, phoneKeyboard } from '@dev/testing/editor';
import { undoDepth } from '@milkdown/kit/prose/history';
import type { Node } from '@milkdown/kit/prose/model';
import { TextSelection } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { sameNote } from '../review/landing/same-content';

/** One of everything, in spellings that aren't the editor's own. */
const BLOCKS = [
  '![a](a.png) Words beside _pictures_ ![b](b.png)',
  '| a |b|\n|---|:-:|\n| 1 |   2 |',
  '<details class="qv-toggle" data-quenvarlis-block="toggle">\n\nToggle\n\nin it\n\n</details>',
  '> [!NOTE] Callout\n> and __text__',
  '- [x] done\n- [ ]  open\n    - [ ] deeper',
  'A note[^1] and [a link][ref].\\\nNext [[Page]] line',
  '<section class="qv-transcription-block" data-quenvarlis-block="transcription">\n\n<div class="qv-turn" data-speaker="0" data-name="Ana">\n\nSaid\n\n</div>\n\n</section>',
  '![Hut](hut.png "quenvarlis-drawing:7") drawn',
  '<div data-qv-collapsed="true" data-qv-fold="1">\n\n## Folded\n\n</div>\n\nhidden',
  '3) three\n4) four',
  'Open\n----',
  '~~~ js\nlet a\nlet b\n~~~',
  '[ref]: /url',
  '[^1]: The *note*.',
];

const type = (letters: string) => (note: OpenNote) => note.type(letters);
const press = (key: string) => (note: OpenNote) => note.press(key);
const EDITS: readonly ((note: OpenNote) => unknown)[] = [
  ...['a', '- ', '**b**', '[[P]]', '![x](y.png)'].map(type),
  ...['Enter', 'Shift+Enter', 'Backspace', 'Delete', 'Tab', 'Shift+Tab', 'Control+b', 'Control+x', 'Control+z'].map(
    press,
  ),
  (note) => note.compose('w', 'wo'),
  (note) => phoneKeyboard.show('[[P]]').then(note.handle.undo),
  (note) => pasteData(note, { 'text/plain': '![c](c.png) pasted\n\n* item\n' }),
  ({ handle }) => handle.insertCallout(),
  ({ handle }) => handle.insertToggle(),
  ({ handle }) => handle.setHorizontalRule(),
  ({ handle }) => handle.toggleBlock('heading', { level: 2 }),
  ({ handle }) => handle.toggleBlock('taskList'),
  ({ handle }) => handle.toggleBlock('orderedList'),
  ({ handle }) => handle.toggleBlock('codeBlock'),
  ({ handle }) => handle.addTableRow(true),
  ({ handle }) => handle.deleteTableRow(),
];

const edits = fc.array(
  fc.record({
    edit: fc.constantFrom(...EDITS.keys()),
    /** In thousandths of the note; now and then a stretch of it is selected. */
    from: fc.nat(1_000),
    size: fc.oneof({ weight: 2, arbitrary: fc.constant(0) }, fc.nat(200)),
  }),
  { minLength: 1, maxLength: 6 },
);

function select({ view }: OpenNote, from: number, to: number): void {
  const { doc, tr } = view.state;
  const [$from, $to] = [from, to].map((at) => doc.resolve(Math.round(Math.min(at / 1_000, 1) * doc.content.size)));
  view.focus();
  if ($from && $to) view.dispatch(tr.setSelection(TextSelection.between($from, $to)));
}

/** A fold opens for whoever writes in it, and stays so. */
const unfolded = (text: string) => text.replace(/<div data-qv-collapsed[^>]*>\n\n(.*)\n\n<\/div>/g, '$1');

test('undo brings back each state of a note, in the end letter by letter, and redo brings the edits', async () => {
  const property = fc.asyncProperty(fc.shuffledSubarray(BLOCKS, { minLength: 1 }), edits, async (blocks, taken) => {
    const text = blocks.join('\n\n');
    const note = await openNote(text);
    const steps = () => undoDepth(note.view.state);
    const states: Node[] = [note.view.state.doc];
    for (const { edit, from, size } of taken) {
      select(note, from, from + size);
      await EDITS[edit]?.(note);
      note.pause();
      states.length = Math.min(states.length, steps() + 1);
      states[steps()] = note.view.state.doc;
    }

    const edited = note.text();
    const count = steps();
    const expectState = () => {
      const known = states[steps()];
      if (known && !sameNote(note.view.state.doc, known)) expect(note.view.state.doc).toEqual(known);
    };
    for (; steps() > 0; note.handle.undo()) expectState();
    expect(unfolded(note.text())).toBe(unfolded(text));
    for (; steps() < count; note.handle.redo()) expectState();
    expect(unfolded(note.text())).toBe(unfolded(edited));
    note.close();
  });
  await fc.assert(property, { numRuns: 60, seed: 1 });
}, 120_000);
