/** Writes a table of an office document as one line of HTML, with all that Markdown has no place for. */
import type { Mark, Node } from '@milkdown/kit/prose/model';
import { textOrNull } from '@/domain/unknown-value';
import { attributesOf, isNode, type MarkName, type NoteAttributes } from '@/text/note-schema/note-types';
import { imageUrl, readImageNode } from '@/text/images/note-image';
import { escapeBlockAttribute, openingTag } from '@/text/note-text/html-code';

const UNKNOWN_WIDTH_PX = 48;

export function officeTableToHtml(table: Node): string {
  const rows = table.children.map((row) => `<tr>${row.children.map(cellToHtml).join('')}</tr>`);
  return `<table>${columnsToHtml(table.firstChild)}<tbody>${rows.join('')}</tbody></table>`;
}

/**
 * The first row alone decides the columns. Each cell gives as many widths as it spans, and a
 * missing or zero one becomes the default: colspan 2 with colwidth [100] gives 100 and 48.
 */
function columnsToHtml(row: Node | null): string {
  const widths = (row?.children ?? []).flatMap((cell) => {
    const { colspan, colwidth } = attributesOf(cell, 'table_cell');
    const known = Array.isArray(colwidth) ? (colwidth as unknown[]).map(Number) : [];
    return Array.from({ length: Number(colspan) }, (_, column) => known[column] || UNKNOWN_WIDTH_PX);
  });
  const columns = widths.map((width) => openingTag('col', { style: `width:${Math.round(width)}px` }));
  return columns.length > 0 ? `<colgroup>${columns.join('')}</colgroup>` : '';
}

function cellToHtml(cell: Node): string {
  const { colspan, rowspan, ...look } = attributesOf(cell, 'table_cell');
  const alignment = textOrNull(look.alignment);
  const name = isNode(cell, 'table_header') ? 'th' : 'td';
  const opening = openingTag(name, {
    colspan: Number(colspan) > 1 ? String(colspan) : null,
    rowspan: Number(rowspan) > 1 ? String(rowspan) : null,
    style: alignment && `text-align:${alignment}`,
  });
  const paragraphs = cell.children.map((paragraph) => {
    const html = `<p>${inlineToHtml(paragraph)}</p>`;
    const { align } = attributesOf(paragraph, 'paragraph');
    // A paragraph gets a wrapper just when its alignment differs from the cell's: in a centered
    // cell a centered one stays a bare p. When a table is read, alignmentOf looks for this
    // data-align div.
    const isOwn = typeof align === 'string' && align !== alignment;
    return isOwn ? `${openingTag('div', { 'data-align': align })}${html}</div>` : html;
  });
  return `${opening}${paragraphs.join('')}</${name}>`;
}

function inlineToHtml(parent: Node): string {
  // Marks are applied from last to first, so the first ends up outermost: link and strong, in this
  // order, give an a around a strong.
  return parent.children.map((node) => node.marks.reduceRight(inMark, leafToHtml(node))).join('');
}

function leafToHtml(node: Node): string {
  if (node.isText) return escapeBlockAttribute(node.text ?? '');
  if (isNode(node, 'office_anchor')) return anchorToHtml(String(node.attrs.value));
  // The p around it is written all the same, and paragraphsOf reads an empty p as a paragraph
  // without nodes.
  if (isNode(node, 'office_empty_paragraph')) return '';
  if (isNode(node, 'hardbreak')) return '<br>';
  if (isNode(node, 'wiki_link')) return escapeBlockAttribute(String(node.attrs.source));
  if (isNode(node, 'image')) {
    const { alt, title, ...sized } = readImageNode(node);
    return sized.src ? openingTag('img', { src: imageUrl(sized), alt, title: title || null }) : '';
  }
  // Any other node gives what its children give, so one without children leaves nothing.
  return inlineToHtml(node);
}

function anchorToHtml(value: string): string {
  // A comment goes out as it is, since escaping would turn it into visible text. An address
  // becomes a link without text, which elementToMarkdown reads as an anchor again if
  // isOfficeAddress accepts it.
  return value.startsWith('<!--') ? value : `${openingTag('a', { href: value })}</a>`;
}

const TAGS: Partial<Record<MarkName, string>> = {
  strong: 'strong',
  emphasis: 'em',
  strike_through: 'del',
  underline: 'u',
  subscript: 'sub',
  superscript: 'sup',
  inlineCode: 'code',
};

const STYLES: Partial<Record<MarkName, readonly [tag: string, property: string, attribute: string]>> = {
  textColor: ['span', 'color', 'color'],
  highlight: ['mark', 'background-color', 'color'],
  fontFamily: ['span', 'font-family', 'value'],
  fontSize: ['span', 'font-size', 'value'],
};

function inMark(html: string, { type, attrs }: Mark): string {
  const name = type.name as MarkName;
  const tag = TAGS[name];
  if (tag) return `<${tag}>${html}</${tag}>`;
  if (name === 'link') {
    const { href, title } = attrs as NoteAttributes<'link'>;
    return `${openingTag('a', { href: String(href), title: textOrNull(title) })}${html}</a>`;
  }
  const [styled, property, attribute] = STYLES[name] ?? [];
  // A mark without an entry in either table is dropped and its text kept.
  if (!styled || !attribute) return html;
  const value = textOrNull(attrs[attribute]);
  // The tag is written even without a value, so a highlight with no color stays a mark element,
  // which is read again as a highlight whose color is null.
  return `${openingTag(styled, { style: value && `${property}:${value}` })}${html}</${styled}>`;
}
