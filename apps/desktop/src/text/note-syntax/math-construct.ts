/**
 * Takes math out of the Markdown parser's hands, so that `$a_1 * b_1$` isn't read as emphasis. The whole formula becomes
 * one token; display math (`$$`) may span lines.
 */
import { asciiDigit, markdownLineEnding, markdownLineEndingOrSpace, unicodeWhitespace } from 'micromark-util-character';
import type { Code, Construct, State, Tokenizer } from 'micromark-util-types';

declare module 'micromark-util-types' {
  interface TokenTypeMap {
    qvMath: 'qvMath';
    qvMathData: 'qvMathData';
  }
}

const DOLLAR = 36;
const BACKSLASH = 92;

const tokenize: Tokenizer = (effects, ok, nok) => {
  // Set by a second dollar right after the first; it decides whether line endings are allowed and
  // how the formula closes.
  let display = false;
  let empty = true;
  let afterBlank = false;
  let inData = false;

  const open: State = (code) => {
    effects.enter('qvMath');
    consume(code);
    return afterDollar;
  };
  const afterDollar: State = (code) => {
    display = code === DOLLAR;
    // Inline math can't begin with a blank, so "$ 5" stays text.
    if (!display) return isBlank(code) ? nok(code) : content(code);
    consume(code);
    return content;
  };
  const content: State = (code) => {
    if (code === null || (markdownLineEnding(code) && !display)) return nok(code);
    if (markdownLineEnding(code)) return lineEnding(code);
    if (code === DOLLAR) return close(code);
    consumeContent(code);
    return code === BACKSLASH ? escaped : content;
  };
  // Takes the character after a backslash unseen, so the middle dollar of `$a\$b$` doesn't close.
  // A line ending or the end of input goes back to content, which has the rules for them.
  const escaped: State = (code) => {
    if (code === null || markdownLineEnding(code)) return content(code);
    consumeContent(code);
    return content;
  };
  // Only display math gets here. The line ending is a token of its own, so the data token ends
  // before it and the next consume opens another.
  const lineEnding: State = (code) => {
    exitData();
    effects.enter('lineEnding');
    effects.consume(code);
    effects.exit('lineEnding');
    return content;
  };
  const close: State = (code) => {
    // Display math checks for emptiness only at its second closing dollar, because the first may
    // still be part of the formula.
    if (!display && (empty || afterBlank)) return nok(code);
    consume(code);
    return display ? closeDisplay : closeInline;
  };
  // A digit behind the closing dollar refuses the match, so "$5-$10" stays text.
  const closeInline: State = (code) => (asciiDigit(code) ? nok(code) : done(code));
  const closeDisplay: State = (code) => {
    if (code !== DOLLAR) {
      // One dollar alone belongs to the formula.
      empty = false;
      return content(code);
    }
    if (empty) return nok(code);
    consume(code);
    return done;
  };
  const done: State = (code) => {
    exitData();
    effects.exit('qvMath');
    return ok(code);
  };

  // Opens the data token only when there is a character for it, so none is empty. The dollars go
  // into it too.
  const consume = (code: Code): void => {
    if (!inData) effects.enter('qvMathData');
    inData = true;
    effects.consume(code);
  };
  const consumeContent = (code: Code): void => {
    consume(code);
    afterBlank = isBlank(code);
    empty &&= afterBlank;
  };
  const exitData = (): void => {
    if (inData) effects.exit('qvMathData');
    inData = false;
  };
  return open;
};

export const mathConstruct: Construct = {
  name: 'qvMath',
  // When `$$` finds no end, its second dollar can't start inline math either.
  previous: (code) => code !== DOLLAR && code !== BACKSLASH,
  tokenize,
};

function isBlank(code: Code): boolean {
  return code === null || markdownLineEndingOrSpace(code) || unicodeWhitespace(code);
}
