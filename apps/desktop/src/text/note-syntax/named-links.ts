/**
 * Takes links to notes whose names hold signs of Markdown, such as `[[a*b*c]]`, out of the Markdown parser's hands before it
 * reads the signs, and embeds of such notes. All others are found in the text that it leaves.
 */
import { markdownLineEnding } from 'micromark-util-character';
import { decodeString } from 'micromark-util-decode-string';
import type { Construct, State, Token, Tokenizer } from 'micromark-util-types';
import { parseWikiLinkSource } from '../note-text/wiki-links';

declare module 'micromark-util-types' {
  interface TokenTypeMap {
    qvNamedLink: 'qvNamedLink';
    qvNamedEmbed: 'qvNamedEmbed';
  }
}

const [EXCLAMATION, PARENTHESIS, OPENING, CLOSING, CARET] = [33, 40, 91, 93, 94];

const tokenize: Tokenizer = function tokenize(effects, ok, nok) {
  const { defined } = this.parser;
  let token: Token | undefined;
  let depth = 0;

  const open: State = (code) => {
    token = effects.enter(code === EXCLAMATION ? 'qvNamedEmbed' : 'qvNamedLink');
    if (code !== EXCLAMATION) return bracket(code);
    effects.consume(code);
    return bracket;
  };
  const bracket: State = (code) => {
    if (code !== OPENING) return nok(code);
    effects.consume(code);
    depth += 1;
    return depth === 2 ? name : bracket;
  };
  const name: State = (code) => {
    if (code === null || markdownLineEnding(code) || code === OPENING) return nok(code);
    effects.consume(code);
    return code === CLOSING ? close : name;
  };
  const close: State = (code) => {
    if (code !== CLOSING || !token) return nok(code);
    effects.consume(code);
    effects.exit(token.type);
    return end;
  };
  const end: State = (code) => {
    const link = token ? this.sliceSerialize(token).replace(/^!/, '') : '';
    if (code === PARENTHESIS || !isMisread(link) || defined.includes(identifierOf(link.slice(2, -2)))) return nok(code);
    return code === OPENING && defined.length > 0 ? effects.check(noReference, ok, nok)(code) : ok(code);
  };
  return open;
};

/** Whether the parser would find something else in a link. What its author escaped is for the text that the parser leaves. */
function isMisread(link: string): boolean {
  const written = link.replaceAll('\\|', '|');
  return SIGNS.test(link) && !ADDRESS.test(link) && decodeString(written) === written && !!parseWikiLinkSource(link);
}

const SIGNS = /[*`~<$@]|:\/\/|www\.|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/iu;
/** Somebody who puts a web address into brackets wants to open it. */
const ADDRESS = /^\[\[\s*(?:https?:\/\/|www\.)/i;

/** The name of a definition as the parser compares it. */
function identifierOf(name: string): string {
  return name.replace(/\s+/g, ' ').trim().toLowerCase().toUpperCase();
}

/** Another link, or a footnote. */
const noReference: Construct = {
  partial: true,
  tokenize: (effects, ok, nok) => {
    const second: State = (code) => (code === OPENING || code === CARET ? ok(code) : nok(code));
    return (code) => {
      effects.enter('data');
      effects.consume(code);
      effects.exit('data');
      return second;
    };
  },
};

export const namedLinkConstruct: Construct = { name: 'qvNamedLink', tokenize };
