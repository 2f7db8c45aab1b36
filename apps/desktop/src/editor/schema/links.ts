/**
 * Links: which of them may be clicked, and how addresses with a backslash or a vertical bar stay what they are. An
 * address that is unsafe or unknown keeps its place in the note and is only drawn without it.
 */
import type { Link } from 'mdast';
import { defaultHandlers, type Handle, type State } from 'mdast-util-to-markdown';
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import { linkAttr, linkSchema } from '@milkdown/kit/preset/commonmark';
import { $mark } from '@milkdown/kit/utils';
import { isSafeLinkHref } from '@/domain/link-schemes';
import { isAutolink } from '../markdown/syntax/conventions';
import { type SyntaxNode, syntaxExtension, syntaxTransform, textOf } from '../markdown/syntax/syntax-tree';

/** The framework's own link mark would blank the addresses of notes and recordings. */
export function withSafeLinkMark(plugins: readonly MilkdownPlugin[]): MilkdownPlugin[] {
  return plugins.map((plugin) => (plugin === linkSchema.mark ? safeLinkMark : plugin));
}

const safeLinkMark = $mark('link', (ctx) => ({
  ...ctx.get(linkSchema.key)(ctx),
  // What is typed behind a link doesn't belong to it.
  inclusive: false,
  parseDOM: [
    {
      tag: 'a[href]',
      getAttrs: (element) => {
        const href = element.getAttribute('href');
        return isSafeLinkHref(href) ? { href, title: element.getAttribute('title') } : false;
      },
    },
  ],
  toDOM: (mark) => {
    const { href, title } = mark.attrs;
    return isSafeLinkHref(href)
      ? ['a', { ...ctx.get(linkAttr.key)(mark), href, title }, 0]
      : ['a', { title, 'data-unsafe-link': 'true' }, 0];
  },
}));

/** Writing: an address with a backslash or a bar reads back whole only from parentheses, never from `<…>`. */
export const forceBracketLinks = syntaxExtension('qvForceBracketLinks', {
  write: { handlers: { link: Object.assign(writeLink, { peek: peekLink }) } },
});

function writeLink(...[link, parent, state, info]: Parameters<Handle>): string {
  return inBrackets(link, state, () => defaultHandlers.link(link, parent, state, info));
}

function peekLink(...[link, parent, state]: Parameters<Handle>): string {
  return inBrackets(link, state, () => defaultHandlers.link.peek(link, parent, state));
}

function inBrackets(link: Link, { options }: State, write: () => string): string {
  if (!/[\\|]/.test(link.url)) return write();
  const { resourceLink } = options;
  options.resourceLink = true;
  try {
    return write();
  } finally {
    options.resourceLink = resourceLink;
  }
}

/**
 * Reading: some programs write escapes into a bare address, where they are part of it: `<https://example.org/a\_b>`. They
 * are taken out again. An address in brackets is spared, for there an escape has done its work before, and so is one that was
 * found in a text that had been unescaped: it has no place in the source.
 */
export const linkEscapesTransform = syntaxTransform('qvLinkEscapes', (tree, source) => {
  if (source.includes('\\')) unescapeAutolinks(tree, source);
});

const ESCAPES = /(?<!\\)\\+(?=[!-/:-@[\]-`{-~])/g;

function unescapeAutolinks(node: SyntaxNode, source: string): void {
  const { children } = node;
  if (!children) return;
  children.forEach((link, index) => {
    unescapeAutolinks(link, source);
    const opening = source[link.position?.start.offset ?? -1];
    const parts = !opening || opening === '[' ? null : autolinkParts(link);
    if (!parts) return;
    // Behind a bare address may stand the character that its last backslash was meant for.
    const next = opening === '<' ? '' : textOf(children[index + 1] ?? link).charAt(0);
    const address = `${textOf(parts.text)}${next}`.replace(ESCAPES, '').slice(0, next ? -1 : undefined);
    if (address === textOf(parts.text)) return;
    parts.text['value'] = address;
    link['url'] = parts.prefix + address;
    if (opening === '<') mergeBracketedAutolink(children[index - 1], link, children[index + 1]);
  });
  node.children = children.filter((child) => child.type !== 'text' || textOf(child) !== '');
}

/** The text of an address that stands for itself, and what the address has before it, such as "mailto:". */
function autolinkParts({ type, url, children }: SyntaxNode): { prefix: string; text: SyntaxNode } | null {
  const text = children?.length === 1 ? children[0] : undefined;
  if (type !== 'link' || text?.type !== 'text' || !isAutolink(url, textOf(text))) return null;
  const address = String(url);
  if (!/^(?:https?:\/\/|mailto:)/i.test(address)) return null;
  return { prefix: address.slice(0, address.length - textOf(text).length), text };
}

/** Escapes had torn `[Docs](<https://example.org/a_b> "Title")` into a text, an address and a text. */
function mergeBracketedAutolink(before: SyntaxNode | undefined, link: SyntaxNode, after: SyntaxNode | undefined): void {
  if (before?.type !== 'text' || after?.type !== 'text') return;
  const label = /(?<!!)\[([^[\]\r\n]+)\]\($/.exec(textOf(before));
  const end = /^(?:[ \t]+(?:"([^"\r\n]*)"|'([^'\r\n]*)'))?\)/.exec(textOf(after));
  if (!label || !end) return;
  link.children = [{ type: 'text', value: label[1] }];
  link['title'] = end[1] || end[2] || null;
  before['value'] = textOf(before).slice(0, label.index);
  after['value'] = textOf(after).slice(end[0].length);
  delete before.position;
  delete after.position;
}
