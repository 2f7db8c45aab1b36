/**
 * What the Markdown parser learns: formulas, canonical links and links with signs of Markdown in them are read whole, as they
 * stand. All other conventions are found in the text that it leaves.
 */
import type { CompileContext, Token } from 'mdast-util-from-markdown';
import type {} from 'mdast-util-gfm-table';
import { canonicalLinkConstruct } from './canonicalLinkConstruct';
import { mathConstruct } from './math-construct';
import { namedLinkConstruct } from './named-links';
import { plainBracketsConstruct } from './plain-brackets';

declare module 'mdast' {
  interface RootContentMap {
    qvMarkdownConvention: Literal & { type: 'qvMarkdownConvention' };
    qvWikiLink: Literal & { type: 'qvWikiLink' };
  }
}

export const wholeSyntax = {
  read: {
    text: {
      [33]: namedLinkConstruct,
      [36]: mathConstruct,
      [91]: [canonicalLinkConstruct, plainBracketsConstruct, namedLinkConstruct],
    },
  },
  build: {
    enter: {
      qvMath: openAs('qvMarkdownConvention'),
      qvCanonicalWikiLink: openAs('qvWikiLink'),
      qvNamedLink: openAs('qvWikiLink'),
      qvNamedEmbed: openAs('qvMarkdownConvention'),
    },
    exit: { qvMath: close, qvCanonicalWikiLink: close, qvNamedLink: close, qvNamedEmbed: close },
  },
};

function openAs(type: 'qvMarkdownConvention' | 'qvWikiLink') {
  return function (this: CompileContext, token: Token): void {
    const written = this.sliceSerialize(token).replace(/\r\n?/g, '\n');
    this.enter({ type, value: this.data.inTable ? withoutTableEscapes(written) : written }, token);
  };
}

function close(this: CompileContext, token: Token): void {
  this.exit(token);
}

/** Reads "\|" as a plain pipe, which is how a table writes one, also in code. */
function withoutTableEscapes(written: string): string {
  return written.replace(/\\([\\|])/g, (pair, character) => (character === '|' ? character : pair));
}
