/*
 * Walks the caret down a note of 60 paragraphs, with a new line at every ninth step, and checks
 * after each key that its lower edge stays above a fixed bar of 100 pixels at the window's foot.
 */
import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';
import { keepClearOf } from './keep-clear';

test('the caret never goes behind the player', async () => {
  const note = await openNote('word\n\n'.repeat(60));
  const player = document.createElement('div');
  player.style.cssText = 'position: fixed; inset: auto 0 0; block-size: 100px';
  document.body.append(player);
  const letGo = keepClearOf(player, note.view);
  note.select('word', 'after');
  for (let line = 0; line < 45; line += 1) {
    await note.press(line % 9 === 8 ? 'Enter' : 'ArrowDown');
    await expect
      .poll(() => note.view.coordsAtPos(note.view.state.selection.head).bottom)
      .toBeLessThan(player.getBoundingClientRect().top);
  }
  letGo();
  player.remove();
  note.close();
});
