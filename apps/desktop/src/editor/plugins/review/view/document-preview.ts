/**
 * The whole note as it is and as it is proposed, in place of the note itself: for changes that can't be shown word by word.
 * It stands in the editor, but nothing of it belongs to the note.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { hashText36 } from '@/domain/text-hash';
import { markChangedBlocks } from '../changed-blocks';
import { drawnElement } from '../../drawn-element';
import { reviewColumn } from './review-column';
import { refreshDocumentPreview } from '../preview/preview-focus';
import { registerDocumentPreview } from '../preview/preview-registry';
import { installKeptSelectionHandlers } from '../preview/preview-selection';
import { renderMarkdown } from './rendered-text';
import type { AssistantDiffState, ReviewProposal, ReviewViewMode } from '../review-model';

type Shown = Pick<AssistantDiffState, 'labels' | 'viewMode'>;

export function documentPreview(view: EditorView, review: ReviewProposal, { labels, viewMode }: Shown): HTMLElement {
  const { original, proposed } = textsOf(review);
  const before = readingText(view, original, labels.noText, labels.originalDocument);
  const after = readingText(view, proposed, labels.noText, labels.proposedDocument);
  after.classList.add('qv-diff-clean-result');
  if (viewMode !== 'result') markChangedBlocks(before, after);

  const layout = drawnElement(
    'div',
    `qv-diff-document-layout ${viewMode === 'compare' ? 'qv-diff-document-columns' : 'qv-diff-document-unified'}`,
    reviewColumn('before', labels.before, before),
    reviewColumn('after', labels.after, after),
  );
  const preview = drawnElement('section', `qv-diff-document-preview qv-diff-document-preview--${viewMode}`, layout);
  preview.dataset['reviewSelectable'] = 'true';
  // Takes the keys that would otherwise be written into the hidden note.
  preview.tabIndex = -1;
  preview.ariaLabel = labels.wholeProposal;
  preview.ariaDescription = labels.previewKeys;
  // The browser would open a dropped file in place of the page.
  for (const type of ['dragover', 'drop']) preview.addEventListener(type, (event) => event.preventDefault());
  installKeptSelectionHandlers(preview);
  registerDocumentPreview(preview);
  refreshDocumentPreview(preview);
  return preview;
}

/** Stays the same as long as the preview would look the same. */
export function documentPreviewKey(review: ReviewProposal, viewMode: ReviewViewMode): string {
  const { original, proposed } = textsOf(review);
  const names = [viewMode, original.length, proposed.length, hashText36(original), hashText36(proposed)];
  return `qv-diff-document-preview:${names.join(':')}`;
}

function textsOf({ originalMarkdown, originalText, proposedMarkdown, proposedText }: ReviewProposal) {
  return { original: originalMarkdown ?? originalText, proposed: proposedMarkdown ?? proposedText };
}

function readingText(view: EditorView, text: string, noText: string, label: string): HTMLElement {
  const rich = renderMarkdown(view, text);
  const element = drawnElement('div', 'qv-diff-review-text', rich ?? (text.trim() || noText));
  if (rich) element.classList.add('qv-diff-review-text--rich');
  element.role = 'document';
  element.ariaLabel = label;
  return element;
}
