/** Finding in a preview of the whole note. Its matches are marked in the preview alone. */
import { foldedSubstringMatches } from '@/text/note-text/case-insensitive-ranges';
import { textNodes, unwrap, wrapText } from './marked-text';
import { centerInPreview } from './preview-focus';

const CURRENT = 'qv-ws-current';
const HIT = 'mark[data-review-search-hit]';

/** Marks the matches anew and answers them in order; without a query there are none. */
export function searchDocumentPreview(root: Element, query: string): Element[] {
  for (const hit of root.querySelectorAll(HIT)) unwrap(hit);
  const wanted = query.trim();
  if (wanted === '') return [];
  for (const text of textNodes(root)) {
    // From the last to the first: a mark parts the text behind it.
    for (const match of foldedSubstringMatches(text.data, wanted).toReversed()) {
      const mark = document.createElement('mark');
      mark.className = 'qv-ws-match';
      mark.dataset['reviewSearchHit'] = 'true';
      wrapText(text, match, mark);
    }
  }
  const hits = previewSearchHits(root);
  hits[0]?.classList.add(CURRENT);
  return hits;
}

/** The marked matches of a search in the preview. */
export function previewSearchHits(root: Element): Element[] {
  return [...root.querySelectorAll(HIT)];
}

export function selectPreviewSearchHit(hits: readonly Element[], index: number): Element | null {
  const current = hits[index] ?? null;
  for (const hit of hits) hit.classList.toggle(CURRENT, hit === current);
  if (current) centerInPreview(current);
  return current;
}
