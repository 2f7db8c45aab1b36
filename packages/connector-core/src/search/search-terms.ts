/**
 * What a search looks for, and how well a text fits. Capitals and accents don't count, but who typed them right is rewarded. Words
 * without a meaning of their own ("de", "the") count only where there are no others.
 */
import { foldSearchText } from './fold-search-text';

export interface SearchTerms {
  /** All words, folded. */
  readonly phrase: string;
  /** The words that count, folded. */
  readonly terms: readonly string[];
  /** The same as they were typed. */
  readonly exact: readonly string[];
  /** Of a telephone number or the like, however it was written. */
  readonly digits: string | null;
}

const MOST_TERMS = 16;

export function searchTerms(query: string): SearchTerms {
  const folded = wordsOf(foldSearchText(query));
  const significant = folded.filter(isSignificant);
  const terms = [...new Set(significant.length > 0 ? significant : folded)].slice(0, MOST_TERMS);
  const typed = wordsOf(query.normalize('NFC').toLowerCase());
  const isNumber = /^[\d\s+().-]+$/.test(query.trim()) && digitsOf(query).length >= 4;
  return {
    phrase: folded.join(' '),
    terms,
    exact: terms.map((term) => typed.find((word) => foldSearchText(word) === term) ?? term),
    digits: isNumber ? digitsOf(query) : null,
  };
}

const wordsOf = (text: string) => text.match(/[\p{L}\p{N}]+/gu) ?? [];
const digitsOf = (text: string) => text.replace(/\D/g, '');

const SEARCH_STOPWORDS = new Set(
  (
    'a al algo ante como con de del el en entre es esa ese eso esta este esto hay la las le les lo los mas me mi mis muy no nos o ' +
    'para pero por que se si sin sobre su sus te tu tus un una uno unos unas y ya ' +
    'an and are as at be by for from in is it of on or the this to with my your'
  ).split(' '),
);

function isSignificant(word: string): boolean {
  return !SEARCH_STOPWORDS.has(word) && (word.length >= 3 || /^\p{N}+$/u.test(word));
}

// What the backend is asked for: it compares accents

const MOST_VARIANTS = 3;
const MOST_SPELLINGS = 15;

/** Up to three texts, each with the spellings of one word. The longest words come first, being the rarest. */
export function searchQueryVariants(query: string): readonly string[] {
  const words = (query.normalize('NFC').match(/[\p{L}\p{M}\p{N}]+/gu) ?? []).filter((word) => word.length >= 2);
  const significant = words.filter((word) => isSignificant(foldSearchText(word)));
  const typed = new Map<string, Set<string>>();
  for (const word of significant.length > 0 ? significant : words) {
    const folded = foldSearchText(word);
    typed.set(folded, (typed.get(folded) ?? new Set()).add(word.toLowerCase()));
  }
  const variants = [...typed]
    .toSorted(([a], [b]) => b.length - a.length)
    .slice(0, MOST_VARIANTS)
    .map(([folded, spellings]) => spellingsOf(folded, spellings));
  // A number may be stored without the blanks with which it is typed.
  const { digits } = searchTerms(query);
  if (digits && !typed.has(digits)) variants[0]?.push(digits);
  return variants.length > 0 ? variants.map((spellings) => spellings.join(' ')) : [query.trim()];
}

function spellingsOf(folded: string, typed: ReadonlySet<string>): string[] {
  const others = [...typed].filter((word) => word !== folded).slice(0, MOST_SPELLINGS);
  const accented = accentVariants(folded).filter((word) => !typed.has(word));
  return [...accented.slice(0, MOST_SPELLINGS - others.length), ...others, folded];
}

const ACCENTS: Readonly<Record<string, readonly string[]>> = { a: ['á'], e: ['é'], i: ['í'], o: ['ó'], u: ['ú', 'ü'] };

/** The word with one accent, the last vowel first. */
function accentVariants(word: string): readonly string[] {
  const variants = Array.from(word.matchAll(/[aeiou]/g), ({ 0: vowel, index }) =>
    (ACCENTS[vowel] ?? []).map((accented) => word.slice(0, index) + accented + word.slice(index + 1)),
  );
  return variants.toReversed().flat();
}

// How well a text fits

export interface SearchMatch {
  /** "partial" where some words are missing. */
  readonly match: 'phrase' | 'all' | 'partial';
  readonly score: number;
}

/** Undefined where it doesn't fit. */
export function scoreSearchMatch(title: string, body: string, terms: SearchTerms): SearchMatch | undefined {
  const count = terms.terms.length;
  if (count === 0) return undefined;
  const [inTitle, inBody] = [matchSearchText(title, terms), matchSearchText(body, terms)];
  const hits = terms.terms.filter((_, place) => inTitle.matched[place] || inBody.matched[place]);
  const hasPhrase = inTitle.phrase || inBody.phrase;
  const hasAll = hits.length === count;
  if (!hasPhrase && !hasAll && !hits.some((term) => term.length >= 4)) return undefined;
  const score =
    scoreOf(inTitle, count, { phrase: 100, all: 50, strength: 20, exact: 6 }) +
    scoreOf(inBody, count, { phrase: 40, all: 20, strength: 8, exact: 3 });
  return { match: hasPhrase ? 'phrase' : hasAll ? 'all' : 'partial', score: Math.round(score * 100) / 100 };
}

type Weights = Readonly<Record<'phrase' | 'all' | 'strength' | 'exact', number>>;

function scoreOf({ phrase, matched, strength, exact }: TextMatch, count: number, weights: Weights): number {
  const whole = (phrase ? weights.phrase : 0) + (matched.every(Boolean) ? weights.all : 0);
  return whole + (weights.strength * strength + weights.exact * exact) / count;
}

interface TextMatch {
  readonly phrase: boolean;
  /** For each term, whether it is there. */
  readonly matched: readonly boolean[];
  readonly strength: number;
  /** How many stand there as they were typed. */
  readonly exact: number;
}

function matchSearchText(text: string, { phrase, terms, exact, digits }: SearchTerms): TextMatch {
  const folded = haystackOf(foldSearchText(text));
  const typed = haystackOf(text.normalize('NFC').toLowerCase());
  const hits = terms.map((term) => termHit(folded, term));
  return {
    phrase: (phrase !== '' && folded.includes(` ${phrase} `)) || (digits !== null && digitsOf(text).includes(digits)),
    matched: hits.map((hit) => hit > 0),
    strength: hits.reduce((sum, hit) => sum + hit, 0),
    exact: exact.filter((word, place) => hits[place] && termHit(typed, word)).length,
  };
}

const haystackOf = (text: string) => ` ${wordsOf(text).join(' ')} `;

/** The beginning of a word counts for less. */
function termHit(haystack: string, term: string): number {
  if (haystack.includes(` ${term} `)) return 1;
  return term.length >= 4 && haystack.includes(` ${term}`) ? 0.6 : 0;
}
