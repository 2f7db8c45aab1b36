/** Finds the block of a preview that a short text speaks of. The text may be cut, and have other capitals and signs. */
import { foldTextForMatch } from '@/text/note-text/fold-text';
import { htmlToPlainText } from '@/text/note-text/html-to-text';

const SHORTEST_PART = 4;
const LONGEST_PART = 48;

/** The texts to look for, the surest first. */
export function needlesOf(text: string): string[] {
  const written = collapse(text);
  const plain = withoutTags(written);
  const label = normalize(/\[\[[^[\]|]*\|([^[\]]*)\]\]/.exec(written)?.[1] ?? '');
  const main = normalize(plain || written);
  const isShort = main.length > 0 && main.length < SHORTEST_PART;
  if (isShort) return [...new Set([main, label])].filter((needle) => needle !== '');
  const parts = [plain, written].map((each) => lower(each).slice(0, LONGEST_PART));
  return [...new Set([main, label, ...parts])].filter((needle) => needle.length >= SHORTEST_PART);
}

/** A text as it is compared with needles: the normal form first. */
export type ComparedText = readonly [normal: string, ...others: string[]];

export function comparedText(text: string): ComparedText {
  return [normalize(text), lower(text), normalize(withoutTags(text))];
}

export function matchesNeedle(forms: ComparedText, needle: string): boolean {
  if (needle.length < SHORTEST_PART) return forms.includes(needle);
  const [normal] = forms;
  return forms.some((form) => form.includes(needle)) || (normal.length >= SHORTEST_PART && needle.includes(normal));
}

function normalize(text: string): string {
  return foldTextForMatch(text).text.trim();
}

function lower(text: string): string {
  return collapse(text).normalize('NFC').toLocaleLowerCase();
}

function withoutTags(text: string): string {
  return htmlToPlainText(text);
}

function collapse(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
