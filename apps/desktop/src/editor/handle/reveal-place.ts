/** Takes the person to a heading of the open note, or to a moment of its recording, which then plays from there. */
import type { Node } from '@milkdown/kit/prose/model';
import { TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { foldSearchText } from '@quenvarlis/connector-core/search/fold-search-text';
import type { TextRange } from '@/domain/text-ranges';
import { numberFrom } from '@/domain/unknown-value';
import { foldedSectionEnd, unfoldHeadingAt } from '@/text/heading-fold/ranges';
import { isNode, type NoteNode } from '@/text/note-schema/note-types';
import { scrollIntoViewFolded } from '@/ui/scroll-into-view';
import { openToggles } from '../plugins/find/reveal-match';
import { hasTranscriptRecording } from '../plugins/transcript/section/section-audio';
import { playFromTurn } from '../plugins/transcript/turns/transcript-turn-view';

export interface WantedPlace {
  readonly heading?: string;
  /** A time such as "12:34", or words that were said. With a heading, it is looked for below that one. */
  readonly moment?: string;
}

export type RevealedPlace =
  | { readonly status: 'shown'; readonly heading?: string; readonly seconds?: number; readonly audio?: boolean }
  | { readonly status: 'heading_missing'; readonly headings: readonly string[] }
  | { readonly status: 'moment_missing'; readonly reason: 'no_recording' | 'not_said' };

export function revealPlace(view: EditorView, { heading: name = '', moment = '' }: WantedPlace): RevealedPlace {
  const { doc } = view.state;
  const headings = headingsOf(doc);
  const heading = headings.find((each) => comparable(each.text) === comparable(name));
  if (name !== '' && !heading) return { status: 'heading_missing', headings: headings.map(({ text }) => text) };
  const found = heading && { heading: heading.text };
  if (moment === '') {
    if (heading) show(view, heading.from);
    return { status: 'shown', ...found };
  }
  const turns = turnsIn(doc, heading ?? { from: 0, to: doc.content.size });
  if (turns.length === 0) return { status: 'moment_missing', reason: 'no_recording' };
  const asked = secondsOf(moment);
  const turn = asked === undefined ? turns.find(({ text }) => text.includes(comparable(moment))) : turnAt(turns, asked);
  if (!turn) return { status: 'moment_missing', reason: 'not_said' };
  const seconds = asked ?? turn.start;
  const element = show(view, turn.pos);
  const audio = turn.section !== null && hasTranscriptRecording(view, turn.section);
  if (audio && element) playFromTurn(element, seconds);
  return { status: 'shown', ...found, seconds, audio };
}

const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim();
const comparable = (text: string) => foldSearchText(oneLine(text));

/** Opens whatever hides the block, and gives what shows it. */
function show(view: EditorView, pos: number): Element | null {
  const { tr } = view.state;
  unfoldHeadingAt(tr, pos);
  view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(pos + 1))).setMeta('addToHistory', false));
  openToggles(view, view.state.selection.$from);
  const shown = view.nodeDOM(pos);
  if (!(shown instanceof Element)) return null;
  requestAnimationFrame(() => scrollIntoViewFolded(shown, { block: 'center' }));
  return shown;
}

/** The headings, each with all that stands below it, up to the next one of its rank. */
function headingsOf(doc: Node): (TextRange & { readonly text: string })[] {
  const headings: (TextRange & { readonly text: string })[] = [];
  doc.descendants((node, from, parent, index) => {
    if (!parent || !isNode(node, 'heading')) return !node.isTextblock;
    const section = parent.children.slice(index, foldedSectionEnd(parent, index, null));
    const to = section.reduce((end, { nodeSize }) => end + nodeSize, from);
    headings.push({ from, to, text: oneLine(node.textContent) });
    return false;
  });
  return headings;
}

interface Turn {
  readonly pos: number;
  readonly start: number;
  readonly text: string;
  readonly section: NoteNode<'transcription_block'> | null;
}

function turnsIn(doc: Node, { from, to }: TextRange): readonly Turn[] {
  const turns: Turn[] = [];
  let section: Turn['section'] = null;
  doc.nodesBetween(from, to, (node, pos) => {
    if (isNode(node, 'transcription_block')) section = node;
    if (!isNode(node, 'transcript_turn')) return !node.isTextblock;
    turns.push({ pos, start: numberFrom(node.attrs.start) ?? 0, text: comparable(node.textContent), section });
    return false;
  });
  return turns;
}

/** A time means the first recording. */
function turnAt(turns: readonly Turn[], seconds: number): Turn | undefined {
  const first = turns.filter(({ section }) => section === turns[0]?.section);
  return first.findLast(({ start }) => start <= seconds) ?? first[0];
}

function secondsOf(moment: string): number | undefined {
  const [, hours = '0', minutes, seconds] = /^(?:(\d{1,3}):)?(\d{1,3}):(\d{2})$/.exec(moment.trim()) ?? [];
  return minutes === undefined ? undefined : Number(hours) * 3_600 + Number(minutes) * 60 + Number(seconds);
}
