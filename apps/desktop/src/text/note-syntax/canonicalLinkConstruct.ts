/**
 * Takes canonical wiki links out of the Markdown parser's hands before it reads brackets, emphasis or code in their
 * titles. It runs at every "[", so it gives up at the first character that doesn't fit.
 */
import { parseEntityWikiTarget } from '@quenvarlis/connector-core/notes/note-links';
import { markdownLineEnding } from 'micromark-util-character';
import type { Construct, State, Tokenizer } from 'micromark-util-types';
import { CANONICAL_LINK_START, findWikiLinkClose, wikiLinkAt } from '../note-text/wiki-links';

declare module 'micromark-util-types' {
  interface TokenTypeMap {
    qvCanonicalWikiLink: 'qvCanonicalWikiLink';
  }
}

const TAB = -2;
/** The parser pads a tab with these; they are no text. */
const VIRTUAL_SPACE = -1;

const tokenizeLink: Tokenizer = (effects, ok, nok) => {
  let length = 0;

  const readAhead: Construct = {
    partial: true,
    tokenize: (_effects, found, missing) => {
      let text = '';
      // Looking for the end each time the text has doubled keeps the whole search linear.
      let lookAt = CANONICAL_LINK_START.length * 2;
      const collect: State = (code) => {
        if (code === null || markdownLineEnding(code)) return finish(code);
        if (code !== VIRTUAL_SPACE) text += code === TAB ? '\t' : String.fromCharCode(code);
        if (text.length <= CANONICAL_LINK_START.length && !CANONICAL_LINK_START.startsWith(text)) return missing(code);
        effects.consume(code);
        if (text.length < lookAt) return collect;
        lookAt = text.length * 2;
        return findWikiLinkClose(text, 0).settled ? finish : collect;
      };
      const finish: State = (code) => {
        const link = text.startsWith(CANONICAL_LINK_START) ? wikiLinkAt(text, 0) : null;
        if (!link || !parseEntityWikiTarget(link.target)) return missing(code);
        length = link.to;
        return found(code);
      };
      return (code) => {
        effects.enter('qvCanonicalWikiLink');
        return collect(code);
      };
    },
  };

  const open: State = (code) => {
    effects.enter('qvCanonicalWikiLink');
    return take(code);
  };
  const take: State = (code) => {
    if (length === 0) {
      effects.exit('qvCanonicalWikiLink');
      return ok(code);
    }
    if (code !== VIRTUAL_SPACE) length -= 1;
    effects.consume(code);
    return take;
  };
  return effects.check(readAhead, open, nok);
};

export const canonicalLinkConstruct: Construct = { name: 'qvCanonicalWikiLink', tokenize: tokenizeLink };
