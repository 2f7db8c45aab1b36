/**
 * An address that stands for itself, such as `https://example.org`, is written bare, as people type it. Brackets stay
 * where the text around it would be read into it, and in notes whose author writes them.
 */
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import type { TextRange } from '@/domain/text-ranges';
import { isAutolink } from './conventions';
import { type SyntaxNode, TEXT_BLOCKS, textOf } from './syntax-tree';

export function writeAddressesBare(node: SyntaxNode): SyntaxNode {
  if (!node.children) return node;
  if (!TEXT_BLOCKS.has(node.type)) return { ...node, children: node.children.map(writeAddressesBare) };
  const bare = new Set<SyntaxNode>();
  const leaves = node.children.flatMap(leavesOf);
  const line = leaves.map(({ text }) => text).join('');
  let start = 0;
  for (const { address, text } of leaves) {
    if (address && readsBare(address, line, start)) bare.add(address);
    start += text.length;
  }
  return bare.size > 0 ? withBareAddresses(node, bare) : node;
}

/** Roughly what the line will look like, so that it shows where a bare address would end. */
function leavesOf(node: SyntaxNode): { readonly address?: SyntaxNode; readonly text: string }[] {
  if (node.type === 'text') return [{ text: textOf(node).replace(/[\\`*_~[<&]/g, '\\$&') }];
  if (node.type === 'html') return [{ text: textOf(node) }];
  if (node.type === 'break') return [{ text: '\n' }];
  const address = node.type === 'link' ? addressOf(node) : null;
  if (address) return [{ address: node, text: address }];
  const edge = EDGES.get(node.type);
  return edge ? [{ text: edge }, ...(node.children ?? []).flatMap(leavesOf), { text: edge }] : [{ text: 'x' }];
}

/** What stands at both edges of a format. */
const EDGES: ReadonlyMap<string, string> = new Map([
  ['strong', '**'],
  ['emphasis', '*'],
  ['delete', '~~'],
  ['qvInlineHtml', '<>'],
]);

/** Null for a link that has words or a title of its own, and where only parentheses keep the address whole. */
function addressOf({ url, title, children = [] }: SyntaxNode): string | null {
  const text = children.map(textOf).join('');
  return !title && isAutolink(url, text) && !/[\\|]/.test(text) ? text : null;
}

interface BareAddress extends TextRange {
  readonly href: string;
}

/** Where plain words are read as addresses, and what these lead to: "www.example.org" names no scheme. */
export function addressesIn(words: string): readonly BareAddress[] {
  return Array.from(words.matchAll(MAYBE_ADDRESS)).flatMap(({ 0: word, index }) => {
    const [paragraph] = reader.parse(`x ${word}`).children;
    const link = paragraph ? firstLink(paragraph as SyntaxNode) : null;
    const address = link && addressOf(link);
    if (!address || !word.includes(address)) return [];
    const from = index + word.indexOf(address);
    return [{ from, to: from + address.length, href: String(link['url']) }];
  });
}

const MAYBE_ADDRESS = /(?<!\S)\S*?(?:https?:\/\/|www\.|@)\S+/gi;

/** Longer text without a blank behind an address is no sentence, and not worth reading for each address in it. */
const LONGEST_TAIL = 100;

const reader = unified().use(remarkParse).use(remarkGfm).freeze();

/** With each key in a paragraph all its addresses are written again. */
const readBefore = new Map<string, boolean>();
const MOST_REMEMBERED = 10_000;

function readsBare(link: SyntaxNode, line: string, start: number): boolean {
  const text = addressOf(link) ?? '';
  const signs = line.charAt(start - 2) === '\\' ? 2 : 1;
  const before = start > 0 ? `x ${line.slice(start - signs, start)}` : '';
  const end = start + text.length;
  const after = /^\S*/.exec(line.slice(end, end + LONGEST_TAIL))?.[0] ?? '';
  if (after.length === LONGEST_TAIL) return false;
  const key = JSON.stringify([before, text, after, link['url']]);
  const known = readBefore.get(key);
  if (known !== undefined) return known;
  const [paragraph] = reader.parse(before + text + after).children;
  const read = paragraph ? firstLink(paragraph as SyntaxNode) : null;
  const isBare = read !== null && read['url'] === link['url'] && addressOf(read) === text;
  if (readBefore.size >= MOST_REMEMBERED) readBefore.clear();
  readBefore.set(key, isBare);
  return isBare;
}

function firstLink(node: SyntaxNode): SyntaxNode | null {
  if (node.type === 'link') return node;
  for (const child of node.children ?? []) {
    const found = firstLink(child);
    if (found) return found;
  }
  return null;
}

function withBareAddresses(node: SyntaxNode, bare: ReadonlySet<SyntaxNode>): SyntaxNode {
  if (bare.has(node)) return asItStands(addressOf(node) ?? '');
  return node.children ? { ...node, children: node.children.map((child) => withBareAddresses(child, bare)) } : node;
}

function asItStands(value: string): SyntaxNode {
  return { type: 'qvEscapedMarkdownConvention', value, raw: value, visible: value, literal: false };
}
