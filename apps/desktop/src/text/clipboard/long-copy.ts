/**
 * What other programs get of a long copy. Elements for all of it would take several times as long as the rest of a cut, so
 * ordinary blocks are written straight from the note, letter for letter as elements give them. The others still go that way.
 */
import { Fragment, type Mark, type Node } from '@milkdown/kit/prose/model';
import { hasFormulas } from '@/domain/table-formulas/calculate-table';
import {
  isList,
  isMark,
  isNode,
  isTableCell,
  type KnownNodeName,
  type MarkName,
  noteTypes,
} from '../note-schema/note-types';
import { escapeHtmlText } from '../note-text/text-to-html';
import { tableTexts } from '../tables/table-texts';
import { isSafeLink } from './clipboard-html';
import {
  elementToRtf,
  escapeRtf,
  htmlToRtf,
  innerListToRtf,
  itemToRtf,
  linkToRtf,
  rowToRtf,
  rtfDocument,
} from './clipboard-rtf';
import { blockText, itemText, markerText, rowText, textOf, tidyText } from './clipboard-text';

/** Less is written through elements in no time. */
const LONG_COPY = 20_000;

/** A longer copy has no RTF: word processors read its HTML, and the few programs that can't take its text. */
const LONGEST_RTF = 500_000;

export interface CopiedForms {
  readonly html: string;
  readonly text: string;
  readonly rtf: string;
}

export function isLongCopy(content: Fragment): boolean {
  return content.size >= LONG_COPY && content.content.every(({ type }) => type.isInGroup('block'));
}

/** `note` is the whole of which the content was copied, and `toElements` draws the blocks that aren't ordinary. */
export function writeLongCopy(content: Fragment, note: Node, toElements: (blocks: Fragment) => Element): CopiedForms {
  const others: Node[] = [];
  gatherOthers(content.content, new Set(note.children), others);
  const { blockquote } = noteTypes(note.type);
  // Each in a quote of its own, for some become several elements or none.
  const quotes = toElements(Fragment.from(others.map((block) => blockquote.create(null, block)))).children;
  const written = new Map<Node, CopiedForms>();
  others.forEach((block, index) => {
    const quote = quotes[index];
    if (!quote) return;
    const rtf = Array.from(quote.childNodes, htmlToRtf).join('');
    written.set(block, { html: quote.innerHTML, text: textOf(quote), rtf });
  });
  const { html, text, rtf } = joined(content.content.map((block) => writeBlock(block, written)));
  return { html, text: tidyText(text), rtf: content.size < LONGEST_RTF ? rtfDocument(elementToRtf('div', rtf)) : '' };
}

// Which blocks are ordinary

const TAGS: ReadonlyMap<string, string> = new Map<KnownNodeName, string>([
  ['paragraph', 'p'],
  ['blockquote', 'blockquote'],
  ['bullet_list', 'ul'],
  ['ordered_list', 'ol'],
  ['list_item', 'li'],
  ['table', 'table'],
  ['table_header_row', 'tr'],
  ['table_row', 'tr'],
  ['table_header', 'th'],
  ['table_cell', 'td'],
]);

const MARKS: ReadonlyMap<string, string> = new Map<MarkName, string>([
  ['emphasis', 'em'],
  ['strong', 'strong'],
  ['inlineCode', 'code'],
  ['strike_through', 'del style="text-decoration: line-through;"'],
]);

const ALIGNMENTS: ReadonlySet<unknown> = new Set(['left', 'center', 'right']);

/** Adds the outermost blocks that aren't ordinary. */
function gatherOthers(blocks: readonly Node[], ofNote: ReadonlySet<Node>, others: Node[]): void {
  for (const block of blocks) {
    if (!isOrdinary(block, ofNote)) others.push(block);
    else if (!block.isTextblock) gatherOthers(block.children, ofNote, others);
  }
}

/** Whatever the blocks inside are. */
function isOrdinary(block: Node, ofNote: ReadonlySet<Node>): boolean {
  if (isNode(block, 'paragraph') || isNode(block, 'heading')) {
    const { align, indent, spacing } = block.attrs;
    return !align && !indent && !spacing && hasOrdinaryText(block);
  }
  if (isList(block)) return hasOrdinaryItems(block);
  // What a part of a table shows may come from cells that weren't copied.
  if (isNode(block, 'table')) return ofNote.has(block) && !hasFormulas(tableTexts(block));
  if (isTableCell(block)) {
    const { colspan, rowspan, alignment } = block.attrs;
    return colspan === 1 && rowspan === 1 && ALIGNMENTS.has(alignment ?? 'left');
  }
  return TAGS.has(block.type.name);
}

/** How a list reads depends on those around it, so no other block may stand between them. */
function hasOrdinaryItems({ attrs, children }: Node): boolean {
  const isCounted = Number(attrs['order'] ?? 1) > 0;
  return (
    isCounted &&
    children.every((item) =>
      item.children.every((inner) => inner.isTextblock || (isList(inner) && hasOrdinaryItems(inner))),
    )
  );
}

function hasOrdinaryText({ children }: Pick<Node, 'children'>): boolean {
  return children.every((node, index) => {
    if (node.isText ? node.text?.includes('[[') : !isNode(node, 'hardbreak')) return false;
    const [outer] = node.marks;
    // Neighbours share the element of a format that both have.
    if (outer && children[index - 1]?.marks[0]?.eq(outer)) return false;
    return node.marks.every((mark) => MARKS.has(mark.type.name) || isPlainLink(mark));
  });
}

function isPlainLink(mark: Mark): boolean {
  if (!isMark(mark, 'link')) return false;
  const { href, title } = mark.attrs;
  return typeof href === 'string' && !title && isSafeLink(href) && !/[\s"<>]/.test(href);
}

// How they are written

/** A list knows in how many items it stands, and an item what stands before it. */
interface Surroundings {
  readonly depth: number;
  readonly marker: string;
}

const OUTERMOST: Surroundings = { depth: 0, marker: '' };

function writeBlock(block: Node, written: ReadonlyMap<Node, CopiedForms>, { depth, marker } = OUTERMOST): CopiedForms {
  const other = written.get(block);
  if (other) return other;
  const inside = block.isTextblock
    ? block.children.map(writeInline)
    : block.children.map((inner, index) => writeBlock(inner, written, surroundingsIn(block, inner, index, depth)));
  const { html, text, rtf } = joined(inside);
  const tag = isNode(block, 'heading') ? `h${String(block.attrs.level)}` : (TAGS.get(block.type.name) ?? 'div');
  switch (tag) {
    case 'li':
      return { html: itemHtml(block, html), text: itemText(marker, text), rtf: itemToRtf(marker, rtf) };
    case 'ul':
    case 'ol': {
      const order: unknown = block.attrs['order'] ?? 1;
      return {
        html: `<${tag}${order === 1 ? '' : ` start="${String(order)}"`}>${html}</${tag}>`,
        text: blockText(text),
        rtf: depth > 0 ? innerListToRtf(depth, rtf) : elementToRtf(tag, rtf),
      };
    }
    case 'table':
      return { html: `<table><tbody>${html}</tbody></table>`, text: blockText(text), rtf };
    case 'tr': {
      const [texts, rtfs] = [inside.map((cell) => cell.text), inside.map((cell) => cell.rtf)];
      return { html: `<tr>${html}</tr>`, text: rowText(texts), rtf: rowToRtf(rtfs) };
    }
    case 'th':
    case 'td': {
      const alignment = String(block.attrs['alignment'] ?? 'left');
      return { html: `<${tag} style="text-align: ${alignment};">${html}</${tag}>`, text, rtf };
    }
    default:
      return { html: `<${tag}>${html}</${tag}>`, text: blockText(text), rtf: elementToRtf(tag, rtf) };
  }
}

function surroundingsIn(block: Node, inner: Node, index: number, depth: number): Surroundings {
  if (isNode(block, 'list_item')) return { depth: depth + 1, marker: '' };
  if (!isNode(inner, 'list_item')) return OUTERMOST;
  const { checked } = inner.attrs;
  const number = isNode(block, 'ordered_list') ? Number(block.attrs.order) + index : null;
  return { depth, marker: markerText(number, checked === null ? null : checked === true) };
}

/** A task has its box in its first line. */
function itemHtml({ attrs }: Node, html: string): string {
  const checked: unknown = attrs['checked'];
  if (checked === null) return `<li>${html}</li>`;
  const line = html.indexOf('>') + 1;
  const box = `<input type="checkbox"${checked === true ? ' checked=""' : ''}>`;
  return `<li data-item-type="task" data-checked="${checked === true}">${html.slice(0, line)}${box}${html.slice(line)}</li>`;
}

function writeInline(node: Node): CopiedForms {
  const isBlank = node.attrs['isInline'] === true;
  const plain = node.isText ? writeText(node.text ?? '') : isBlank ? BLANK : BREAK;
  return node.marks.reduceRight(withMark, plain);
}

function withMark({ html, text, rtf }: CopiedForms, mark: Mark): CopiedForms {
  const tag = MARKS.get(mark.type.name);
  if (tag) {
    const [name = ''] = tag.split(' ', 1);
    return { html: `<${tag}>${html}</${name}>`, text, rtf: elementToRtf(name, rtf) };
  }
  const href = String(mark.attrs['href']);
  return { html: `<a href="${href.replaceAll('&', '&amp;')}">${html}</a>`, text, rtf: linkToRtf(href, rtf) };
}

const BLANK: CopiedForms = { html: '<span> </span>', text: ' ', rtf: ' ' };
const BREAK: CopiedForms = { html: '<br>', text: '\n', rtf: elementToRtf('br', '') };

function writeText(text: string): CopiedForms {
  const html = /[&<>\u00a0]/.test(text) ? escapeHtmlText(text).replaceAll('\u00a0', '&nbsp;') : text;
  return { html, text, rtf: escapeRtf(text) };
}

function joined(parts: readonly CopiedForms[]): CopiedForms {
  let [html, text, rtf] = ['', '', ''];
  for (const part of parts) {
    html += part.html;
    text += part.text;
    rtf += part.rtf;
  }
  return { html, text, rtf };
}
