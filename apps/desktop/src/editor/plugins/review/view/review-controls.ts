/**
 * The buttons that take or leave a proposed change, and how the keyboard reaches them. While a change is being stored none
 * of them can be pressed.
 */
import type { Node as DocumentNode } from '@milkdown/kit/prose/model';
import { Selection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { showIcon } from '@/ui/Icon';
import '@/ui/one-press';
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';
import { acceptReviewHunk, rejectReviewHunk } from '../landing/apply-review';
import { drawnElement } from '../../drawn-element';
import { reviewHeld } from '../review-events';
import { heldApply } from '../review-hold';
import { decisionKey, type ReviewHunk } from '../review-model';
import { changeDescription } from './change-description';
import type { ReviewLabels } from './review-labels';

/** A change, those that are decided on with it, and the note that they are for. */
export interface Decision {
  readonly hunk: ReviewHunk;
  readonly hunks: readonly ReviewHunk[];
  readonly doc: DocumentNode;
  readonly labels: ReviewLabels;
}

interface BarOptions {
  /** Says which group the buttons decide on. */
  readonly withGroupTitle: boolean;
}

const ACCEPT = 'qv-diff-accept';
const REJECT = 'qv-diff-reject';

reviewHeld.listen(({ view, held }) => {
  for (const button of view.dom.querySelectorAll<HTMLButtonElement>('.qv-diff-btn')) {
    button.disabled = held || button.dataset['qvBaseDisabled'] === 'true';
  }
});

export function actionBar(view: EditorView, decision: Decision, { withGroupTitle }: BarOptions): HTMLElement {
  const { hunk, hunks, doc, labels } = decision;
  const { id, conflict, reviewGroup } = hunk;
  const accept = decisionButton(hunk, conflict ? labels.useProposal : labels.acceptChange, 'check', ACCEPT);
  const reject = decisionButton(hunk, conflict ? labels.keepCurrent : labels.rejectChange, 'close', REJECT);
  const description = changeDescription(hunks, doc, labels);
  if (description) for (const button of [accept, reject]) button.ariaDescription = description;
  accept.dataset['blocked'] = String(hunk.applyBlocked === true);
  accept.addEventListener('click', (event) => decide(view, event, () => acceptReviewHunk(view, id)));
  reject.addEventListener('click', (event) => decide(view, event, () => rejectReviewHunk(view, id)));
  disableWhatCannotBe(view, accept);
  reject.disabled = isHeld(view);

  const actions = drawnElement('span', 'qv-diff-actions');
  if (withGroupTitle && reviewGroup) {
    const { kind, title } = reviewGroup;
    actions.append(drawnElement('span', `qv-diff-group-label qv-diff-group-label--${kind}`, title));
  }
  actions.append(accept, reject);
  const bar = drawnElement('span', 'qv-diff-widget', actions);
  Object.assign(bar.dataset, { reviewActions: 'true', hunkId: id, reviewGroupId: decisionKey(hunk) });
  bar.addEventListener('keydown', (event) => {
    // Whoever came here by accident writes on where the caret is.
    if (event.key.length === 1 && event.key !== ' ' && !hasCommandModifier(event)) view.focus();
  });
  return bar;
}

/** Asks anew which changes can be accepted, after the note was locked or opened for writing. */
export function refreshAcceptButtons(view: EditorView): void {
  for (const button of view.dom.querySelectorAll<HTMLButtonElement>(`.${ACCEPT}`)) disableWhatCannotBe(view, button);
}

/** Leads from the caret to the next change that can be decided on, and from the last one to the first. */
export function toNextDecision(view: EditorView): boolean {
  const buttons = enabledButtons(view, ACCEPT);
  const caret = getSelection()?.focusNode;
  const next = buttons.find((button) => caret && isBehind(caret, button)) ?? buttons[0];
  if (!next) return false;
  // A selection is drawn anew when the editor loses the focus, and the button with it.
  const { selection, tr } = view.state;
  if (!selection.empty) view.dispatch(tr.setSelection(Selection.near(selection.$head)));
  next.focus();
  return true;
}

function decisionButton({ conflict }: ReviewHunk, label: string, icon: 'check' | 'close', className: string) {
  const button = drawnElement('button', `qv-diff-btn ${className}`);
  button.type = 'button';
  button.title = label;
  button.ariaLabel = label;
  if (conflict) {
    button.classList.add('qv-diff-btn--choice');
    button.textContent = label;
  } else {
    const drawn = drawnElement('span', '');
    drawn.ariaHidden = 'true';
    showIcon(drawn, icon);
    button.append(drawn);
  }
  // The caret stays where it is.
  button.addEventListener('mousedown', (event) => {
    event.preventDefault();
    event.stopPropagation();
  });
  return button;
}

function decide(view: EditorView, { detail, currentTarget, pointerType }: PointerEvent, act: () => unknown): void {
  // Only a click that comes from the keyboard or an assistive technology has none.
  const isByKey = detail === 0 && currentTarget instanceof HTMLElement;
  if (!isByKey) {
    act();
    // The next undo is meant for the note, and not for the line in which the person asked for the change. Under a finger the keyboard
    // would open.
    if (pointerType === 'mouse' && !view.hasFocus()) view.focus();
    return;
  }
  const kind = currentTarget.classList.contains(ACCEPT) ? ACCEPT : REJECT;
  const place = enabledButtons(view, kind).findIndex((button) => button === currentTarget);
  act();
  if (currentTarget.isConnected) return;
  const left = enabledButtons(view, kind);
  const next = left[place] ?? left.at(-1);
  if (next) next.focus();
  else view.focus();
}

function enabledButtons({ dom }: EditorView, kind: string): HTMLButtonElement[] {
  return [...dom.querySelectorAll<HTMLButtonElement>(`.${kind}:enabled`)];
}

function isBehind(place: Node, element: Element): boolean {
  return (place.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}

function disableWhatCannotBe(view: EditorView, accept: HTMLButtonElement): void {
  const canNever = !view.editable || accept.dataset['blocked'] === 'true';
  if (canNever) accept.dataset['qvBaseDisabled'] = 'true';
  else delete accept.dataset['qvBaseDisabled'];
  accept.disabled = canNever || isHeld(view);
}

function isHeld(view: EditorView): boolean {
  return heldApply(view) !== undefined;
}
