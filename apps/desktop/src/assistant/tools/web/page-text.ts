/** What a page of the web says, without its code, and the pictures that it shows. */

export interface FetchedPage {
  readonly finalUrl: string;
  readonly status: number;
  readonly contentType: string | null;
  readonly raw: string;
  readonly truncatedByBytes: boolean;
}

interface PageImage {
  readonly src: string;
  readonly alt: string;
}

/** Throws for what is neither a page nor a text. */
export function webFetchResult(
  url: URL,
  page: FetchedPage,
  maxChars: number,
  onRead?: (text: string, links: readonly string[]) => void,
) {
  const { finalUrl, status, contentType, truncatedByBytes } = page;
  const { title, text: whole, images, links } = readPage(page);
  onRead?.(whole, [page.finalUrl, ...images.map(({ src }) => src), ...links]);
  const text = whole.slice(0, maxChars);
  return {
    url: url.href,
    finalUrl,
    status,
    contentType,
    title,
    text,
    chars: text.length,
    truncated: truncatedByBytes || whole.length > maxChars,
    retrievedAt: new Date().toISOString(),
    images,
  };
}

function readPage({ raw, contentType, finalUrl }: FetchedPage) {
  const type = (contentType ?? '').split(';', 1)[0]?.trim().toLowerCase() ?? '';
  if (['', 'text/html', 'application/xhtml+xml'].includes(type)) return readHtml(raw, finalUrl);
  if (/^text\/|^application\/json$|\+json$/.test(type)) {
    return { title: null, text: normalizeFetchedText(raw), images: [], links: [] };
  }
  throw new Error(`web.fetch cannot extract "${type}" content; use a document reader for attachments.`);
}

const BLOCKS =
  'p, div, h1, h2, h3, h4, h5, h6, li, dt, dd, td, th, pre, blockquote, section, article, header, footer, br';

function readHtml(raw: string, finalUrl: string) {
  const page = new DOMParser().parseFromString(raw, 'text/html');
  for (const unread of page.querySelectorAll('script, style, noscript, template, svg')) unread.remove();
  // Many pages come without a blank between two paragraphs.
  for (const block of page.querySelectorAll(BLOCKS)) block.append('\n');
  const text = (page.body ?? page.documentElement).textContent ?? '';
  return {
    title: page.querySelector('title')?.textContent?.trim() || null,
    text: normalizeFetchedText(text),
    images: pageImages(page, finalUrl),
    links: pageLinks(page, finalUrl),
  };
}

function normalizeFetchedText(text: string): string {
  return text
    .replace(/(?<![ \t\f\v])[ \t\f\v]+(?=\n)/g, '')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/(?<![ \t])[ \t]+\s/g, ' ')
    .trim();
}

function baseOf(page: Document, finalUrl: string): string {
  const href = page.querySelector('base[href]')?.getAttribute('href') ?? '';
  return URL.canParse(href, finalUrl) ? new URL(href, finalUrl).href : finalUrl;
}

function pageLinks(page: Document, finalUrl: string): string[] {
  const base = baseOf(page, finalUrl);
  const written = Array.from(page.querySelectorAll('a[href]'), (link) => link.getAttribute('href') ?? '');
  const links = written.filter((href) => URL.canParse(href, base)).map((href) => new URL(href, base).href);
  return links.filter((href) => /^https?:/.test(href));
}

// Pictures

const MOST_IMAGES = 10;

function pageImages(page: Document, finalUrl: string): PageImage[] {
  const base = baseOf(page, finalUrl);
  const cover = usableImage(metaOf(page, 'og:image', 'property', 'name'), base);
  const found = new Map<string, string>();
  if (cover !== null) {
    found.set(cover, metaOf(page, 'og:image:alt', 'property', 'name') || metaOf(page, 'og:title', 'property'));
  }
  const most = found.size + MOST_IMAGES;
  for (const image of page.querySelectorAll('img')) {
    if (found.size === most) break;
    if (isPoint(image)) continue;
    const sources = [
      largestOf(image.getAttribute('srcset')),
      image.getAttribute('data-src'),
      image.getAttribute('src'),
    ];
    const src = sources.map((source) => usableImage(source, base)).find((source) => source !== null);
    if (src && !found.has(src)) found.set(src, image.getAttribute('alt') ?? '');
  }
  return Array.from(found, ([src, alt]) => ({ src, alt: alt.replace(/\s+/g, ' ').trim().slice(0, 200) }));
}

function metaOf(page: Document, name: string, ...attributes: readonly string[]): string {
  const selector = attributes.map((attribute) => `meta[${attribute}="${name}"]`).join(',');
  return page.querySelector(selector)?.getAttribute('content') ?? '';
}

/** Whether a picture is a mere point, as pages use to count readers. */
function isPoint(image: Element): boolean {
  return ['width', 'height'].some((side) => {
    const written = image.getAttribute(side)?.trim();
    return written ? Number(written) <= 1 : false;
  });
}

const LONGEST_ADDRESS = 2_048;

function usableImage(source: string | null, base: string): string | null {
  const written = source?.trim();
  if (!written || !URL.canParse(written, base)) return null;
  const { href, protocol, username, password } = new URL(written, base);
  const isUsable = protocol === 'https:' && username === '' && password === '' && href.length <= LONGEST_ADDRESS;
  return isUsable ? href : null;
}

/** Each candidate is an address and its size, such as "2x" or "800w". */
function largestOf(srcset: string | null): string | null {
  let largest: { readonly url: string; readonly size: number } | null = null;
  for (const candidate of srcset?.split(/,\s+/) ?? []) {
    const [url = '', descriptor = ''] = candidate.trim().split(/\s+/);
    const size = Number.parseFloat(descriptor) || 1;
    if (url !== '' && size > (largest?.size ?? 0)) largest = { url, size };
  }
  return largest?.url ?? null;
}
