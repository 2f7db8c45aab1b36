/**
 * Stands beside a note while changes are proposed for it, and decides on all of them. Where the whole note is shown as it would be, no
 * button stands in it, and this is the only place to accept it.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { useT } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { acceptReview, clearReview } from '../landing/apply-review';
import { applyFailed, reviewHeld } from '../review-events';
import { heldApply } from '../review-hold';
import { type ReviewViewMode, withReviewMeta } from '../review-model';
import { summaryOf, viewSummaryChanged } from '../summary/published-summary';
import '../view/translated-labels';
import './ReviewPanel.css';

const MODES = {
  inline: 'editor.review.showInNote',
  document: 'editor.review.showDocument',
  compare: 'editor.review.showCompare',
  result: 'editor.review.showResult',
} as const satisfies Record<ReviewViewMode, string>;

interface ReviewPanelProps {
  /** Null until the note is open. */
  readonly view: EditorView | null;
}

export function ReviewPanel({ view }: ReviewPanelProps) {
  const summary = useSyncExternalStore(viewSummaryChanged.listen, () => summaryOf(view));
  return view && summary.pending > 0 ? <PendingReview view={view} /> : null;
}

function PendingReview({ view }: { readonly view: EditorView }) {
  const t = useT();
  const { pending, viewMode, applicable = 0 } = useSyncExternalStore(viewSummaryChanged.listen, () => summaryOf(view));
  const isHeld = useSyncExternalStore(reviewHeld.listen, () => heldApply(view) !== undefined);
  const [hasFailed, setFailed] = useState(false);
  const panel = useRef<HTMLElement>(null);
  useLayoutEffect(() => makeRoomFor(panel.current), []);
  useEffect(() => applyFailed.listen((failure) => failure.view === view && setFailed(true)), [view]);
  const decide = (act: () => unknown) => {
    setFailed(false);
    act();
    // The button that had the focus may be gone.
    if (summaryOf(view).pending === 0) view.focus();
  };
  const modes = Object.entries(MODES).map(([value, label]) => ({ value: value as ReviewViewMode, label: t(label) }));
  const show = (mode: ReviewViewMode) => view.dispatch(withReviewMeta(view.state.tr, { kind: 'set-view-mode', mode }));
  return (
    <section ref={panel} className="qv-review-panel" aria-label={t('editor.review.panel')}>
      <p role="status">{t('editor.review.pending', { n: pending })}</p>
      <Button size="sm" disabled={isHeld || applicable === 0} onClick={() => decide(() => acceptReview(view))}>
        {t('editor.review.acceptAll')}
      </Button>
      <Button
        size="sm"
        variant="outline"
        disabled={isHeld}
        onClick={() => decide(() => clearReview(view, { explicit: true }))}
      >
        {t('editor.review.rejectAll')}
      </Button>
      <SegmentedControl
        label={t('editor.review.shownAs')}
        labels="all"
        size="sm"
        items={modes}
        value={viewMode}
        onChange={show}
      />
      {hasFailed && <p role="alert">{t('editor.review.notApplied')}</p>}
    </section>
  );
}

/** Lets the bar of the note below stay in sight under the panel, however high that is. */
function makeRoomFor(panel: HTMLElement | null): (() => void) | undefined {
  const around = panel?.parentElement;
  if (!panel || !around) return undefined;
  const measure = () => around.style.setProperty('--review-panel', `${panel.offsetHeight}px`);
  measure();
  const observer = new ResizeObserver(measure);
  observer.observe(panel);
  return () => {
    observer.disconnect();
    around.style.removeProperty('--review-panel');
  };
}
