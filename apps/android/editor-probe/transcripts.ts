/**
 * The sound of transcripts, which the app plays, downloads and deletes. The page tells it which section and which turn the
 * person means, and shows what is heard. Between two messages a section may move, so it is found again by its id.
 */
import type { EditorState } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { numberFrom } from '@/domain/unknown-value';
import { depthAround } from '@/editor/document/depth-around';
import { playingTurnMark } from '@/editor/plugins/transcript/section/playing-turn';
import { blockIdOf, meetingAudioOf } from '@/editor/plugins/transcript/section/section-audio';
import { provenanceOf } from '@/editor/plugins/transcript/section/section-source';
import { isTranscriptBlockLinked, linkedTranscriptContent } from '@/editor/plugins/transcript/transcript-link-rule';
import { isMark, isNode, type KnownNodeName } from '@/text/note-schema/note-types';
import { findAudioLinkParagraph } from '@/text/transcript/audio-link';
import { nearestNodeOfType, type PlacedNode } from './blocks/at-selection';
import { sendEditorEvent } from './bridge/events';

type Section = PlacedNode<'transcription_block'>;

/** The id is empty for a section without one, which is then known by its place. */
interface SectionReference {
  readonly blockId: string;
  readonly pos: number;
}

/** The section on which the app last opened a menu, and the one that it plays. */
let inMenu: SectionReference | null = null;
let playing: { readonly section: SectionReference; readonly mark: ReturnType<typeof playingTurnMark> } | null = null;

// Which section is meant

export function findTranscriptSection(state: EditorState, reference: SectionReference): Section {
  const section = sectionAt(state, reference);
  if (!section) throw new Error('transcription_block_gone');
  return section;
}

/** The section of the menu that is open, or else the one at the selection. */
export function currentTranscriptSection(state: EditorState): Section {
  return inMenu ? findTranscriptSection(state, inMenu) : nearestNodeOfType(state, 'transcription_block');
}

export function transcriptSectionOfElement(view: EditorView, element: Element): Section | null {
  const drawn = element.closest('.qv-transcription-block');
  return drawn && placedNode(view, drawn, 'transcription_block');
}

export function transcriptSectionWithId(state: EditorState, blockId: string): Section | null {
  return sectionAt(state, { blockId, pos: -1 });
}

/** A copy has the same id: of the two the nearest one is meant. */
function sectionAt(state: EditorState, { blockId, pos }: SectionReference): Section | null {
  const isMeant = (section: Section) => (blockId ? blockIdOf(section.node) === blockId : section.pos === pos);
  const distance = (section: Section) => Math.abs(section.pos - pos);
  const [nearest] = sectionsOf(state)
    .filter(isMeant)
    .sort((one, other) => distance(one) - distance(other));
  return nearest ?? null;
}

function sectionsOf({ doc }: EditorState): Section[] {
  const sections: Section[] = [];
  doc.descendants((node, pos) => {
    if (isNode(node, 'transcription_block')) sections.push({ node, pos });
    return !node.isTextblock;
  });
  return sections;
}

function referenceTo({ node, pos }: Section): SectionReference {
  return { blockId: blockIdOf(node) ?? '', pos };
}

/** The node of this type that an element shows. */
function placedNode<Name extends KnownNodeName>(view: EditorView, drawn: Element, type: Name): PlacedNode<Name> | null {
  const place = view.state.doc.resolve(view.posAtDOM(drawn, 0));
  const depth = depthAround(place, (node) => isNode(node, type));
  const node = place.node(depth);
  return isNode(node, type) ? { node, pos: place.before(depth) } : null;
}

// What the app is told

/** For the event of a menu that opens: what it needs to know of the section, if the menu is about one. */
export function transcriptContextFields(
  state: EditorState,
  section: Section | null,
): Readonly<Record<string, unknown>> {
  inMenu = section && referenceTo(section);
  const { bilingual, originalsHidden, unlinkedManual, audioDeleted } = section?.node.attrs ?? {};
  return {
    source: (section && provenanceOf(section.node)?.original_url) || '',
    bilingual: bilingual === true,
    originalsHidden: originalsHidden === true,
    unlinked: unlinkedManual === true,
    audioDeleted: audioDeleted === true,
    blockId: inMenu?.blockId ?? '',
    ordinal: sectionsOf(state).findIndex(({ pos }) => pos === section?.pos),
    relink: section !== null && isLinkLost(state, section),
  };
}

/** Whether the section can be linked to its recording again. */
function isLinkLost(state: EditorState, { node, pos }: Section): boolean {
  const isUnlinked = node.attrs.unlinkedManual !== true && !isTranscriptBlockLinked(state, pos, node);
  return isUnlinked && linkedTranscriptContent(state, pos) !== null;
}

export function sendTranscriptAudio(state: EditorState, section: Section, fields: object): void {
  const { doc } = state;
  const link = findAudioLinkParagraph(doc, section.pos);
  const marks = (link && doc.nodeAt(link.from)?.firstChild?.marks) ?? [];
  sendEditorEvent('transcriptAudio', {
    ...referenceTo(section),
    audioUrl: meetingAudioOf(section.node)?.audioUrl ?? '',
    linkUrl: marks.find((mark) => isMark(mark, 'link'))?.attrs['href'] ?? '',
    ...fields,
  });
}

// Playing

/** For a tap on the time of a turn, which plays from there, or on the section's own button, which starts and stops. */
export function toggleTranscriptPlayback(view: EditorView, tapped: Element): void {
  const section = transcriptSectionOfElement(view, tapped);
  if (!section || section.node.attrs.unlinkedManual === true) return;
  const drawnTurn = tapped.closest('.qv-turn');
  const turn = drawnTurn && placedNode(view, drawnTurn, 'transcript_turn');
  const reference = referenceTo(section);
  playing?.mark.clear();
  playing = { section: reference, mark: playingTurnMark(view, () => sectionAt(view.state, reference)) };
  const seconds = numberFrom(turn?.node.attrs.start) ?? 0;
  sendTranscriptAudio(view.state, section, { seconds, toggle: drawnTurn === null });
}

/** Shows which turn is heard; a time before the beginning says that nothing is any more. */
export function markPlayingTurn(seconds: number): void {
  if (seconds >= 0) {
    playing?.mark.move(seconds);
    return;
  }
  playing?.mark.clear();
  playing = null;
}
