/**
 * The card that shows where a web link leads while the mouse rests on it. The host reads the page behind the link; without a host
 * the card says its address. It is loaded with the first link that somebody rests on.
 */
import { fieldsOf, nonEmptyTextOr, trimmedText } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { viewportSize } from '@/ui/floating/page-size';
import { placeFloatingPanel } from '@/ui/floating/place';
import './link-preview-card.css';

/**
 * One card serves link after link, so a new `show` replaces what the last one drew.
 */
export interface LinkHoverPreview {
  show(link: HTMLAnchorElement): void;
  /** Leaves the time to move from the link onto the card. */
  scheduleHide(): void;
  /**
   * Also keeps answers that are still on their way from drawing.
   */
  destroy(): void;
}

/**
 * Counted from the latest `scheduleHide`, since each call starts the wait anew.
 */
const HIDE_DELAY_MS = 160;

/** `open` gets the address when somebody clicks on the card. */
export function createLinkHoverPreview(open: (address: string) => void): LinkHoverPreview {
  const card = createLinkPreviewCard(open);
  let hiding = 0;
  /** The links shown so far: only the last one may draw its page. */
  let shown = 0;

  // Calls off a pending hide. Without it the timer of the link just left could hide the card while
  // the mouse is on it, or while it already shows the next link.
  const keep = () => clearTimeout(hiding);
  const scheduleHide = () => {
    keep();
    hiding = window.setTimeout(() => (card.el.hidden = true), HIDE_DELAY_MS);
  };
  card.el.hidden = true;
  card.el.addEventListener('pointerenter', keep);
  card.el.addEventListener('pointerleave', scheduleHide);
  document.body.append(card.el);

  // Draws in up to three steps: the address at once, the page when the host has read it, and the
  // picture if the host said that it comes later. If a step fails, the card keeps what was drawn
  // last.
  const show = async (link: HTMLAnchorElement) => {
    const address = link.getAttribute('href') ?? '';
    keep();
    shown += 1;
    // If one link gets number 1 and the next gets 2 while the first page is still being read, the
    // first answer finds `shown` at 2 and is dropped.
    const request = shown;
    const draw = (render: () => void) => {
      if (request !== shown) return;
      render();
      // Each step can change the card's size, so it is placed again.
      placeAt(card.el, link);
    };
    // This has to come before the first `draw`: a card that isn't displayed measures 0 by 0, and
    // `placeAt` would work with that size.
    card.el.hidden = false;
    draw(() => card.renderLoading(address));
    try {
      const { fetchLinkPreview, fetchLinkPreviewImage } = getDesktopBridge() ?? {};
      if (!fetchLinkPreview) return;
      const page = readPage(await fetchLinkPreview(address), address);
      draw(() => card.renderData(page));
      // Once another link is shown, the picture isn't even asked for.
      if (!page.imagePending || request !== shown) return;
      const image = trimmedText(await fetchLinkPreviewImage?.(page.url));
      if (image) draw(() => card.renderImage(image));
    } catch (failure) {
      reportError('editor.link.preview', failure);
    }
  };
  return {
    show: (link) => void show(link),
    scheduleHide,
    destroy: () => {
      keep();
      // No open request has this number, so a late answer can't draw on the removed card.
      shown += 1;
      card.el.remove();
    },
  };
}

const GAP = 6;

function placeAt(card: HTMLElement, link: Element): void {
  const size = { width: card.offsetWidth, height: card.offsetHeight };
  const { left, top } = placeFloatingPanel(link.getBoundingClientRect(), size, viewportSize(), { gap: GAP });
  card.style.left = `${Math.round(left)}px`;
  card.style.top = `${Math.round(top)}px`;
}

/** The page behind a link, as far as the host could read it. */
interface LinkPreviewData {
  /**
   * Where a click on the card leads: the address that the host names, or else the link's own.
   */
  readonly url: string;
  readonly title: string;
  readonly description: string;
  readonly siteName: string;
  readonly image: string;
  /** The picture comes later. */
  readonly imagePending: boolean;
}

function readPage(answer: unknown, address: string): LinkPreviewData {
  const { url, title, description, siteName, image, imagePending } = fieldsOf(answer);
  const place = nonEmptyTextOr(url, address);
  return {
    url: place,
    title: trimmedText(title) || hostLabel(place),
    description: trimmedText(description),
    siteName: trimmedText(siteName) || hostLabel(place),
    image: trimmedText(image),
    imagePending: imagePending === true,
  };
}

function hostLabel(address: string): string {
  return URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : address;
}

export function createLinkPreviewCard(open: (address: string) => void) {
  const el = document.createElement('div');
  el.className = 'qv-link-preview';
  el.dataset['testid'] = 'editor-link-preview';
  const image = document.createElement('img');
  image.alt = '';
  image.dataset['testid'] = 'editor-link-preview-image';
  const [title, description, site] = [line('title'), line('description'), line('site')];
  title.dataset['testid'] = 'editor-link-preview-title';
  el.append(image, title, description, site);

  // Set by each `renderData` and read at the time of the click, so one listener serves every page.
  // Until something is drawn it is empty and a click does nothing.
  let address = '';
  el.addEventListener('click', () => address && open(address));
  // A picture that can't be loaded leaves no broken sign; the next `renderImage` with a source
  // shows the element again.
  image.addEventListener('error', () => (image.hidden = true));

  const renderImage = (source: string) => {
    image.hidden = source === '';
    if (source) image.src = source;
  };
  const renderData = (page: LinkPreviewData) => {
    address = page.url;
    renderImage(page.image);
    write(title, page.title);
    write(description, page.description);
    write(site, page.siteName);
  };
  return {
    el,
    // Loading is a page of which only the address is known. Drawing it this way also clears the
    // texts and the picture of the link before.
    renderLoading: (url: string) =>
      renderData({ url, title: hostLabel(url), description: '', siteName: url, image: '', imagePending: false }),
    renderData,
    renderImage,
  };
}

function line(name: string): HTMLElement {
  const element = document.createElement('div');
  element.className = `qv-link-preview-${name}`;
  return element;
}

function write(element: HTMLElement, text: string): void {
  element.textContent = text;
  element.hidden = text === '';
}
