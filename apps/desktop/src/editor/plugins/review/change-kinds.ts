/** Tells edits of the text from changes of what is shown around it: these leave a review as it is. */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { AttrStep, ReplaceAroundStep, type Step } from '@milkdown/kit/prose/transform';
import type { NodeName } from '@/text/note-schema/note-types';
import { FOLD_ATTRIBUTES } from '../../document/changed-ranges';
import { originOf } from '../../document/edit-origin';
import { TextPrefsStep } from '../../document/text-prefs-step';
import { reviewMetaOf } from './review-model';

const IMAGES: ReadonlySet<string> = new Set<NodeName>(['image']);
const IMAGES_AND_TURNS: ReadonlySet<string> = new Set<NodeName>(['image', 'transcription_block', 'transcript_turn']);

/** A fold opened so that a change can be seen. */
export function isFoldReveal(transaction: Transaction): boolean {
  return [transaction, originOf(transaction)].some((each) => reviewMetaOf(each)?.kind === 'reveal-fold');
}

/** A picture has another size, or a heading is folded. */
export function changesOnlyPictures(transaction: Transaction): boolean {
  return changesOnlyAttributes(transaction, IMAGES);
}

/** The same, or what is known about a transcript is new. */
export function changesOnlyLooks(transaction: Transaction): boolean {
  return changesOnlyAttributes(transaction, IMAGES_AND_TURNS);
}

function changesOnlyAttributes({ steps, docs }: Transaction, types: ReadonlySet<string>): boolean {
  return steps.length > 0 && steps.every((step, index) => docs[index] && isAttributeStep(step, docs[index], types));
}

function isAttributeStep(step: Step, document: Node, types: ReadonlySet<string>): boolean {
  if (step instanceof AttrStep) {
    return FOLD_ATTRIBUTES.has(step.attr) || types.has(document.nodeAt(step.pos)?.type.name ?? '');
  }
  if (step instanceof TextPrefsStep) return true;
  if (!(step instanceof ReplaceAroundStep)) return false;
  const { from, to, gapFrom, gapTo, insert, slice } = step;
  const node = document.nodeAt(from);
  const isRewrapped = gapFrom === from + 1 && gapTo === to - 1 && insert === 1 && slice.content.childCount === 1;
  const isSameNode = node?.type === slice.content.firstChild?.type && node?.nodeSize === to - from;
  return isRewrapped && isSameNode && types.has(node?.type.name ?? '');
}
