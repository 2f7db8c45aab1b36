/**
 * Tables as the framework has them, but every row reaches as far as the others, and rows of either kind stand in any order.
 * Markdown knows one header, the first row: `tableUpkeepPlugin` sees to that.
 */
import { tableCellSchema, tableHeaderRowSchema, tableHeaderSchema, tableSchema } from '@milkdown/kit/preset/gfm';
import { DOMParser, Fragment, type Node, type Schema, Slice, type TagParseRule } from '@milkdown/kit/prose/model';
import { TableMap } from '@milkdown/kit/prose/tables';
import type { NodeSchema } from '@milkdown/kit/transformer';
import { attributesOf, isNode, noteTypes } from '@/text/note-schema/note-types';
import { fitColumns } from '@/text/tables/fit-columns';
import type { SyntaxNode } from '../markdown/syntax/syntax-tree';
import { tableCellFromMarkdown, tableCellToMarkdown } from './office-table/cell-markdown';
import { officeTableToHtml } from './office-table/table-to-html';

export const noteTableSchema = tableSchema.extendSchema((base) => (ctx) => {
  const { parseMarkdown, toMarkdown, ...schema } = base(ctx);
  return {
    ...schema,
    attrs: { ...schema.attrs, officeSourceTable: { default: false, validate: 'boolean' } },
    content: '(table_header_row | table_row)+',
    parseDOM: [{ tag: 'table', contentElement: (table) => fitColumns(table as HTMLTableElement) }],
    parseMarkdown: {
      match: parseMarkdown.match,
      runner: (state, table, type) => {
        if (table['officeSourceTable'] === true) readOfficeTable(state, table, type);
        else parseMarkdown.runner(state, withFullRows(table), type);
      },
    },
    toMarkdown: {
      match: toMarkdown.match,
      runner: (state, table) => {
        if (isOfficeTable(table)) state.addNode('html', undefined, officeTableToHtml(table));
        else toMarkdown.runner(state, withoutMergedCells(table));
      },
    },
  };
});

/** Such a table stands in the note as HTML, with merged cells, and headers and alignments anywhere. */
const readOfficeTable: NodeSchema['parseMarkdown']['runner'] = (state, table, type) => {
  const { align, children = [] } = table;
  state.openNode(type, { officeSourceTable: true });
  state.next(children.map((row, index) => ({ ...row, align, isHeader: row['isHeader'] ?? index === 0 })));
  state.closeNode();
};

/** A copy of one has no source any more, and would stay HTML when the note is read again. */
export function isOfficeTable(table: Node): boolean {
  return attributesOf(table, 'table').officeSourceTable === true && holdsAnchor(table);
}

function holdsAnchor(node: Node): boolean {
  return isNode(node, 'office_anchor') || node.children.some(holdsAnchor);
}

/** A header without cells couldn't be written in, nor read back. */
export const noteTableHeaderRowSchema = tableHeaderRowSchema.extendSchema((base) => (ctx) => ({
  ...base(ctx),
  content: 'table_header+',
  parseDOM: [{ tag: 'tr', getAttrs: (row) => isHeaderRow(row) && null }],
}));

export const noteTableHeaderSchema = tableHeaderSchema.extendSchema((base) => (ctx) => {
  const schema = base(ctx);
  const rules = schema.parseDOM?.map((rule) => ({ ...rule, context: 'table_header_row/' }));
  return withParagraphs({ ...schema, parseDOM: rules });
});

/** On other pages a row may begin with a header of its own. */
export const noteTableCellSchema = tableCellSchema.extendSchema((base) => (ctx) => {
  const schema = base(ctx);
  const rules = schema.parseDOM?.flatMap((rule) => [rule, { ...rule, tag: 'th' }]);
  return withParagraphs({ ...schema, parseDOM: rules });
});

function withParagraphs(schema: NodeSchema): NodeSchema {
  return {
    ...schema,
    content: 'paragraph+',
    parseDOM: withBlocksInCells(schema.parseDOM),
    parseMarkdown: { match: schema.parseMarkdown.match, runner: tableCellFromMarkdown },
    toMarkdown: { match: schema.toMarkdown.match, runner: tableCellToMarkdown },
  };
}

/** Other pages put lists, headings and tables into a cell, which would tear the row apart. Their texts become paragraphs. */
function withBlocksInCells(rules: readonly TagParseRule[] = []): TagParseRule[] {
  return rules.flatMap((rule) => [
    {
      ...rule,
      tag: `${rule.tag}:has(> :is(p, div, ul, ol, table, h1, h2, h3, h4, h5, h6, pre, blockquote))`,
      getContent: (cell, schema) => paragraphsOf(DOMParser.fromSchema(schema).parse(cell).content, schema),
    },
    rule,
  ]);
}

/** The texts as paragraphs, the only thing that a cell takes; at least one. */
export function paragraphsOf(content: Fragment, schema: Schema): Fragment {
  const { paragraph } = noteTypes({ schema });
  // Words of a page may come without a block around them.
  if (content.firstChild?.isInline) return Fragment.from(paragraph.create(null, content));
  const paragraphs: Node[] = [];
  content.descendants((node) => {
    if (node.isTextblock) paragraphs.push(isNode(node, 'paragraph') ? node : paragraph.create(null, node.content));
    return !node.isTextblock;
  });
  return Fragment.from(paragraphs.length > 0 ? paragraphs : paragraph.create());
}

/** The content as paragraphs, the first and last of which join the text around the place where they are put. */
export function asCellText(content: Fragment, schema: Schema): Slice {
  return new Slice(paragraphsOf(content, schema), 1, 1);
}

function isHeaderRow(row: HTMLElement): boolean {
  return row.querySelector(':scope > th') !== null && row.querySelector(':scope > td') === null;
}

/** Rows may end early in Markdown, or go on behind the header: then there are columns without one. */
function withFullRows(table: SyntaxNode): SyntaxNode {
  const { align, children: rows = [] } = table;
  const columns = Array.isArray(align) ? (align as unknown[]) : [];
  const width = rows.reduce((most, row) => Math.max(most, filledCells(row)), columns.length);
  const upToWidth = <T>(list: readonly T[], missing: T) =>
    Array.from({ length: width }, (_, at) => list[at] ?? missing);
  return {
    ...table,
    align: upToWidth(columns, null),
    children: rows.map((row) => ({
      ...row,
      children: upToWidth(row.children ?? [], { type: 'tableCell', children: [] }),
    })),
  };
}

function filledCells({ children = [] }: SyntaxNode): number {
  return 1 + children.findLastIndex((cell) => (cell.children?.length ?? 0) > 0);
}

/** An empty cell for this row: a header in the header row. */
export function emptyCell(row: Node): Node {
  const { table_cell: cell, table_header: header, paragraph } = noteTypes(row.type);
  return (isNode(row, 'table_header_row') ? header : cell).create(null, paragraph.create());
}

/** Markdown has no merged cells. The columns behind one would move into its place. */
export function withoutMergedCells(table: Node): Node {
  const isPlain = table.children.every((row) =>
    row.children.every(({ attrs }) => attrs['colspan'] === 1 && attrs['rowspan'] === 1),
  );
  if (isPlain) return table;
  const { map, width } = TableMap.get(table);
  // No cell stands at 0: that is how the map says that a row ends early.
  const written = new Set([0]);
  const rows = table.children.map((row, index) => {
    const cells = map.slice(index * width, (index + 1) * width).map((position) => {
      const cell = written.has(position) ? null : table.nodeAt(position);
      written.add(position);
      return cell ?? emptyCell(row);
    });
    return row.copy(Fragment.from(cells));
  });
  return table.copy(Fragment.from(rows));
}
