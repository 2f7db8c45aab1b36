/*
 * Fails when `skins.css` no longer matches what its generator returns.
 */
import { expect, test } from 'vitest';
import { skinSheet } from './skin-sheet';

test('the style sheet of the skins is the one that they make', async () => {
  await expect(skinSheet()).toMatchFileSnapshot('../skins.css');
});
