/**
 * Keeps the Markdown parser from reading a text again and again: it would look for the end of a comment from each of its
 * beginnings, and for the beginning of a footnote's name from each bracket. What it reads stays the same.
 */
import type { Construct, Extension, State, TokenizeContext } from 'micromark-util-types';
import type { Processor } from 'unified';

const [LESS, EXCLAMATION, QUESTION, OPENING] = [60, 33, 63, 91];

/** By what it ends with: where the next end stands in a text, as far as it was looked for. */
const nextEnds = new WeakMap<TokenizeContext, Map<string, number>>();

/** Looks for the end of a comment, an instruction or a declaration, and for each kind only once. */
const htmlEnd: Construct = {
  partial: true,
  tokenize(effects, ok, nok) {
    const ends = nextEnds.get(this) ?? new Map<string, number>();
    nextEnds.set(this, ends);
    const { offset: from } = this.now();
    let end = '';
    let read = '';

    const opening: State = (code) => {
      effects.enter('data');
      effects.consume(code);
      if (code !== QUESTION) return kind;
      end = '?>';
      return known;
    };
    const kind: State = (code) => {
      if (code === null || code < 0) return nok(code);
      end = HTML_ENDS.get(code) ?? '>';
      return known(code);
    };
    const known: State = (code) => {
      const next = ends.get(end) ?? 0;
      if (next === Infinity) return nok(code);
      return from < next ? ok(code) : search(code);
    };
    const search: State = (code) => {
      if (read.endsWith(end)) ends.set(end, this.now().offset);
      else if (code === null) ends.set(end, Infinity);
      else {
        read = (read + (code < 0 ? ' ' : String.fromCharCode(code))).slice(-3);
        effects.consume(code);
        return search;
      }
      return read.endsWith(end) ? ok(code) : nok(code);
    };
    return opening;
  },
};

/** Behind "<!". */
const HTML_ENDS: ReadonlyMap<number, string> = new Map([
  [45, '-->'],
  [OPENING, ']]>'],
]);

/** Takes a "<" for text when what it would begin has no end. */
const endlessHtml: Construct = {
  name: 'qvEndlessHtml',
  tokenize(effects, ok, nok) {
    const text: State = (code) => {
      effects.exit('data');
      return ok(code);
    };
    return (code) => {
      effects.enter('data');
      effects.consume(code);
      return (next) =>
        next === EXCLAMATION || next === QUESTION ? effects.check(htmlEnd, nok, text)(next) : nok(next);
    };
  },
};

export const steadyHtml: Extension = { text: { [LESS]: endlessHtml } };

/** For a processor that knows footnotes already. */
export function steadySyntax(this: Processor): void {
  const extensions = (this.data().micromarkExtensions ??= []);
  for (const { text = {} } of extensions.flat() as Extension[]) {
    for (const construct of Object.values(text).flat()) {
      if (construct?.name === 'gfmPotentialFootnoteCall') searchOnlyWithFootnotes(construct);
    }
  }
  extensions.push(steadyHtml);
}

const steady = new WeakSet<Construct>();

function searchOnlyWithFootnotes(construct: Construct): void {
  if (steady.has(construct)) return;
  steady.add(construct);
  const { tokenize } = construct;
  construct.tokenize = function (effects, ok, nok) {
    const { gfmFootnotes = [] } = this.parser as { readonly gfmFootnotes?: readonly string[] };
    return gfmFootnotes.length > 0 ? tokenize.call(this, effects, ok, nok) : nok;
  };
}
