/** Takes keys from the framework that the editor's own plugins answer. */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import { headingKeymap, listItemKeymap } from '@milkdown/kit/preset/commonmark';

/** For Backspace and Delete the framework's own commands would take a block apart, or make a heading bigger. */
export const withoutJoiningKeys: MilkdownPlugin = (ctx) => {
  ctx.update(headingKeymap.key, (keys) => ({ ...keys, DowngradeHeading: { shortcuts: [] } }));
  ctx.update(listItemKeymap.key, (keys) => ({ ...keys, LiftFirstListItem: { shortcuts: [] } }));
  return () => {};
};
