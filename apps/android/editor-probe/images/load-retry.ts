/** Says on each picture that could not be loaded what is wrong with it, and offers to load it again where that can help. */
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { translateNow } from '@/foundation/i18n/translate';

let retries = 0;

export function offerImageRetries(editor: HTMLElement): void {
  for (const type of ['error', 'load'] as const) {
    document.addEventListener(type, ({ target }) => showOutcome(editor, target, type), { capture: true });
  }
}

function showOutcome(editor: HTMLElement, image: EventTarget | null, outcome: 'error' | 'load'): void {
  if (!(image instanceof HTMLImageElement) || !editor.contains(image)) return;
  const container = image.closest('.qv-image-wrapper, .qv-attachment-ico') ?? image.parentElement;
  if (!container) return;
  container.querySelector(':scope > .qv-image-retry')?.remove();
  container.classList.toggle('qv-image-failed', outcome === 'error');
  if (outcome === 'error')
    container.append(isOutsideAccount(image.src) ? outsideNote() : retryButton(image, container));
}

function outsideNote(): HTMLElement {
  const note = document.createElement('span');
  note.className = 'qv-image-retry qv-image-outside';
  note.contentEditable = 'false';
  note.textContent = translateNow('editor.image.outside');
  return note;
}

function retryButton(image: HTMLImageElement, container: Element): HTMLElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'qv-image-retry';
  button.contentEditable = 'false';
  button.textContent = translateNow('editor.image.retry');
  button.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    button.remove();
    container.classList.remove('qv-image-failed');
    retries += 1;
    image.src = withRetry(image.getAttribute('src') ?? '', retries);
  });
  return button;
}

/**
 * Changes a picture's address for another try, or Chromium would remember the failure. One in the note's own text can't
 * be changed.
 */
function withRetry(src: string, retry: number): string {
  if (/^(?:data|blob):/i.test(src)) return src;
  const [, address = '', fragment = ''] = /^([^#]*)(.*)$/s.exec(src) ?? [];
  const bare = address.replace(/[?&]r=\d+$/, '');
  return `${bare}${bare.includes('?') ? '&' : '?'}r=${retry}${fragment}`;
}

/** The app fetches pictures from the web, but only those that the person stored. */
function isOutsideAccount(src: string): boolean {
  const media = parseUrl(src);
  if (media?.pathname !== '/media') return false;
  const file = parseUrl(media.searchParams.get('u') ?? '');
  const backend = parseUrl(backendDeploymentUrl() ?? '');
  // A build without a backend knows no host; there the path alone decides.
  const isStored = file?.protocol === 'https:' && file.pathname.startsWith('/api/storage/');
  return !isStored || (backend !== null && file.host !== backend.host);
}

function parseUrl(address: string): URL | null {
  return URL.canParse(address) ? new URL(address) : null;
}
