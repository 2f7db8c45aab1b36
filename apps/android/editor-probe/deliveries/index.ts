/** What the editor gets when it mounts, so that the app's texts are followed through every edit. */
import type { Plugin } from '@milkdown/kit/prose/state';
import { markDelivered } from '../bridge/deliveries';
import { flushDurableNote } from '../bridge/durability';
import { reportEditorError } from '../bridge/events';
import { deliveryPlacesPlugin } from './places';

export function deliveryPlugins(): Plugin[] {
  return [deliveryPlacesPlugin(textsReturned)];
}

/** An undo brought retracted texts back. The app hears of it with the whole note, once the undo is through. */
function textsReturned(ids: readonly string[]): void {
  markDelivered(ids);
  setTimeout(() => flushDurableNote().catch((failure: unknown) => reportEditorError(failure, true)));
}
