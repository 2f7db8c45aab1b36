/**
 * Takes brackets that hold a few plain words, as each line of a log does, for the text that they are. To the Markdown parser
 * every closing bracket may end a link, and it moves all that it has read of the paragraph each time.
 */
import type { Construct, State, TokenizeContext, Tokenizer } from 'micromark-util-types';

const [OPENING, CLOSING, PARENTHESIS, CLOSING_PARENTHESIS] = [91, 93, 40, 41];

const tokenize: Tokenizer = function tokenize(effects, ok, nok) {
  // Any word could be the name of a link then.
  const hasDefinitions = this.parser.defined.length > 0;
  let words = '';
  let depth = 0;

  const open: State = (code) => {
    if (hasDefinitions) return nok(code);
    effects.enter('data');
    return brackets(code);
  };
  const brackets: State = (code) => {
    if (code !== OPENING || depth === 2) return inside(code);
    effects.consume(code);
    depth += 1;
    return brackets;
  };
  const inside: State = (code) => {
    const letter = code === null || code < 0 ? '' : String.fromCharCode(code);
    if (code === CLOSING && !MAY_BE_MORE.test(words)) return close(code);
    if (!PLAIN.test(letter)) return nok(code);
    words += letter;
    effects.consume(code);
    return inside;
  };
  const end: State = (code) => {
    effects.exit('data');
    return ok(code);
  };
  const close: State = (code) => {
    if (depth === 0) {
      const known = nextParentheses.get(this) ?? 0;
      if (code !== PARENTHESIS || known === Infinity) return end(code);
      return this.now().offset < known ? nok(code) : effects.check(addressEnd, nok, end)(code);
    }
    if (code !== CLOSING) return nok(code);
    effects.consume(code);
    depth -= 1;
    return close;
  };
  return open;
};

/** Where the next closing parenthesis of a text stands: it is looked for once, however many brackets are before it. */
const nextParentheses = new WeakMap<TokenizeContext, number>();

/** Without one behind them, brackets and a parenthesis are no link. */
const addressEnd: Construct = {
  partial: true,
  tokenize(effects, ok, nok) {
    const search: State = (code) => {
      const isFound = code === CLOSING_PARENTHESIS;
      if (isFound || code === null) nextParentheses.set(this, isFound ? this.now().offset : Infinity);
      if (isFound) return ok(code);
      if (code === null) return nok(code);
      effects.consume(code);
      return search;
    };
    return (code) => {
      effects.enter('data');
      return search(code);
    };
  },
};

const PLAIN = /[\p{L}\p{N} .,:;+-]/u;
/** The box of a task, and addresses. */
const MAY_BE_MORE = /^[ xX]?$|www\.|(?<!\S)[^\s:]*:\S*\./i;

export const plainBracketsConstruct: Construct = { name: 'qvPlainBrackets', tokenize };
