/**
 * Writes a list after items came, went or were ticked: the others keep their text, and new ones begin and are parted as their
 * neighbours are. Whoever calls it proves the result by reading it again.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { commonEdges } from '@/domain/text-compare/common-edges';
import { attributesOf, isList, isNode } from '@/text/note-schema/note-types';
import type { InPlaceTools, Replacement } from './in-place-words';
import { type Place, placeOf, type SourceRecord } from '../source-record';
import { haveSameLines } from './typed-words';

interface ItemTools extends InPlaceTools {
  /** The old text of an item with other words in it; null when more changed. */
  readonly rewrite: (old: Node, now: Node) => string | null;
}

/** A list as it stood in the text of its block. */
interface OldList {
  readonly node: Node;
  readonly items: readonly Place[];
  readonly text: string;
  readonly record: SourceRecord;
}

/** An item as it is to be written; an old one knows its place in the old list. */
interface WrittenItem {
  readonly old: number | null;
  readonly text: string;
}

export function writeItems(
  old: Node,
  now: Node,
  text: string,
  record: SourceRecord,
  tools: ItemTools,
): Replacement | null {
  const places = old.children.flatMap((item) => placeOf(item) ?? []);
  const [first, last] = [places[0], places.at(-1)];
  if (!first || !last || places.length < old.childCount || places.length + now.childCount > MOST_ITEMS) return null;
  // Nothing tells whether a blank line parts the items.
  if (places.length === 1 && /\n[ \t>]*\r?\n/.test(text.slice(first.start, first.end))) return null;

  const list: OldList = { node: old, items: places, text, record };
  const aligned = alignItems(old.children, now.children);
  if (aligned.filter((index) => index === null).length > MOST_NEW) return null;
  const items = aligned.map((index, place): WrittenItem => {
    const [item, before] = [now.child(place), index === null ? undefined : old.child(index)];
    const kept = before && changedItem(before, item, text, tools);
    return kept ? { old: index, text: kept } : { old: null, text: newItem(item, place, list, tools) };
  });
  const numbered = isNode(old, 'ordered_list') ? withNumbers(items, list) : items;
  const written = numbered?.map((item, index) => {
    const above = numbered[index - 1];
    return above ? gapBetween(above, item, list) + item.text : item.text;
  });
  return written ? { start: first.start, end: last.end, text: written.join('') } : null;
}

/** Longer lists are written anew: comparing them after each pause would take too long. */
const MOST_ITEMS = 5_000;
/** Each new item is written by itself, which takes longer than a list at once. */
const MOST_NEW = 20;

/** Whether a text reads as the block that holds such a list. Of a long list only what is around the change is read. */
export function readsAsShown(
  old: Node,
  now: Node,
  text: string,
  written: string,
  read: (text: string) => readonly Node[] | null,
): boolean {
  const places = old.children.flatMap((item) => placeOf(item) ?? []);
  const { start, end } = commonEdges(text, written);
  const first = Math.max(
    0,
    places.findLastIndex((place) => place.end <= start),
  );
  const next = places.findIndex((place) => place.start >= text.length - end);
  const last = next < 0 ? places.length - 1 : next;
  const [above, below] = [places[first], places[last]];
  if (text.length <= SHORT_TEXT || !isList(old) || places.length < old.childCount || !above || !below) {
    const [block, ...others] = read(written) ?? [];
    return block !== undefined && others.length === 0 && saysTheSame(block, now);
  }
  const lineStart = text.lastIndexOf('\n', above.start - 1) + 1;
  const [list, ...others] = read(written.slice(lineStart, written.length - (text.length - below.end))) ?? [];
  const shown = now.children.slice(first, now.childCount - (places.length - 1 - last));
  return (
    list?.type === now.type &&
    others.length === 0 &&
    list.childCount === shown.length &&
    shown.every((item, index) => saysTheSame(list.child(index), item))
  );
}

const SHORT_TEXT = 2_000;

/** Whether a block that was read says what one on screen does. Numbers of items follow from the list. */
function saysTheSame(read: Node, shown: Node): boolean {
  const isSameKind = isNode(read, 'list_item') ? isSameItemKind(read, shown) : read.sameMarkup(shown);
  if (!isSameKind) return false;
  if (read.isTextblock) return haveSameLines(read, shown);
  return (
    read.childCount === shown.childCount &&
    read.children.every((child, index) => saysTheSame(child, shown.child(index)))
  );
}

function isSameItemKind(one: Node, other: Node): boolean {
  if (one.type !== other.type) return false;
  const [a, b] = [attributesOf(one, 'list_item'), attributesOf(other, 'list_item')];
  return a.spread === b.spread && a.checked === b.checked;
}

/** Whether some of as many items stand elsewhere now: they were sorted, or one was added and another one taken away. */
export function haveMoved(old: readonly Node[], now: readonly Node[]): boolean {
  const changed = old.flatMap((item, index) => {
    const other = now[index];
    return other && item !== other && item.textContent !== other.textContent ? [{ item, other }] : [];
  });
  const texts = new Set(changed.map(({ other }) => other.textContent));
  if (changed.some(({ item }) => item.textContent !== '' && texts.has(item.textContent))) return true;
  return (
    changed.length <= MOST_COMPARED &&
    changed.some(({ item, other }) => !areAlike(item, other) && changed.some((each) => areAlike(item, each.other)))
  );
}

/** Each is compared with each. */
const MOST_COMPARED = 100;

/** For each item the old one that it is, or was before its words changed; null for a new one. */
function alignItems(old: readonly Node[], now: readonly Node[]): (number | null)[] {
  const byText = new Map<string, number[]>();
  for (const [index, { textContent }] of old.entries()) {
    const alike = byText.get(textContent);
    if (alike) alike.push(index);
    else byText.set(textContent, [index]);
  }
  if (old.length === now.length && now.every(({ textContent }) => byText.get(textContent)?.length === 1)) {
    // They were sorted.
    return now.map(({ textContent }) => byText.get(textContent)?.[0] ?? null);
  }
  let next = 0;
  const found = now.map((item) => {
    const alike = byText.get(item.textContent);
    const same = alike?.find((index) => index >= next && old[index]?.content.eq(item.content)) ?? null;
    if (same !== null) next = same + 1;
    return same;
  });
  let [start, first] = [0, 0];
  for (const [end, last] of [...found, old.length].entries()) {
    if (last === null) continue;
    const [before, after] = [old.slice(first, last), now.slice(start, end)];
    pairChanged(before, after).forEach((index, place) => {
      if (index !== null) found[start + place] = first + index;
    });
    [start, first] = [end + 1, last + 1];
  }
  return found;
}

/** The same for items that all have other words than before. */
function pairChanged(old: readonly Node[], now: readonly Node[]): (number | null)[] {
  if (old.length * now.length > MOST_COMPARED ** 2) return now.map(() => null);
  let next = 0;
  const found = now.map((item) => {
    const index = old.findIndex((before, at) => at >= next && areAlike(before, item));
    if (index >= 0) next = index + 1;
    return index >= 0 ? index : null;
  });
  const areAllOther = old.length === now.length && found.every((index) => index === null);
  return areAllOther ? now.map((_item, index) => index) : found;
}

/** Whether half of the shorter text stands in both, as where Enter cut one in two. */
function areAlike(old: Node, now: Node): boolean {
  const [before, after] = [old.textContent, now.textContent];
  const { start, end } = commonEdges(before, after);
  return 2 * (start + end) >= Math.min(before.length, after.length);
}

const BOX = /^(\S+[ \t]+)\[[ xX]\]/;

/** An old item with its new words, and ticked as it is now. */
function changedItem(old: Node, now: Node, text: string, { rewrite }: ItemTools): string | null {
  const place = placeOf(old);
  const { checked } = attributesOf(now, 'list_item');
  const alike = old.type.create(
    { ...now.attrs, label: old.attrs['label'], checked: old.attrs['checked'] },
    now.content,
  );
  const written = place && (old.content.eq(now.content) ? text.slice(place.start, place.end) : rewrite(old, alike));
  if (!written || old.attrs['checked'] === checked) return written ?? null;
  const isTask = typeof old.attrs['checked'] === 'boolean' && typeof checked === 'boolean';
  return isTask && BOX.test(written) ? written.replace(BOX, `$1[${checked ? 'x' : ' '}]`) : null;
}

/** With the signs and the indentation of the item above it, or below the first one. */
function newItem(item: Node, place: number, { node, items, text, record }: OldList, { write }: ItemTools): string {
  const neighbour = items[Math.min(Math.max(0, place - 1), items.length - 1)] ?? { start: 0, end: 0 };
  const [, sign = '', blanks] = /^(\S+)([ \t]{0,4})/.exec(text.slice(neighbour.start, neighbour.end)) ?? [];
  const opening = sign + (blanks || ' ');
  const [first = '', ...others] = write([node.copy(Fragment.from(item))], record).split(record.eol);
  const own = /^\S+[ \t]?/.exec(first)?.[0].length;
  const indent = containerOf(text, neighbour) + ' '.repeat(opening.length);
  const lines = others.map((line) => (line.trim() ? indent + line.slice(own) : line));
  return [(opening + first.slice(own)).trimEnd(), ...lines].join(record.eol);
}

/** The start of a list's lines inside of quotes and other lists. */
function containerOf(text: string, { start }: Place): string {
  return text.slice(text.lastIndexOf('\n', start - 1) + 1, start).replace(/[^\s>]/g, ' ');
}

/** The text between two items: as it stood there, or between others of the list. */
function gapBetween(above: WrittenItem, below: WrittenItem, { items, text, record }: OldList): string {
  const gapBehind = (index: number) => {
    const [before, after] = [items[index], items[index + 1]];
    return before && after ? text.slice(before.end, after.start) : null;
  };
  const near = above.old ?? (below.old ?? 1) - 1;
  const [first] = items;
  return gapBehind(near) ?? gapBehind(near - 1) ?? gapBehind(0) ?? record.eol + (first ? containerOf(text, first) : '');
}

/** Items are numbered as they were: all alike, or one after another. Null where the author counted otherwise. */
function withNumbers(items: readonly WrittenItem[], { items: places, text }: OldList): WrittenItem[] | null {
  const numbers = places.map(({ start }) => Number.parseInt(text.slice(start, start + LONGEST_NUMBER), 10));
  const [first = 1, second] = numbers;
  const step = second === first ? 0 : 1;
  if (numbers.some((number, index) => number !== first + step * index)) return null;
  return items.map((item, index) => ({ ...item, text: item.text.replace(/^\d+/, String(first + step * index)) }));
}

const LONGEST_NUMBER = 9;
