/**
 * Finds the tokens of code and guesses its language. The highlighter and its languages are in this module alone: it is
 * loaded when a code block first comes near the screen, and a note without code never pays for it.
 */
import type { Emitter, HighlightOptions, HighlightResult, LanguageFn } from 'highlight.js';
import hljs from 'highlight.js/lib/core';
import bash from 'highlight.js/lib/languages/bash';
import c from 'highlight.js/lib/languages/c';
import cpp from 'highlight.js/lib/languages/cpp';
import csharp from 'highlight.js/lib/languages/csharp';
import css from 'highlight.js/lib/languages/css';
import diff from 'highlight.js/lib/languages/diff';
import go from 'highlight.js/lib/languages/go';
import java from 'highlight.js/lib/languages/java';
import javascript from 'highlight.js/lib/languages/javascript';
import json from 'highlight.js/lib/languages/json';
import kotlin from 'highlight.js/lib/languages/kotlin';
import markdown from 'highlight.js/lib/languages/markdown';
import php from 'highlight.js/lib/languages/php';
import python from 'highlight.js/lib/languages/python';
import ruby from 'highlight.js/lib/languages/ruby';
import rust from 'highlight.js/lib/languages/rust';
import scss from 'highlight.js/lib/languages/scss';
import shell from 'highlight.js/lib/languages/shell';
import sql from 'highlight.js/lib/languages/sql';
import swift from 'highlight.js/lib/languages/swift';
import typescript from 'highlight.js/lib/languages/typescript';
import xml from 'highlight.js/lib/languages/xml';
import yaml from 'highlight.js/lib/languages/yaml';
import type { CodeToken } from './code-paint';

/** Each brings its other names along: "js", "html", "yml". */
const LANGUAGES: Readonly<Record<string, LanguageFn>> = {
  bash,
  c,
  cpp,
  csharp,
  css,
  diff,
  go,
  java,
  javascript,
  json,
  kotlin,
  markdown,
  php,
  python,
  ruby,
  rust,
  scss,
  shell,
  sql,
  swift,
  typescript,
  xml,
  yaml,
};

/** What the highlighter's kinds of tokens are painted as. The others keep the colour of what is around them. */
const COLOURS = new Map(
  Object.entries({
    comment: ['comment', 'quote'],
    text: ['string', 'regexp', 'addition', 'code'],
    plain: ['subst'],
    number: ['number', 'literal', 'symbol', 'bullet', 'link', 'meta'],
    name: ['title', 'section', 'name', 'built_in', 'selector-id', 'selector-class'],
    variable: ['variable', 'template-variable', 'deletion'],
    keyword: ['keyword', 'type', 'selector-tag', 'doctag'],
  } satisfies Record<CodeToken['colour'], string[]>).flatMap(([colour, kinds]) =>
    kinds.map((kind) => [kind, colour as CodeToken['colour']] as const),
  ),
);

/** The highlighter may look from each sign of a line up to its end. */
const LONG_LINES = /(?<![^\n])[^\n]{1000,}/g;

/**
 * The parts of code to color. There are none in very long lines, or in a language that the highlighter doesn't know.
 */
export function findTokens(code: string, language: string): CodeToken[] {
  if (!isKnownLanguage(language)) return [];
  const { _emitter: emitter } = highlight(code.replace(LONG_LINES, ''), { language, ignoreIllegals: true });
  const { root } = emitter as Emitter & { readonly root: Scope };
  const tokens = tokensIn(root);
  const left = Array.from(code.matchAll(LONG_LINES), ({ 0: line, index }) => ({ at: index, length: line.length }));
  for (const { at, length } of left) {
    for (const token of tokens) {
      if (token.from >= at) token.from += length;
      if (token.to > at) token.to += length;
    }
  }
  return tokens;
}

/** Scopes may lie in each other by the thousand, deeper than functions can call themselves. */
function tokensIn(root: Scope): Writable<CodeToken>[] {
  const tokens: Writable<CodeToken>[] = [];
  const open = [{ scope: root, from: 0, next: 0 }];
  let offset = 0;
  for (let inner = open.at(-1); inner; inner = open.at(-1)) {
    const child = inner.scope.children[inner.next];
    inner.next += 1;
    if (typeof child === 'string') offset += child.length;
    else if (child) open.push({ scope: child, from: offset, next: 0 });
    else {
      // A "title.function" is a title.
      const colour = COLOURS.get((inner.scope.scope ?? '').replace(/\..*/, ''));
      if (colour) tokens.push({ from: inner.from, to: offset, colour });
      open.pop();
    }
  }
  return tokens;
}

type Writable<Record> = { -readonly [Name in keyof Record]: Record[Name] };

/** The highlighter's own tree, which it would write as HTML. */
interface Scope {
  readonly scope?: string;
  readonly children: readonly (Scope | string)[];
}

export function isKnownLanguage(name: string): boolean {
  return highlighter.getLanguage(name) !== undefined;
}

/** Enough to tell by; all languages together take a second for 50,000 characters. */
const SAMPLE_LENGTH = 2_000;

/** The language that fits best, or an empty text. Each gets a turn of its own, so that the page stays quick. */
export async function guessLanguage(code: string, signal: AbortSignal): Promise<string> {
  const sample = code.slice(0, SAMPLE_LENGTH);
  let best = { language: '', relevance: 0 };
  for (const language of Object.keys(LANGUAGES).filter(highlighter.autoDetection)) {
    await new Promise((resolve) => setTimeout(resolve));
    if (signal.aborted) break;
    const { relevance } = highlight(sample, { language, ignoreIllegals: false });
    if (relevance > best.relevance) best = { language, relevance };
  }
  return best.language;
}

const highlighter = hljs.newInstance();
for (const [name, define] of Object.entries(LANGUAGES)) highlighter.registerLanguage(name, define);

const LONGEST_MS = 250;
let deadline = Infinity;

/** Answers what it has found when the time is over. */
function highlight(code: string, options: HighlightOptions): HighlightResult {
  deadline = performance.now() + LONGEST_MS;
  return highlighter.highlight(code, options);
}

type EmitterClass = new (options: unknown) => Emitter;
const { constructor: TokenTree } = highlighter.highlight('', { language: 'json' })._emitter;

/** Hears of each token, and of the text between them. The highlighter catches what is thrown there. */
class TimedTokenTree extends (TokenTree as EmitterClass) {
  override addText(text: string): void {
    if (performance.now() > deadline) throw new Error('The code takes too long to colour.');
    super.addText(text);
  }
}
highlighter.configure({ __emitter: TimedTokenTree });
