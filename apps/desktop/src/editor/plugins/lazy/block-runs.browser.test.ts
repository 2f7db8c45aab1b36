/*
 * Gathers twelve long text nodes of an editable element in runs, then compares what the slots
 * hold, in their order, with the lines themselves.
 */
import { expect, test } from 'vitest';
import { gatherRuns } from './block-runs';
import { codeText } from './text-runs';

test('a line that is taken out and brought back leaves every line on screen, also where runs are drawn as one', () => {
  const code = document.createElement('div');
  code.contentEditable = 'true';
  const lines = Array.from({ length: 12 }, (_, index) => new Text(`${`${index} `.repeat(300)}\n`));
  code.append(...lines);
  document.body.append(code);
  const runs = gatherRuns(code, codeText);
  getSelection()?.collapse(lines[4] ?? null, 1);
  runs.update();

  lines[5]?.remove();
  // Takes the pending mutation records itself, so the loss of the line is gathered before it
  // returns, without waiting for the observer.
  runs.prepare(() => code);
  lines[4]?.after(lines[5] ?? '');
  runs.prepare(() => code);
  runs.update();

  const slots = Array.from(code.shadowRoot?.querySelectorAll('slot') ?? []);
  expect(slots.flatMap((slot) => slot.assignedNodes())).toEqual(lines);
  runs.stop();
  code.remove();
});
