/** What a key costs in a long code block, colours and layout included. A screen has 16 ms for each picture. */
import { openNote } from '@dev/testing/editor';
import { bench, describe } from 'vitest';

const LINE = 'export const total = (days: readonly number[]) => days.length * 2; // "so far"\n';

describe('a letter in the middle of a code block', () => {
  for (const length of [1_000, 50_000]) {
    bench(`of ${length} characters`, typeLetter(length), { iterations: 50, time: 0 });
  }
});

function typeLetter(length: number): () => Promise<void> {
  const code = LINE.repeat(length / LINE.length);
  const opened = openNote(`\`\`\`\n${code}\`\`\`\n\nend\n`);
  return async () => {
    const { view } = await opened;
    view.dispatch(view.state.tr.insertText('x', length / 2));
    view.dom.getBoundingClientRect();
  };
}
