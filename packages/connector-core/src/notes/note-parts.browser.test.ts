/** The editor as the judge over what happens between notes: it must read in the new ones what it read in the old. */
import { noteMarkdown } from '@dev/testing/markdown';
import { mixedNotes, passageOf } from '@dev/testing/mixed-notes';
import type { Node } from '@milkdown/kit/prose/model';
import { expect, test } from 'vitest';
import { readNote } from '@/editor/document/note-head';
import { foldedSectionEnd, isCollapsedHeading } from '@/text/heading-fold/ranges';
import { combineNotes, unverifiedCombinedSources } from './combine-notes';
import { EDITOR_FORMATS_RULE } from './editor-formats';
import { extractRange } from './extract-range';
import { oldHtmlIn } from './old-html';
import { placeIntoTarget } from './place-into-target';
import { groupUnderHeading } from './heading-groups';
import { addNoteLinks } from './link-notes';

/** By hand, VITE_NOTES=10000 finds what a few hundred notes don't show. */
const NOTES = Number(import.meta.env['VITE_NOTES'] ?? 200);
const SEED = Number(import.meta.env['VITE_SEED'] ?? 1);

/**
 * One parser and one writer serve all tests here; they are awaited while the module loads, before
 * any test is registered.
 */
const { parse, write } = await noteMarkdown();

const read = (text: string) => parse(readNote(text).body);

/**
 * Parsing the body and writing it again must give the same characters. A part that was joined
 * badly shows up here, because the editor would store it differently from how it was placed.
 */
function expectKept(text: string): void {
  const { body } = readNote(text);
  expect(write(parse(body)), text).toBe(body);
}

/** All words and letters that a person sees in these notes together, sorted. Those in code stand apart, where that counts. */
function wordsIn(texts: readonly string[], marksCode = true): string {
  // Sorting at the end makes this a comparison of what is there and how often, not of order. A
  // word that is lost or doubled changes the string; one that only moved does not.
  const words: string[] = [];
  for (const text of texts) {
    read(text).descendants((node) => {
      // Nodes such as raw HTML keep their text in the attribute `value` and not in text content.
      // Comments are left out, since nobody sees them in the note.
      const hidden: unknown = node.type.name === 'html_comment' ? null : node.attrs['value'];
      // Text is taken from text blocks alone. A container such as a list would give the words of
      // its children a second time.
      const shown = node.isTextblock ? node.textContent : hidden;
      const mark = marksCode && node.type.spec.code === true ? ' in code' : '';
      // A marked word such as w12w counts as one; outside such words each letter counts by itself.
      // 'w12w ab' gives w12w, a and b, while digits and punctuation are passed over.
      if (typeof shown === 'string') words.push(...(shown.match(/w\d+w|\p{L}/gu) ?? []).map((word) => word + mark));
    });
  }
  return words.sort().join(' ');
}

test('whatever is moved, both notes hold together what one held', () => {
  // Refusals are skipped, so the test counts what went through. Without the check at the end it
  // would also pass if every move were refused.
  let moved = 0;
  for (const { text, other, from, count } of mixedNotes(NOTES, SEED)) {
    const quoted = extractRange(text, passageOf(text, from, count));
    // What somebody says is named by its time.
    const isSpoken = !quoted.ok && quoted.code === 'inside_speaker_turns';
    // Quotes inside the turns of speakers are refused with a code of their own. The same note is
    // then tried with a range of times, so that transcripts are covered too.
    const range = isSpoken ? extractRange(text, { from: String(count * 10), to: '1:00:00' }) : quoted;
    const placed = range.ok && placeIntoTarget(other, range.extracted, undefined, undefined, { allowDuplicate: true });
    if (!placed || !placed.ok) continue;
    const { extracted, remaining } = range;
    // A line that is quoted out of code becomes text.
    const marksCode = extracted.includes('\n');
    // First the cut: the part and the rest hold the words of the source. Then the placing: the
    // target holds its own words and those of the part.
    expect(wordsIn([extracted, remaining], marksCode), text).toBe(wordsIn([text], marksCode));
    expect(wordsIn([placed.content]), placed.content).toBe(wordsIn([extracted, other]));
    for (const one of [remaining, placed.content]) expectKept(one);
    moved += 1;
  }
  // For 200 notes at least 67 must have been moved.
  expect(moved).toBeGreaterThan(NOTES / 3);
}, 600_000);

test('a section that is grouped folds as one block', () => {
  let grouped = 0;
  for (const { text, from } of mixedNotes(NOTES, SEED)) {
    const title = `Title of ${from}`;
    // The note stands here twice: once above the title and once as the section below it, there
    // without its front matter, which would not be read as such in the middle. The heading 'End'
    // and a last paragraph show where the fold must stop.
    const whole = `${text}\n\n## ${title}\n\n${text.replace(/^---[^]*?\n---\r?\n/, '')}\n\n# End\n\nafter`;
    const result = groupUnderHeading(whole, { heading: title, until: 'End', collapse: true });
    if (!result.ok) continue;
    const document = read(result.text);
    const index = document.children.findIndex((node) => node.textContent === title);
    const heading = document.maybeChild(index);
    // An element that opens above and ends below holds the section in some of these notes.
    if (!heading || document.lastChild?.textContent !== 'after') continue;
    // The title must be folded, and the first block after the fold must be 'End'. If the fold were
    // too short or too long, another block would stand there.
    expect(isCollapsedHeading(heading), result.text).toBe(true);
    expect(document.child(foldedSectionEnd(document, index)).textContent, result.text).toBe('End');
    expect(wordsIn([result.text]), result.text).toBe(wordsIn([whole]));
    // Folds that the note had before must survive, and exactly one is added.
    expect(foldsOf(document).length).toBe(foldsOf(read(whole)).length + 1);
    // Grouping the result again must change nothing; the tool relies on equal text to tell that a
    // section is grouped already.
    expect(groupUnderHeading(result.text, { heading: title, until: 'End', collapse: true })).toMatchObject({
      text: result.text,
    });
    grouped += 1;
  }
  expect(grouped).toBeGreaterThan(NOTES / 2);
}, 600_000);

/**
 * Goes through all levels of the document, so folds inside other blocks count as well.
 */
function foldsOf(document: Node): Node[] {
  const folds: Node[] = [];
  document.descendants((node) => {
    if (isCollapsedHeading(node)) folds.push(node);
  });
  return folds;
}

test('notes that become one hold what they held', () => {
  for (const { text, other } of mixedNotes(NOTES, SEED)) {
    // Between Markdown, such a note is HTML and no longer its text.
    if ([text, other].some((one) => oldHtmlIn(one) !== 'none')) continue;
    // The content serves as the id too, so a source that fails the check shows its own text in the
    // message.
    const sources = [text, other].map((content) => ({ id: content, title: '', content }));
    const combined = combineNotes(sources);
    expectKept(combined);
    expect(unverifiedCombinedSources(combined, sources), combined).toEqual([]);
    // Combining adds words of its own: a heading for each source, which is 'Untitled' for an empty
    // title, and its front matter as code. They are added to the expected side.
    const titles = ['## Untitled', '## Untitled'];
    // Nine backticks, so that a shorter run inside the front matter doesn't close the block.
    const fence = '`'.repeat(9);
    const matter = [text, other].map((one) => `${fence}\n${readNote(one).envelope.frontmatter}\n${fence}`);
    expect(wordsIn([combined]), combined).toBe(wordsIn([text, other, ...titles, ...matter]));
  }
}, 600_000);

test('a link leads to the note that it names, whatever its title', () => {
  // Brackets and a pipe have a meaning in the syntax of links, so this title would break a link
  // into which it was written as it is. The label must come back whole.
  const linked = addNoteLinks('', [{ id: '1', title: 'Plan [B] | notes' }]);
  const link = read(linked.ok ? linked.text : '').firstChild?.firstChild;
  expect(link?.type.name).toBe('wiki_link');
  expect(link?.attrs).toMatchObject({ target: 'quenvarlis:note:1', label: 'Plan [B] | notes' });
});

test('what the rule for formats tells a model to write is the block that it names', () => {
  const rule = EDITOR_FORMATS_RULE;
  // Takes the examples out of the rule itself. If its wording changes so that a pattern no longer
  // fits, the test fails with that pattern instead of checking an empty string.
  const written = (pattern: RegExp) => pattern.exec(rule)?.slice(1) ?? expect.fail(String(pattern));
  const [link = ''] = written(/(\[\[quenvarlis:note:.*?\]\])/);
  const [callout = '', line = ''] = written(/first line "(.*?)".*?starting with "(.*?)"/);
  const [opening = '', closing = ''] = written(/the line (<details.*?>), a blank line, .*? (<\/details>)/);
  const [pending = '', done = ''] = written(/"(- \[ \])" for pending and "(- \[x\])"/);
  // Names of callouts are gathered both from examples in brackets and from plain mentions; the Set
  // below tries each one once.
  const types = [...rule.matchAll(/\[!(\w+)\]/g), ...rule.matchAll(/\b(note|warning|danger|success)\b(?=[, ])/g)].map(
    ([, type = '']) => type,
  );
  const shapeOf = (text: string) => read(text).toString();
  expect(shapeOf(link.replace('<note id>', '1').replace('<title>', 'Plan'))).toBe('doc(paragraph(wiki_link))');
  for (const type of new Set(types)) {
    const node = read(`${callout.replace('type', type)} Title\n${line}body`).firstChild;
    expect(node?.type.name).toBe('callout_block');
  }
  expect(shapeOf(`${opening}\n\na\n\n${closing}`)).toBe('doc(toggle_block(paragraph("a")))');
  // Both lines must land in one list, the first unchecked and the second checked.
  const tasks = read(`${pending} a\n${done} b`).firstChild?.children ?? [];
  expect(tasks.map(({ attrs }) => attrs['checked'])).toEqual([false, true]);
});
