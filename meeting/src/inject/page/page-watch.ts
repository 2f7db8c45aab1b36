/** Reports soon after the page has changed in a way that matters; what else changes waits for the regular report. */
import { isInsideCall, somethingMoved } from './call-buttons';
import { report } from './report';

const DELAY_MS = 400;

let isDue = false;

export function watchPage(): void {
  if (document.body) observe();
  else document.addEventListener('DOMContentLoaded', observe, { once: true });
}

function observe(): void {
  new MutationObserver(changed).observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['aria-label', 'aria-pressed', 'data-is-muted', 'hidden'],
  });
}

/** The first change starts the wait and later ones fall into it: a page that never rests is still reported. */
function changed(): void {
  if (isDue) return;
  isDue = true;
  setTimeout(() => {
    isDue = false;
    if (!isInsideCall() || somethingMoved()) report(false);
  }, DELAY_MS);
}
