/**
 * Writes Markdown as HTML, read as the editor reads it. The tags that stand in the text come along as they are: see
 * `cleanExportHtml` before anybody shows them.
 */
import type { Definition, List, Nodes, Parents, Root, Table } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { type Processor, unified } from 'unified';
import { wholeSyntax } from '../note-syntax/whole-syntax';
import { openingTag } from '../note-text/html-code';
import { walkMarkdownTree } from '../note-text/markdown-tree';
import { steadySyntax } from '../note-text/steady-syntax';
import { escapeHtmlText } from '../note-text/text-to-html';

export function markdownToHtml(markdown: string): string {
  return htmlOfNode(readForHtml(markdown));
}

/** The tree of a text in which each link and picture has its address, wherever that is written. */
export function readForHtml(markdown: string): Root {
  const tree = parser.parse(markdown);
  const definitions = new Map<string, Definition>();
  walkMarkdownTree(tree, (node) => {
    if (node.type === 'definition' && !definitions.has(node.identifier)) definitions.set(node.identifier, node);
  });
  walkMarkdownTree(tree, (node) => {
    if (node.type !== 'linkReference' && node.type !== 'imageReference') return;
    const { url, title } = definitions.get(node.identifier) ?? { url: '' };
    Object.assign(node, { type: node.type === 'linkReference' ? 'link' : 'image', url, title });
  });
  return tree;
}

const parser = unified().use(remarkParse).use(remarkGfm).use(steadySyntax).use(addNoteSyntax).freeze();

function addNoteSyntax(this: Processor): void {
  const data = this.data();
  (data.micromarkExtensions ??= []).push(wholeSyntax.read);
  (data.fromMarkdownExtensions ??= []).push(wholeSyntax.build);
}

/** The HTML of a node that `readForHtml` has read. */
export function htmlOfNode(node: Nodes): string {
  switch (node.type) {
    case 'definition':
      return '';
    case 'html':
      return node.value;
    case 'text':
    case 'qvMarkdownConvention':
    case 'qvWikiLink':
      return escapeHtmlText(node.value).replaceAll('\n', '<br>');
    case 'break':
      return '<br>';
    case 'thematicBreak':
      return '<hr>';
    case 'heading':
      return inElement(`h${node.depth}`, node);
    case 'code':
      return `<pre><code>${escapeHtmlText(node.value)}\n</code></pre>`;
    case 'inlineCode':
      return `<code>${escapeHtmlText(node.value)}</code>`;
    case 'link':
      return inElement('a', node, { href: node.url, title: node.title ?? null });
    case 'image':
      return openingTag('img', { src: node.url, alt: node.alt ?? '', title: node.title ?? null });
    case 'list':
      return htmlOfList(node);
    case 'table':
      return htmlOfTable(node);
    case 'footnoteReference':
      return `<sup>${escapeHtmlText(node.label ?? node.identifier)}</sup>`;
    case 'footnoteDefinition':
      return withMark(`<sup>${escapeHtmlText(node.label ?? node.identifier)}</sup> `, htmlInside(node));
    case 'root':
      return htmlInside(node);
    case 'paragraph':
      return inElement('p', node);
    case 'blockquote':
      return inElement('blockquote', node);
    case 'strong':
      return inElement('strong', node);
    case 'emphasis':
      return inElement('em', node);
    case 'delete':
      return inElement('del', node);
    default:
      // The parser makes no others.
      return '';
  }
}

function inElement(name: string, node: Parents, attributes: Parameters<typeof openingTag>[1] = {}): string {
  return `${openingTag(name, attributes)}${htmlInside(node)}</${name}>`;
}

function htmlInside({ children }: Parents): string {
  return (children as readonly Nodes[]).map(htmlOfNode).join('');
}

/** The texts of a list without empty lines are no paragraphs. */
function htmlOfList({ ordered, start, spread, children }: List): string {
  const isLoose = spread || children.some((item) => item.spread);
  const items = children.map(({ checked, children: blocks }) => {
    const texts = blocks.map((block) =>
      block.type === 'paragraph' && !isLoose ? htmlInside(block) : htmlOfNode(block),
    );
    // Fields of a form are taken out later, and with them it would be lost what is done.
    const box = typeof checked === 'boolean' ? `${checked ? '☑' : '☐'} ` : '';
    return `<li>${withMark(box, texts.join(''))}</li>`;
  });
  const name = ordered ? 'ol' : 'ul';
  return `${openingTag(name, { start: ordered ? String(start ?? 1) : null })}${items.join('')}</${name}>`;
}

/** Puts the mark into the first paragraph, if the HTML begins with one. */
function withMark(mark: string, html: string): string {
  const at = html.startsWith('<p>') ? '<p>'.length : 0;
  return html.slice(0, at) + mark + html.slice(at);
}

function htmlOfTable({ align, children }: Table): string {
  const [head = '', ...rows] = children.map((row, index) => {
    const cells = row.children.map((cell, column) => {
      return inElement(index === 0 ? 'th' : 'td', cell, { align: align?.[column] ?? null });
    });
    return `<tr>${cells.join('')}</tr>`;
  });
  return `<table><thead>${head}</thead><tbody>${rows.join('')}</tbody></table>`;
}
