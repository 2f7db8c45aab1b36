/**
 * Lists and their items, tasks among them. A new item is tight: Markdown reads it so when the next line follows at once.
 * Every item begins with a paragraph or a toggle here. Where Markdown has neither an empty paragraph is filled in, and it
 * isn't written.
 */
import { orderedListSchema } from '@milkdown/kit/preset/commonmark';
import { extendListItemSchemaForTask } from '@milkdown/kit/preset/gfm';
import type { Node } from '@milkdown/kit/prose/model';
import type { SerializerState } from '@milkdown/kit/transformer';
import { attributesOf, isNode, type NoteAttributes, type NoteNode } from '@/text/note-schema/note-types';
import { isTypingArea, withoutLastBreak } from '../markdown/empty-lines';
import { htmlValueOf, type SyntaxNode, syntaxExtension, textOf } from '../markdown/syntax/syntax-tree';
import { isToggle, opensToggle } from './toggle-block';

/** A pasted list may begin with a number that Markdown can't write. */
export const noteOrderedListSchema = orderedListSchema.extendSchema((base) => (ctx) => ({
  ...base(ctx),
  parseDOM: [
    {
      tag: 'ol',
      getAttrs: (element) => ({
        order: /^\d{1,9}$/.test(element.getAttribute('start') ?? '') ? Number(element.getAttribute('start')) : 1,
        spread: element.dataset['spread'] === 'true',
      }),
    },
  ],
}));

export const noteListItemSchema = extendListItemSchemaForTask.extendSchema((base) => (ctx) => {
  const schema = base(ctx);
  return {
    ...schema,
    content: '(paragraph | toggle_block) block*',
    attrs: { ...schema.attrs, spread: { default: false, validate: 'boolean' } },
    parseMarkdown: {
      match: schema.parseMarkdown.match,
      runner: (state, item, type) => {
        const { label, checked, children = [] } = item;
        const marker = emptyTaskMarker(item);
        state
          .openNode(type, {
            ...itemSign(typeof label === 'number' ? label : null),
            spread: isLoose(item),
            checked: marker === null ? (checked ?? null) : marker !== '[ ]',
          })
          .next(marker === null ? children : withoutMarker(children))
          .closeNode();
      },
    },
    toMarkdown: {
      match: schema.toMarkdown.match,
      runner: (state, item) =>
        (typeof attributesOf(item, 'list_item').checked === 'boolean' ? writeTask : writePlainItem)(state, item),
    },
  };
});

export function isListItem(node: Node): node is NoteNode<'list_item'> {
  return isNode(node, 'list_item');
}

/** The number of its first item. */
export function startOfList(list: Node): number {
  return Number(attributesOf(list, 'ordered_list').order ?? 1);
}

/** The attributes of an item that say what stands before it: its number, or a bullet. */
export function itemSign(number: number | null): Pick<NoteAttributes<'list_item'>, 'listType' | 'label'> {
  return number === null ? { listType: 'bullet', label: '•' } : { listType: 'ordered', label: `${number}.` };
}

/** Markdown reads a task only where text follows the box. A box alone is a task without text, unless it is escaped. */
function emptyTaskMarker({ checked, children = [] }: SyntaxNode): string | null {
  const [text, ...others] = children[0]?.type === 'paragraph' ? (children[0].children ?? []) : [];
  if (typeof checked === 'boolean' || text?.type !== 'text' || others.length > 0) return null;
  const { start, end } = text.position ?? {};
  const isPlain = start?.offset !== undefined && end?.offset === start.offset + 3;
  return isPlain && /^\[[ xX]\]$/.test(textOf(text)) ? textOf(text) : null;
}

/** A toggle takes the place of the text: a box can't stand in the line of its tag. */
function withoutMarker([, ...others]: readonly SyntaxNode[]): SyntaxNode[] {
  return others[0]?.type === 'qvToggleBlock' ? others : [{ type: 'paragraph', children: [] }, ...others];
}

/** A list that begins empty, or not at 1, needs a blank line after a text. That line alone doesn't make an item loose. */
function isLoose({ spread, children = [] }: SyntaxNode): boolean {
  return spread === true && !children.slice(1).every(needsBlankLine);
}

/** Whether the block would become a part of a text right above it. */
export function needsBlankLine({ type, ordered, start, children = [] }: SyntaxNode): boolean {
  if (type === 'blockquote') return children[0] !== undefined && needsBlankLine(children[0]);
  if (type !== 'list') return false;
  const firstBlock = children[0]?.children?.[0];
  return (ordered === true && start !== 1) || !firstBlock || needsBlankLine(firstBlock);
}

function writeTask(state: SerializerState, item: Node): void {
  const attributes = attributesOf(item, 'list_item');
  const [spread, checked] = [attributes.spread === true, attributes.checked === true];
  const text = item.child(0);
  const isSummary = isToggle(text);
  if (isSummary || isEmptyLine(text)) {
    const marker = [{ type: 'html', value: checked ? '[x]' : '[ ]' }];
    state.openNode('listItem', undefined, { spread }).addNode('paragraph', marker);
  } else {
    // A box stands before plain text only. Written inside the tags of a layout, the task would be none.
    state.openNode('listItem', undefined, { spread, checked }).next(text.type.create(null, text.content));
  }
  state.next(isSummary ? item.content : item.content.cut(text.nodeSize)).closeNode();
}

function writePlainItem(state: SerializerState, item: Node): void {
  const spread = attributesOf(item, 'list_item').spread === true;
  const [first, second] = item.children;
  const mayBegin = second && item.type.contentMatch.matchType(second.type) !== null;
  const isFilledIn = first !== undefined && isEmptyLine(first) && !mayBegin;
  const written = isFilledIn ? item.content.cut(first.nodeSize) : item.content;
  if (written.size === 0) state.addNode('listItem', [], undefined, { spread });
  else state.openNode('listItem', undefined, { spread }).next(written).closeNode();
}

function isEmptyLine(block: Node): boolean {
  return isTypingArea(withoutLastBreak(block));
}

/** In a tight item, a text would take in such a list, and an empty line ("<br />") whatever follows it. */
export const blankLinesInItems = syntaxExtension('qvBlankLinesInItems', {
  write: {
    join: [
      (left, right) => {
        const isLineBreak = htmlValueOf(left as SyntaxNode)?.startsWith('<');
        return left.type === 'paragraph' && (isLineBreak || needsBlankLine(right as SyntaxNode)) ? 1 : undefined;
      },
      (left, right) => {
        const isTaken = right.type !== 'list' || needsBlankLine(right as SyntaxNode);
        return TAKES_TEXT.has(left.type) && isTaken ? 1 : undefined;
      },
      qvToggleListJoin,
    ],
  },
});

/** What stands right below these would go on with their last line, unless it is a list. */
const TAKES_TEXT: ReadonlySet<string> = new Set(['blockquote', 'qvCalloutBlock', 'list', 'table']);

/** The tags of a toggle must stay blocks of their own, so there is air in the whole list that holds one. */
function qvToggleListJoin(_left: unknown, _right: unknown, parent: object): 1 | undefined {
  const known = hasToggle.get(parent) ?? holdsToggleTag(parent as SyntaxNode);
  hasToggle.set(parent, known);
  return known ? 1 : undefined;
}

/** Asked between any two items, and a list can be long. */
const hasToggle = new WeakMap<object, boolean>();

function holdsToggleTag({ type, children = [] }: SyntaxNode): boolean {
  if (type === 'list') return children.some(holdsToggleTag);
  return type === 'listItem' && children.some((child) => opensToggle(htmlValueOf(child) ?? ''));
}
