/** Lets an editor ask the person before something comes into its note that other programs can't read. Most editors don't ask. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { perView } from '../document/per-view';

export type PortableFeature = 'wikilink' | 'programmatic-action';
export type PortabilityAnswer = 'continue' | 'cancel';

type Question = (feature: PortableFeature) => Promise<PortabilityAnswer>;

const questions = perView<Question>();

/** Lets the screen of a note ask. Null ends that. */
export function setPortabilityQuestion(view: EditorView, ask: Question | null): void {
  questions.set(view, ask);
}

/** Runs at once where nobody asks, and never after the answer "cancel". */
export async function runWithPortabilityConsent(
  view: EditorView,
  feature: PortableFeature,
  run: () => void,
): Promise<void> {
  const ask = questions.get(view);
  if (ask && (await ask(feature)) === 'cancel') return;
  if (!view.isDestroyed) run();
}
