/**
 * A table that holds again what the note's text gave it is written as it stood there: after an undone sort, and with
 * columns of any width, for which Markdown has no place.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { isNode, isTableCell } from '@/text/note-schema/note-types';
import { lastSourceRecord, registrationOf, sameObjects } from './source-record';

export function withRecordedTables(document: Node): Node {
  const changed = document.children.filter((node) => !registrationOf(node) && holdsTable(node));
  if (changed.length === 0) return document;
  const present = new Set(document.children);
  const recorded = lastSourceRecord(document.type.schema)?.children ?? [];
  const absent = new Set(recorded.filter((node) => !present.has(node) && holdsTable(node)));
  const found = new Map<Node, Node>();
  for (const node of changed) {
    const plain = withoutWidths(node);
    const source = [...absent].find((candidate) => candidate.eq(plain));
    if (!source) continue;
    found.set(node, source);
    absent.delete(source);
  }
  if (found.size === 0) return document;
  return document.copy(Fragment.from(document.children.map((node) => found.get(node) ?? node)));
}

function holdsTable(node: Node): boolean {
  return isNode(node, 'table') || (!node.isTextblock && node.children.some(holdsTable));
}

function withoutWidths(node: Node): Node {
  const isStored = isNode(node, 'table') && node.attrs.officeSourceTable === true;
  if (node.isTextblock || isStored) return node;
  const children = node.children.map(withoutWidths);
  if (isTableCell(node) && node.attrs.colwidth) {
    return node.type.create({ ...node.attrs, colwidth: null }, children, node.marks);
  }
  return sameObjects(children, node.children) ? node : node.copy(Fragment.from(children));
}
