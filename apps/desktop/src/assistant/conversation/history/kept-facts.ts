/**
 * Figures and names from what a model is no longer shown. They are short, and they are what it can't guess: with them it still knows
 * the price and the people, though the message with them was condensed or left out.
 */

const PREFIX = 'Figures and names kept: ';
const SEPARATOR = '; ';
const MOST_FACTS = 80;
const MOST_NAMES = 400;
const FEWEST_DIGITS = 3;
const SHORTEST_NAME = 3;

/** The memory of a conversation, without its lines of facts, and those. */
export function splitKeptFacts(memory: string): { readonly body: string; readonly facts: readonly string[] } {
  const lines = memory.split('\n');
  const isFacts = (line: string) => line.startsWith(PREFIX);
  const facts = lines.filter(isFacts).flatMap((line) => line.slice(PREFIX.length).split(SEPARATOR));
  return {
    body: lines.filter((line) => !isFacts(line)).join('\n'),
    facts: facts.map((fact) => fact.trim()).filter((fact) => fact !== ''),
  };
}

/** One line with as many facts as fit, the figures first. Empty when none does. */
export function keptFactsLine(older: readonly string[], newer: readonly string[], budget: number): string {
  const facts = new Map<string, string>();
  for (const fact of [...older, ...newer]) {
    const key = isFigure(fact) ? digitsOf(fact) : fact;
    if (!facts.has(key)) facts.set(key, fact);
  }
  const all = [...facts.values()];
  const ordered = [...all.filter(isFigure), ...all.filter((fact) => !isFigure(fact))];
  const kept = packWithin(ordered, Infinity, budget - PREFIX.length);
  return kept.length === 0 ? '' : PREFIX + kept.join(SEPARATOR);
}

const isFigure = (fact: string) => /^\d/.test(fact);
/** 1.250 and 1250 are the same figure. */
const digitsOf = (figure: string) => figure.replace(/\D/g, '');

/** The first items for which there is room. A smaller one may still fit behind one that doesn't. */
function packWithin(items: readonly string[], most: number, budget: number): string[] {
  const packed: string[] = [];
  let left = budget;
  for (const item of items) {
    if (packed.length >= most) break;
    const cost = item.length + (packed.length === 0 ? 0 : SEPARATOR.length);
    if (cost > left) continue;
    left -= cost;
    packed.push(item);
  }
  return packed;
}

/** The facts that only the dropped texts hold: the longest figures first, then names. */
export function extractKeptFacts(
  dropped: readonly string[],
  kept: string,
  budget: number,
  most = MOST_FACTS,
): readonly string[] {
  const known = new Set(figuresIn(kept).map(digitsOf));
  const figures = new Map<string, string>();
  const names = new Set<string>();
  for (const text of dropped) {
    for (const figure of figuresIn(text)) {
      const digits = digitsOf(figure);
      if (!known.has(digits) && !figures.has(digits)) figures.set(digits, figure);
    }
    for (const name of names.size < MOST_NAMES ? namesIn(text) : []) {
      if (names.size < MOST_NAMES && !kept.includes(name)) names.add(name);
    }
  }
  const longestFirst = [...figures].toSorted(([a], [b]) => b.length - a.length).map(([, figure]) => figure);
  const all = [...names];
  const whole = all.filter((name) => !all.some((other) => other !== name && other.includes(name)));
  return packWithin([...longestFirst, ...whole], most, budget);
}

function figuresIn(text: string): string[] {
  const figures = text.match(/(?<![\p{L}\d])\d(?:[\d.,]*\d)?/gu) ?? [];
  return figures.filter((figure) => digitsOf(figure).length >= FEWEST_DIGITS);
}

const WORD = String.raw`\p{Lu}[\p{L}\p{M}\p{N}'’-]*`;
const LINK = '(?:de|del|la|las|los|da|do|dos|di|van|von|y|e|of|and)';
const NAME = new RegExp(String.raw`(?<![\p{L}\p{N}])${WORD}(?:(?: ${LINK})* ${WORD})*`, 'gu');

function namesIn(text: string): string[] {
  return [...text.matchAll(NAME)].flatMap(({ 0: run, index }) => {
    const name = opensSentence(text.slice(Math.max(0, index - 12), index)) ? withoutFirstWord(run) : run;
    return name.length >= SHORTEST_NAME ? [name] : [];
  });
}

/** Whether a sentence begins here: its first word has a capital, which then doesn't mark a name. */
function opensSentence(before: string): boolean {
  return /(?:^|[.!?…:;\n])["'“”‘’«¿¡([\s-]*$/u.test(before) || /^[\s>*#-]*$/.test(before);
}

function withoutFirstWord(run: string): string {
  return run.match(/ (\p{Lu}.*)$/u)?.[1] ?? '';
}
