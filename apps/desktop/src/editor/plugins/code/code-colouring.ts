/**
 * Finds the tokens of one code block: once it comes near the screen, then after each change. A long block waits for a
 * pause in typing, and a guess at its language for a longer one; until then the tokens move with the text.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { attributesOf } from '@/text/note-schema/note-types';
import { type CodeToken, paintSoon, type PaintedCode, setNearScreen } from './code-paint';

interface CodeColouring {
  readonly update: (block: Node) => void;
  readonly stop: () => void;
}

const LONG_CODE = 5_000;
const TYPING_PAUSE_MS = 150;
const GUESS_PAUSE_MS = 1_000;

/** `element` holds the code and nothing else. */
export function createCodeColouring(element: Element, first: Node): CodeColouring {
  let block = first;
  let tokens: readonly CodeToken[] = [];
  /** The language of a block that names none, as far as one can tell. */
  let guess = '';
  let isColoured = false;
  let wasNear = false;
  let current = new AbortController();

  const colour = async (signal: AbortSignal) => {
    const { findTokens, isKnownLanguage, guessLanguage } = await import('./code-tokens');
    const code = block.textContent;
    const language = String(attributesOf(block, 'code_block').language);
    const colourAs = (name: string) => {
      tokens = findTokens(code, name);
      paintSoon();
    };

    if (isColoured && code.length > LONG_CODE) await pause(TYPING_PAUSE_MS);
    if (signal.aborted) return;
    if (isKnownLanguage(language)) {
      colourAs(language);
    } else {
      colourAs(guess);
      if (isColoured) await pause(GUESS_PAUSE_MS);
      const better = await guessLanguage(code, signal);
      if (signal.aborted) return;
      if (better !== guess) colourAs(better);
      guess = better;
    }
    isColoured = true;
  };

  const renew = () => {
    current.abort();
    current = new AbortController();
    colour(current.signal).catch((failure: unknown) => logErrorOnly('editor.code.colours', failure));
  };

  const painted: PaintedCode = { element, tokens: () => tokens };
  const observer = new IntersectionObserver(
    (entries) => {
      const isNear = entries.at(-1)?.isIntersecting === true;
      setNearScreen(painted, isNear);
      if (isNear && !wasNear) renew();
      wasNear ||= isNear;
    },
    { rootMargin: '100%' },
  );
  observer.observe(element);

  return {
    update: (next) => {
      paintSoon();
      if (next === block) return;
      tokens = moveTokens(tokens, block.textContent, next.textContent);
      block = next;
      if (wasNear) renew();
    },
    stop: () => {
      current.abort();
      observer.disconnect();
      setNearScreen(painted, false);
    },
  };
}

function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}

function moveTokens(tokens: readonly CodeToken[], before: string, after: string): CodeToken[] {
  const grown = after.length - before.length;
  let start = 0;
  while (start < before.length && before[start] === after[start]) start += 1;
  let end = before.length;
  while (end > start && end + grown > start && before[end - 1] === after[end + grown - 1]) end -= 1;

  const move = (offset: number) => {
    if (offset <= start) return offset;
    return offset < end ? start : offset + grown;
  };
  return tokens.map(({ from, to, colour }) => ({ from: move(from), to: move(to), colour }));
}
