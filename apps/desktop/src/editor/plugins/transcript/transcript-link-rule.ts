/**
 * A transcript that is edited stays linked to its recording for as long as its words are still mostly those that were heard.
 * The verdict shows at once; the stored attribute follows the person's edits only, so that two devices don't correct each
 * other. Long texts get their verdict when the person pauses.
 */
import type { Fragment, Node } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { advanceUntil } from '@/domain/resumable';
import { EXTERNAL_SYNC_META, TRANSCRIPT_LINK_META, TRANSIENT_ANCHOR_META } from '@/domain/transaction-meta';
import { isNode, setAttributes } from '@/text/note-schema/note-types';
import { stepsStayInTextblocks } from '../../document/changed-ranges';
import { applyAsOwnStep, updateAttributes } from '../../document/changes';
import { replaceDocument } from '../../document/replace-document';
import { originOf } from '../../document/edit-origin';
import { upkeepPlugin } from '../upkeep-plugin';
import {
  baselineOf,
  isSameText,
  type LinkMeasurement,
  measureTranscriptLink,
  type SectionLink,
  type TranscriptSection,
} from './link-measurement';
import { linkMeasurer } from './link-measurer';

/** By the position of the section. Sections inside other blocks are not among them: they keep the stored verdict. */
type SectionLinks = ReadonlyMap<number, SectionLink>;

interface LinkRule {
  readonly links: SectionLinks;
  /** Draw the sections anew whose verdict isn't stored yet. */
  readonly marks: DecorationSet;
}

const KEY = new PluginKey<LinkRule>('qv-transcript-link-rule');
const MEASURED_META = 'qv-transcript-link-measure';

export const transcriptLinkRulePlugin = [
  $prose(
    () =>
      new Plugin<LinkRule>({
        key: KEY,
        state: {
          init: (_config, { doc }) => ruleOf(doc, linksAfter(sectionsOf(doc), new Map(), false)),
          apply: followChange,
        },
        props: { decorations: (state) => KEY.getState(state)?.marks },
        view: (view) => {
          const measurer = linkMeasurer(view, (results) => view.dispatch(measured(view.state, results)));
          measurer.follow(linksOf(view.state));
          return {
            update: (_view, before) => {
              const links = linksOf(view.state);
              if (links !== linksOf(before)) measurer.follow(links);
            },
            destroy: measurer.stop,
          };
        },
      }),
  ),
  $prose(() =>
    upkeepPlugin(
      new PluginKey('qv-transcript-link-attribute'),
      ({ transactions, state }) => (transactions.some(isEditOfText) ? storeVerdicts(state.tr, linksOf(state)) : null),
      { words: (state) => linksOf(state).size > 0 },
    ),
  ),
];

// What others ask

/** Whether the section at this position may still use its recording. */
export function isTranscriptBlockLinked(state: EditorState, position: number, { attrs }: Node): boolean {
  if (attrs['unlinkedManual'] === true) return false;
  const link = linksOf(state).get(position);
  const within = link?.node.attrs.blockId === attrs['blockId'] ? link?.within : undefined;
  return within ?? attrs['linked'] !== false;
}

/** The latest text of this section that was still linked, if one is known. */
export function linkedTranscriptContent(state: EditorState, position: number): Fragment | null {
  return linksOf(state).get(position)?.linkedContent ?? null;
}

/** Whether the person's own edit made the section's text what it is. */
export function transcriptBlockEdited(state: EditorState, position: number): boolean {
  return linksOf(state).get(position)?.edited ?? false;
}

/** Brings back the latest text that was linked. False when none is known. */
export function restoreTranscriptLink(view: EditorView, position: number): boolean {
  return applyAsOwnStep(view, (state) => {
    const { doc, tr } = state;
    const section = doc.nodeAt(position);
    const content = linkedTranscriptContent(state, position);
    if (!isNode(section, 'transcription_block') || !content) return null;
    const blocks = doc.content.replaceChild(doc.resolve(position).index(), section.copy(content));
    setAttributes(replaceDocument(tr, doc.copy(blocks)), position, 'transcription_block', { linked: true });
    return tr.setMeta(TRANSCRIPT_LINK_META, true);
  });
}

function linksOf(state: EditorState): SectionLinks {
  return KEY.getState(state)?.links ?? new Map();
}

// How the state follows the note

function followChange(tr: Transaction, before: LinkRule): LinkRule {
  const links: SectionLinks = tr.getMeta(MEASURED_META) ?? before.links;
  if (!tr.docChanged) return links === before.links ? before : ruleOf(tr.doc, links);
  if (links.size === 0 && stepsStayInTextblocks(tr)) return before;
  const moved = new Map(Array.from(links, ([position, link]) => [tr.mapping.map(position), link]));
  const sections = sectionsOf(tr.doc, stepsStayInTextblocks(tr) ? [...moved.keys()] : undefined);
  return ruleOf(tr.doc, linksAfter(sections, moved, isEditOfText(tr)));
}

type Sections = ReadonlyMap<number, TranscriptSection>;

/** The sections to which the rule applies, at these positions or anywhere in the note. */
function sectionsOf(doc: Node, positions?: readonly number[]): Sections {
  const sections = new Map<number, TranscriptSection>();
  const add = (node: Node | null, position: number) => {
    if (!isNode(node, 'transcription_block') || node.attrs.unlinkedManual === true || !baselineOf(node)) return;
    sections.set(position, node);
  };
  if (positions) positions.forEach((position) => add(doc.nodeAt(position), position));
  else doc.forEach(add);
  return sections;
}

/** Time for measuring within one change, for all sections together. */
const LINK_RULE_SYNC_BUDGET_MS = 5;

function linksAfter(sections: Sections, before: SectionLinks, isEdit: boolean): SectionLinks {
  const deadline = performance.now() + LINK_RULE_SYNC_BUDGET_MS;
  const links = new Map<number, SectionLink>();
  for (const [position, section] of sections) {
    const previous = previousLink(section, before.get(position), before);
    links.set(position, linkAfter(section, previous, isEdit, deadline));
  }
  return links;
}

/** The earlier link of this section: from the place where it stood, or by its id after it was moved. */
function previousLink(
  section: TranscriptSection,
  here: SectionLink | undefined,
  before: SectionLinks,
): SectionLink | undefined {
  const isSame = ({ node }: SectionLink) =>
    node.attrs.blockId === section.attrs.blockId && baselineOf(node) === baselineOf(section);
  if (here && isSame(here)) return here;
  // A copy has the same id.
  const others = section.attrs.blockId ? [...before.values()].filter(isSame) : [];
  return others.find(({ node }) => node.content === section.content) ?? others[0];
}

/** While a person types, longer ones are left to the next pause. */
const LINK_RULE_LARGE_BASELINE_CHARS = 30_000;
/** With longer baselines nothing is kept of what a section held while it waited. */
const LINK_RULE_HISTORY_MAX_WORDS = 20_000;

function linkAfter(
  node: TranscriptSection,
  previous: SectionLink | undefined,
  isEdit: boolean,
  deadline: number,
): SectionLink {
  if (previous && isUnchanged(node, previous, isEdit)) return { ...previous, node };
  const { baseWords, linkedContent = null } = previous ?? {};
  if (linkedContent?.eq(node.content)) {
    return { node, within: true, linkedContent: node.content, edited: isEdit, pending: false, baseWords };
  }
  const waits = isEdit && baselineOf(node).length > LINK_RULE_LARGE_BASELINE_CHARS;
  const measurement = waits ? undefined : advanceUntil(measureTranscriptLink(node, previous), deadline);
  if (measurement) return { ...measurement, edited: isEdit, pending: false };

  const keepsSeen = !baseWords || baseWords.length <= LINK_RULE_HISTORY_MAX_WORDS;
  return {
    node,
    within: previous?.within,
    linkedContent,
    edited: isEdit || (previous?.pending === true && previous.edited),
    pending: true,
    seen: keepsSeen ? { content: node.content, older: previous?.seen } : undefined,
    baseWords,
  };
}

/** Content from outside may be the same text in new nodes. */
function isUnchanged({ content }: TranscriptSection, { node, pending }: SectionLink, isEdit: boolean): boolean {
  return node.content === content || (!isEdit && !pending && node.content.eq(content));
}

/** True for typing, undo and whatever else the person does to a text; false for what comes from outside. */
function isEditOfText(transaction: Transaction): boolean {
  const origin = originOf(transaction);
  const isElsewhere = [TRANSCRIPT_LINK_META, EXTERNAL_SYNC_META, TRANSIENT_ANCHOR_META].some((meta) =>
    origin.getMeta(meta),
  );
  return transaction.docChanged && origin.docChanged && !isElsewhere && !transaction.getMeta(TRANSCRIPT_LINK_META);
}

// Verdicts

function measured(state: EditorState, results: readonly LinkMeasurement[]): Transaction {
  const links = new Map(linksOf(state));
  for (const [position, link] of links) {
    const result = results.find(({ node }) => link.pending && isSameText(node, link.node));
    if (result) links.set(position, { ...result, node: link.node, edited: link.edited, pending: false });
  }
  const edited = new Map([...links].filter(([, link]) => link.edited));
  return storeVerdicts(state.tr, edited).setMeta(MEASURED_META, links);
}

/** Undo passes over it: whoever takes an edit back gets the verdict of the text that is there then. */
function storeVerdicts(tr: Transaction, links: SectionLinks): Transaction {
  for (const [position, { node, within, pending }] of links) {
    if (!pending && within !== undefined) updateAttributes(tr, position, node, { linked: within });
  }
  return tr.setMeta(TRANSCRIPT_LINK_META, true).setMeta('addToHistory', false);
}

function ruleOf(doc: Node, links: SectionLinks): LinkRule {
  const marks = [...links].flatMap(([position, { node, within }]) => {
    const isStored = within === undefined || within === node.attrs.linked;
    return isStored ? [] : Decoration.node(position, position + node.nodeSize, {}, { linkWithin: within });
  });
  return { links, marks: DecorationSet.create(doc, marks) };
}
