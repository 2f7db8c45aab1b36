/** What the page draws into the note for the app, as plugins that the editor gets when it mounts. */
import type { Plugin } from '@milkdown/kit/prose/state';
import { findAndRingPlugin } from './find-ring';

export function pageMarkPlugins(): Plugin[] {
  return [findAndRingPlugin()];
}
