/** How wide the text of a note is set, on screen and on paper. */

export type PageWidth = 'narrow' | 'wide' | 'full';

export const DEFAULT_PAGE_WIDTH: PageWidth = 'narrow';

/** Names the meta element in which a printable page says its width. For the screen that prints a note. */
export const PAGE_WIDTH_KEY = 'qv-page-width';

export function normalizePageWidth(value: unknown): PageWidth {
  return value === 'wide' || value === 'full' ? value : DEFAULT_PAGE_WIDTH;
}

const SIDE_MARGINS_MM: Readonly<Record<PageWidth, number>> = { narrow: 15, wide: 9, full: 4.5 };

/** The margins and the column of a printed page. For the screen that prints a note. */
export function printPageCss(width: PageWidth): string {
  const column = width === 'narrow' ? '180mm' : 'none';
  return (
    `@page{margin:14mm ${SIDE_MARGINS_MM[width]}mm 16mm}` +
    `body{max-width:${column};margin:0 auto;padding:0;overflow-wrap:anywhere}`
  );
}
