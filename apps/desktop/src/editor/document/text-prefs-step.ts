/**
 * Other reading preferences as a step of the history, so that undo finds them in their turn. The document stays as it is: the note's
 * head has them, and gets them from the filter that sees each change.
 */
import type { DocTextPrefs } from '@host-shared/document-text';
import type { Node } from '@milkdown/kit/prose/model';
import { Step, StepMap, StepResult } from '@milkdown/kit/prose/transform';

export class TextPrefsStep extends Step {
  constructor(
    readonly prefs: DocTextPrefs,
    private readonly before: DocTextPrefs,
  ) {
    super();
  }

  override apply(document: Node): StepResult {
    return StepResult.ok(document);
  }

  override getMap(): StepMap {
    return StepMap.empty;
  }

  override invert(): Step {
    return new TextPrefsStep(this.before, this.prefs);
  }

  override map(): Step {
    return this;
  }

  /** For a journal that changes nothing: the preferences stand in the note text. */
  override toJSON(): unknown {
    return { stepType: 'replace', from: 0, to: 0 };
  }
}
