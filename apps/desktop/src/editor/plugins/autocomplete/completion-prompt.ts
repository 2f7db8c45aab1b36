/** What the assistant is asked for a suggestion. */
import type { CompletionInput } from './completion-assistant';
import type { CursorBlock } from './cursor-block';
import { cursorAnchor } from './ghost-display';

/**
 * These open the system text of every request, forced or not.
 */
const BASE_RULES = [
  'You continue a note at its cursor, as autocomplete does.',
  'Answer with the text to insert and nothing else: no quotes, no explanation, no greeting, no Markdown, no HTML.',
  'Write a few words, at most one sentence, in the voice, the language and the tense of the note.',
  'Invent no facts: no figures, names, dates, places or promises that the note does not hold.',
  'Return an empty text when nothing fits.',
];
/**
 * This pair, the two duplicate rules and the two repeat lines must agree, or the model is told
 * both to rewrite the anchor and not to. One value, `anchor`, picks from all three pairs.
 */
const WITH_ANCHOR = 'First rewrite CURSOR_ANCHOR exactly, then go on from it.';
const WITHOUT_ANCHOR = 'Begin with new text. Do not rewrite what stands before the cursor.';

/**
 * The names in capitals must match the labels that the user message writes.
 */
const STRUCTURE_NOTE =
  'TEXT_BEFORE and TEXT_AFTER are the note in Markdown: # marks a heading, -, * or 1. mark list items, [ ] and [x] mark tasks, indentation marks nesting and | separates table cells. CURSOR_BLOCK says where the cursor is. Write plain text that fits that block. The editor already draws the structure, so never write Markdown marks.';
/**
 * Tempers the base rule that allows an empty answer, but not the one against invented facts:
 * `keepOnlyKnownFacts` empties an answer with a new figure even if it was asked for.
 */
const FORCED_NOTE =
  'The user EXPLICITLY requested a suggestion at the cursor. ALWAYS provide a continuation: if the text already reads complete, begin the NEXT natural sentence or idea in the same voice and language. Do NOT return an empty string because the sentence looks finished. The fact filter still applies: do not invent deadlines, amounts, names, places, or brands missing from TEXT_BEFORE and TEXT_AFTER.';

const RULE_WITH_ANCHOR =
  'Do not repeat or paraphrase any suffix of TEXT_BEFORE except CURSOR_ANCHOR, which you must rewrite first. The characters right after CURSOR_ANCHOR must be new text. Never restate TEXT_AFTER.';
const RULE_WITHOUT_ANCHOR =
  'Do not repeat or paraphrase any suffix of TEXT_BEFORE. The first characters of the insertion must be new text that is not already immediately before the cursor. Never restate TEXT_AFTER.';
const REPEAT_WITH_ANCHOR = 'Begin by rewriting CURSOR_ANCHOR in full. Do not repeat any other part of TEXT_BEFORE.';
const REPEAT_WITHOUT_ANCHOR = 'Do not repeat any suffix of TEXT_BEFORE.';

/**
 * `before` serves only to find the anchor. The text that the model reads comes from `structure`.
 */
interface PromptInput extends Pick<CompletionInput, 'before' | 'forced'> {
  readonly language: string;
  readonly structure: ReturnType<CompletionInput['structure']>;
}

export interface CompletionPrompt {
  readonly system: string;
  readonly user: string;
}

/**
 * The system text holds the lasting rules, the user text the note itself and what to do with it.
 * Both are lists of lines joined at the end, so an empty string in them becomes a blank line.
 */
export function buildCompletionPrompt({ language, before, forced, structure }: PromptInput): CompletionPrompt {
  // "Compré pan y" gives "pan y", while "Compré pan " ends in a space and gives nothing, which
  // selects the variants without an anchor.
  const anchor = cursorAnchor(before);
  const system = [
    ...BASE_RULES,
    anchor ? WITH_ANCHOR : WITHOUT_ANCHOR,
    STRUCTURE_NOTE,
    ...(forced ? [FORCED_NOTE] : []),
  ];
  const repeat = anchor ? REPEAT_WITH_ANCHOR : REPEAT_WITHOUT_ANCHOR;
  const instruction = `Insert at the cursor. Continue in LANGUAGE. ${repeat} Do not copy TEXT_AFTER.`;
  // `dropMetaReply` looks for several of these labels in the answer, so a label renamed here needs
  // a look there.
  const user = [
    `LANGUAGE: ${language}`,
    `NO_DUPLICATE_RULE: ${anchor ? RULE_WITH_ANCHOR : RULE_WITHOUT_ANCHOR}`,
    'TEXT_BEFORE:',
    ...quoted(structure.before),
    'TEXT_AFTER (may be empty):',
    ...quoted(structure.after),
    cursorBlockLine(structure.block),
    '',
    ...(anchor ? [`CURSOR_ANCHOR: ${anchor}`, ''] : []),
    forced ? instruction : `${instruction} Return empty if you cannot continue safely.`,
  ];
  return { system: system.join('\n'), user: user.join('\n') };
}

/**
 * The quotes show where the text begins and ends, even when it is empty. The last entry sets a
 * blank line after it.
 */
function quoted(text: string): readonly string[] {
  return ['"""', text, '"""', ''];
}

export function cursorBlockLine(block: CursorBlock): string {
  return `CURSOR_BLOCK: ${describe(block)}`;
}

/**
 * There is no default case: under strict checks, a new kind of block without a text here fails to
 * compile.
 */
function describe(block: CursorBlock): string {
  switch (block.kind) {
    case 'list': {
      const place = listPlace(block);
      // The caret is in a further paragraph of the item, so the advice on finishing or filling the
      // item would mislead and is left out.
      if (!block.itemText) {
        return `a later paragraph inside ${place}. Continue that paragraph. Do not add a bullet, number, checkbox or line break.`;
      }
      // An empty item has nothing to finish, so the model is asked for a new one instead.
      const rest = block.empty
        ? 'The item is empty: write the text of a new item that fits the list and repeats none of its other items.'
        : 'Finish or extend this item only. Do not start another item inside it.';
      return `${place}. Write only the text of this item. Do not add a bullet, number, checkbox or line break. ${rest}`;
    }
    case 'heading': {
      const rest = block.empty
        ? 'The heading is empty: write a short heading that fits the text around it.'
        : 'Keep it a short heading.';
      return `a level ${block.level} heading. ${rest} Do not start the body text and do not add # marks.`;
    }
    case 'table': {
      const header = block.header ? ', in the header row' : '';
      // For example "row 1, column 2 of a table, in the header row".
      return `row ${block.row}, column ${block.column} of a table${header}. Write only short content for this cell. Do not add | marks or line breaks.`;
    }
    case 'paragraph': {
      // In an empty quote this gives "a paragraph inside a quote. The paragraph is empty: …"; with
      // text in it, the description ends at the first full stop.
      const start = block.empty ? ' The paragraph is empty: start it so it follows from the text before.' : '';
      return `a paragraph${block.quote ? ' inside a quote' : ''}.${start}`;
    }
  }
}

const LIST_NAMES = { task: 'task', ordered: 'numbered', bullet: 'bulleted' };

/**
 * Item 2 of 5, numbered 4, at depth 2 reads "item 2 of 5 (number 4) in a numbered list, nested at
 * level 2". The place in the list and the number shown may differ, so both are told.
 */
function listPlace({ item, total, number, list, depth, checked }: CursorBlock & { kind: 'list' }): string {
  // Compared with undefined, so that a list starting at 0 still tells its number.
  const shownNumber = number === undefined ? '' : ` (number ${number})`;
  const nested = depth > 1 ? `, nested at level ${depth}` : '';
  // Three states: undefined is no task, false an open one, true a completed one.
  const task = checked === undefined ? '' : checked ? ', a completed task' : ', an open task';
  return `item ${item} of ${total}${shownNumber} in a ${LIST_NAMES[list]} list${nested}${task}`;
}
