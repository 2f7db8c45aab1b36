/**
 * Tables of office documents stand in a note as one block of HTML, because Markdown knows neither merged cells nor widths.
 * Here that block becomes a table again. One that holds more than such a table stays HTML.
 */
import { parseHtml, stylesOf } from '@/text/note-text/parse-html';
import { annotateConventions } from '../../markdown/syntax/conventions';
import { coverSource, htmlValueOf, type SyntaxNode, syntaxTransform } from '../../markdown/syntax/syntax-tree';
import { isOfficeAddress, isOfficeComment, withEmptyParagraph } from '../office-anchor';
import { fillColumnWidths, gridWidths, isGridAddress, statedWidths, type WidthSpec } from './column-widths';

/**
 * A note whose source lacks this prefix is left alone before any HTML is parsed, and that includes
 * the width pass for flagged tables.
 */
export const officeTablesTransform = syntaxTransform('qvOfficeTables', (tree, source) => {
  if (source.includes('quenvarlis-office:')) readTables(tree);
});

/**
 * Replaces children in place. A block that became a table isn't searched further, while other
 * nodes are walked down, so HTML inside a quote or a list is found as well.
 */
function readTables(node: SyntaxNode): void {
  node.children = node.children?.map((child) => {
    const html = htmlValueOf(child);
    const table = html === null ? null : officeTableFromHtml(html);
    if (table) coverSource([table], child, child);
    else readTables(child);
    // Tests the old child and not the new table: a table built from HTML already got its widths in
    // officeTableFromHtml, so this serves flagged table nodes that stood in the tree before.
    if (child.type === 'table' && child['officeSourceTable'] === true) fillColumnWidths(child);
    return table ?? child;
  });
}

const OFFICE_MARK = /quenvarlis-office:(?:p|end):\d/i;

/** Null for other HTML. */
export function officeTableFromHtml(html: string): SyntaxNode | null {
  if (!/<table/i.test(html) || !OFFICE_MARK.test(html)) return null;
  const body = parseHtml(html);
  // The search also finds tables nested in a cell, so such a block counts as more than one table
  // and stays HTML, as does a table without rows.
  const [table, ...others] = body.querySelectorAll('table');
  if (!table || others.length > 0 || table.rows.length === 0) return null;
  // A browser moves what stands between the cells in front of the table.
  const grids = [...body.querySelectorAll('a[href]')].filter((link) => isGridAddress(link.getAttribute('href')));
  // These links must go before holdsMoreThanCells looks, since it takes a link outside of the
  // cells for content and would keep the block as HTML.
  for (const link of grids) link.remove();
  if (holdsMoreThanCells(body)) return null;

  const rows = Array.from(table.rows, (row, index) => rowOf(row, table.rows.length - index));
  const node: SyntaxNode = { type: 'table', officeSourceTable: true, align: [], children: rows };
  annotateConventions(node, '');
  const grid = grids.length === 1 ? gridWidths(grids[0]?.getAttribute('href') ?? '') : null;
  fillColumnWidths(node, [grid, widthsOfColumns(table)]);
  return node;
}

/** Whether a table has text, links or pictures outside of its cells, which would be lost. */
function holdsMoreThanCells(body: HTMLElement): boolean {
  // Works on a copy, because rowOf still needs the cells of the original. A caption's text or a
  // picture beside the cells is enough to answer true.
  const rest = body.cloneNode(true) as HTMLElement;
  for (const cell of rest.querySelectorAll('td, th')) cell.remove();
  return rest.textContent.trim() !== '' || rest.querySelector('a, img') !== null;
}

function widthsOfColumns(table: HTMLTableElement): WidthSpec | null {
  const columns = table.querySelectorAll<HTMLTableColElement>(':scope > colgroup > col');
  return statedWidths(
    Array.from(columns).flatMap((column) => {
      const width = stylesOf(column).get('width') ?? column.getAttribute('width') ?? '';
      // A col that spans several columns states its width for each: span 3 with 40px gives three
      // entries, so the widths after it keep their column positions.
      return Array.from({ length: column.span }, () => width);
    }),
  );
}

function rowOf(row: HTMLTableRowElement, rowsLeft: number): SyntaxNode {
  const cells = Array.from(row.cells);
  // The length check is needed because every() is true for an empty list. One td makes the whole
  // row an ordinary one, its th cells included.
  const isHeader = cells.length > 0 && cells.every(({ localName }) => localName === 'th');
  // A rowspan of 0 counts as 1, and one that reaches past the last row is cut: 5 in the second of
  // three rows has rowsLeft 2 and becomes 2.
  return {
    type: 'tableRow',
    isHeader,
    children: cells.map((cell) => ({
      type: 'tableCell',
      isHeader,
      officeAlign: alignmentOf(cell),
      colspan: cell.colSpan,
      rowspan: Math.min(cell.rowSpan || 1, rowsLeft),
      children: paragraphsOf(cell),
    })),
  };
}

const ALIGNMENTS: ReadonlySet<string | null | undefined> = new Set(['left', 'center', 'right', 'justify']);

function alignmentOf(cell: HTMLElement): string | null {
  const inner = cell.querySelector(':scope > div[data-align], :scope > p > div[data-align]');
  // The first source that states anything decides, even with a word outside ALIGNMENTS:
  // text-align:start gives null although align says center.
  const stated = stylesOf(cell).get('text-align') ?? cell.getAttribute('align') ?? inner?.getAttribute('data-align');
  return ALIGNMENTS.has(stated) ? (stated ?? null) : null;
}

// The text of a cell

const PARAGRAPHS = 'p, li, h1, h2, h3, h4, h5, h6, pre';
const CONTAINERS = 'div, ul, ol, blockquote, section';

/** The paragraphs of a cell with a break between two; breaks inside of one are marked. */
function paragraphsOf(cell: HTMLElement): SyntaxNode[] {
  const paragraphs: SyntaxNode[][] = [];
  // The open paragraph of text that stands directly in a cell or container. Null means that the
  // next piece starts a new one, so a container parts what is before, in and after it.
  let loose: SyntaxNode[] | null = null;
  const read = (parent: Element) => {
    for (const child of parent.childNodes) {
      const isElement = child instanceof Element;
      if (isElement && child.matches(CONTAINERS)) {
        loose = null;
        read(child);
        loose = null;
      } else if (isElement && child.matches(PARAGRAPHS)) {
        loose = null;
        const inside = inlineOf(child.childNodes);
        paragraphs.push(inside.map((node) => (node.type === 'break' ? { ...node, officeInlineBreak: true } : node)));
      } else if (isElement || loose || child.textContent?.trim()) {
        for (const node of inlineOf([child])) {
          // A break closes the open paragraph, and one that finds none open first adds an empty
          // one: a, br, br, b gives the paragraphs a, an empty one and b.
          if (!loose) paragraphs.push((loose = []));
          if (node.type === 'break') loose = null;
          else loose.push(node);
        }
      }
    }
  };
  read(cell);
  return paragraphs.flatMap((nodes, index) => [
    ...(index > 0 ? [{ type: 'break' }] : []),
    ...withEmptyParagraph(nodes),
  ]);
}

function inlineOf(nodes: Iterable<Node>): SyntaxNode[] {
  return Array.from(nodes).flatMap((node) => {
    if (node instanceof Element) return elementToMarkdown(node as HTMLElement);
    if (node instanceof Comment) {
      const html = `<!--${node.data}-->`;
      return isOfficeComment(html) ? [{ type: 'qvOfficeAnchor', value: html }] : [];
    }
    // Folds a line break with the blanks around it into one space. The lookbehind lets a match
    // begin only at the start of a run of blanks, so a long run isn't scanned again from each of
    // its positions.
    const value = (node.textContent ?? '').replace(/(?<!\s)\s*[\r\n]\s*/g, ' ');
    return value ? [{ type: 'text', value }] : [];
  });
}

/** As Markdown's own parser names them. */
const FORMATS: Readonly<Record<string, Omit<SyntaxNode, 'children'>>> = {
  strong: { type: 'strong', marker: '*' },
  b: { type: 'strong', marker: '*' },
  em: { type: 'emphasis', marker: '*' },
  i: { type: 'emphasis', marker: '*' },
  del: { type: 'delete' },
  s: { type: 'delete' },
  strike: { type: 'delete' },
  u: { type: 'qvInlineHtml', markName: 'underline', attrs: {} },
  sub: { type: 'qvInlineHtml', markName: 'subscript', attrs: {} },
  sup: { type: 'qvInlineHtml', markName: 'superscript', attrs: {} },
};

/** The outermost first. */
const STYLES = [
  ['color', 'textColor', 'color'],
  ['background-color', 'highlight', 'color'],
  ['font-family', 'fontFamily', 'value'],
  ['font-size', 'fontSize', 'value'],
] as const;

function elementToMarkdown(element: HTMLElement): SyntaxNode[] {
  const { localName: name } = element;
  const url = element.getAttribute(name === 'img' ? 'src' : 'href');
  const title = element.getAttribute('title');
  if (name === 'br' || name === 'hr') return [{ type: 'break' }];
  if (name === 'code') return [{ type: 'inlineCode', value: element.textContent }];
  if (name === 'img') return url ? [{ type: 'image', url, alt: element.getAttribute('alt') ?? '', title }] : [];
  if (name === 'a' && isOfficeAddress(url)) return [{ type: 'qvOfficeAnchor', value: url }];

  const children = inlineOf(element.childNodes);
  if (name === 'a') return url ? [{ type: 'link', url, title, children }] : children;
  // Without hasOwn, a tag named like a member of Object.prototype, such as constructor, would find
  // that member here.
  const format = Object.hasOwn(FORMATS, name) ? FORMATS[name] : undefined;
  if (format) return [{ ...format, children } as SyntaxNode];
  const styles = stylesOf(element);
  if (name === 'mark') {
    const attrs = { color: styles.get('background-color') ?? null };
    return [{ type: 'qvInlineHtml', markName: 'highlight', attrs, children }];
  }
  if (name !== 'span') return children;
  // Wraps from the last entry to the first, so color ends up outside: a span with color and
  // font-size gives textColor around fontSize.
  return STYLES.reduceRight((inside: SyntaxNode[], [property, markName, attribute]) => {
    const value = styles.get(property);
    return value ? [{ type: 'qvInlineHtml', markName, attrs: { [attribute]: value }, children: inside }] : inside;
  }, children);
}
