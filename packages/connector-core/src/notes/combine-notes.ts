/**
 * One text of many notes: each becomes a section under its title. Nothing is rewritten, save what would mean something else among
 * the others: front matter, and the labels of footnotes and links that several notes use.
 */
import { essence } from './note-text-compare';
import { endOfFrontMatter, endOfPreferences } from './note-head';
import { markupMap } from './note-markup';
import { type FoundLabel, labelKey, labelsOf } from './reference-labels';

export interface CombineSource {
  readonly id: string;
  readonly title: string;
  readonly content: string;
  readonly audioUrl: string | null;
  readonly mediaSizes: Readonly<Record<string, unknown>> | null;
}

export const COMBINE_LABELS = {
  es: { untitled: 'Sin título', incomplete: '(incompleta)' },
  en: { untitled: 'Untitled', incomplete: '(incomplete)' },
} as const;

export const LONGEST_COMBINED_NOTE = 2_000_000;

type Titled = Pick<CombineSource, 'title' | 'content'>;

export function combineNotes(sources: readonly Titled[], untitled: string = COMBINE_LABELS.en.untitled): string {
  return sectionsOf(sources, untitled).join('\n\n');
}

function sectionsOf(sources: readonly Titled[], untitled: string): string[] {
  const bodies = withOwnLabels(sources.map(({ content }) => frontMatterAsYamlBlock(content)));
  return sources.map(({ title }, index) => {
    const heading = `## ${title.replace(/\s+/g, ' ').trim() || untitled}`;
    const body = bodies[index] ?? '';
    return body ? `${heading}\n\n${body}${endOfOpenCode(body)}` : heading;
  });
}

/** The sources whose sections the copy doesn't hold, in their order. */
export function unverifiedCombinedSources(
  copy: string,
  sources: readonly (Titled & Pick<CombineSource, 'id'>)[],
  untitled: string = COMBINE_LABELS.en.untitled,
): string[] {
  const held = essence(copy);
  let end = 0;
  return sectionsOf(sources, untitled).flatMap((section, index) => {
    const wanted = essence(section);
    const place = held.indexOf(wanted, end);
    if (place >= 0) end = place + wanted.length;
    const { id = '', content = '' } = sources[index] ?? {};
    return place >= 0 && holdsSource(section, content) ? [] : [id];
  });
}

/** Whether nothing of the text went when it became a section. There it only gains signs, and loses the dashes around front matter. */
export function holdsSource(section: string, content: string): boolean {
  const [held = '', wanted = ''] = [section, content].map((text) => essence(text).replaceAll('-', ''));
  let found = 0;
  for (let place = 0; place < held.length; place += 1) if (held[place] === wanted[found]) found += 1;
  return found >= wanted.length;
}

/** Writes front matter as a block of code, because in the middle of a note it would be a line and a heading. */
export function frontMatterAsYamlBlock(content: string): string {
  const text = content.replace(/^\uFEFF/, '');
  // Older texts have their preferences above it.
  const start = text.startsWith('---') ? 0 : (endOfPreferences(text, 0) ?? 0);
  const end = endOfFrontMatter(text, start);
  if (end === null) return text;
  const matter = text
    .slice(start, end)
    .replace(/^---\r?\n?/, '')
    .replace(/(?:\r\n|\n|\r)?---[ \t]*[\r\n]*$/, '');
  const runs = matter.match(/`+/g) ?? [];
  const longest = runs.reduce((most, run) => Math.max(most, run.length), 2);
  const fence = '`'.repeat(longest + 1);
  const rest = text.slice(end).replace(/^(?:[ \t]*\r?\n)+/, '');
  return `${text.slice(0, start)}${fence}yaml\n${matter}\n${fence}${rest.trim() ? `\n\n${rest}` : ''}`;
}

/** Closes the code in which a text ends; otherwise the next note would be read as code, too. */
function endOfOpenCode(text: string): string {
  const { openCode } = markupMap(text);
  const opening = openCode ? text.slice(openCode.start, openCode.start + 100).trimStart() : '';
  const ending = CODE_ENDINGS.find(([start]) => start.test(opening))?.[1] ?? /^(?:`{3,}|~{3,})/.exec(opening)?.[0];
  return ending ? `\n${ending}` : '';
}

const CODE_ENDINGS: readonly (readonly [RegExp, string])[] = [
  [/^<!--/, '-->'],
  [/^<\?/, '?>'],
  [/^<!\[CDATA/, ']]>'],
  [/^<!/, '>'],
  [/^<pre/i, '</pre>'],
  [/^<script/i, '</script>'],
  [/^<style/i, '</style>'],
  [/^<textarea/i, '</textarea>'],
];

// Labels

/** Tells labels apart that more than one text uses, so that each footnote and link leads where it did. */
function withOwnLabels(texts: readonly string[]): string[] {
  const labels = texts.map(labelsOutsideCode);
  const users = new Map<string, Set<number>>();
  for (const [index, found] of labels.entries()) {
    for (const { key } of found) users.set(key, (users.get(key) ?? new Set()).add(index));
  }
  return texts.map((text, index) => {
    const own = labels[index] ?? [];
    // A word in brackets is only a link where its note says what it stands for.
    const defined = new Set(own.filter(({ isDefinition }) => isDefinition).map(({ key }) => key));
    const shared = own.filter(({ key }) => {
      return (users.get(key)?.size ?? 0) > 1 && (key.startsWith('[^') || defined.has(key));
    });
    return renamed(text, shared, (written) => ownLabel(written, index + 1, users));
  });
}

/** A label in code is none. Its own words may be code, and count as they are written. */
function labelsOutsideCode(text: string): FoundLabel[] {
  const markup = markupMap(text);
  const { withoutCode } = markup;
  return labelsOf(text, markup).filter(({ place, written }) => {
    return withoutCode[place] === '[' && withoutCode[place + written.length - 1] === ']';
  });
}

function ownLabel(written: string, number: number, taken: ReadonlyMap<string, unknown>): string {
  const sign = written.startsWith('[^') ? '[^' : '[';
  const own = `${sign}${number}-${written.slice(sign.length)}`;
  return taken.has(labelKey(own)) ? ownLabel(own, number, taken) : own;
}

function renamed(text: string, labels: readonly FoundLabel[], rename: (written: string) => string): string {
  const parts: string[] = [];
  let end = 0;
  for (const { written, place, isDefinition } of labels) {
    const after = place + written.length;
    if (place < end || text[place - 1] === '\\') continue;
    const isName = isDefinition || written.startsWith('[^') || text[place - 1] === ']';
    // The words of a link that names another label or its address.
    if (!isName && /^(?:\(|\[[^\]])/.test(text.slice(after, after + 2))) continue;
    parts.push(text.slice(end, place), isName ? rename(written) : written + rename(written));
    end = !isName && text.startsWith('[]', after) ? after + 2 : after;
  }
  return parts.join('') + text.slice(end);
}

// What belongs to the notes beside their text

/** The recording of the copy: only one that all notes with voice share can play beside every word. */
export function combinedAudio(sources: readonly Pick<CombineSource, 'audioUrl' | 'content'>[]) {
  const voiced = sources.filter(
    ({ audioUrl, content }) => audioUrl || content.includes('data-quenvarlis-block="transcription"'),
  );
  const urls = new Set(voiced.map(({ audioUrl }) => audioUrl).filter(Boolean));
  const [audioUrl = null] = urls.size === 1 ? urls : [];
  return { audioUrl, mixed: voiced.length > 0 && audioUrl === null };
}

export function combinedMediaSizes(sources: readonly Pick<CombineSource, 'mediaSizes'>[]) {
  const sizes = Object.assign({}, ...sources.map(({ mediaSizes }) => mediaSizes)) as Record<string, unknown>;
  return Object.keys(sizes).length > 0 ? sizes : undefined;
}
