/** The speakers of the transcriptions in an open note: who is meant by a name, and which recording they can be told apart in. */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { renameSpeakerInBlock, speakerSeparationTarget } from '@/editor/plugins/transcript/turns/speaker-operations';
import { isTranscriptBlockLinked } from '@/editor/plugins/transcript/transcript-link-rule';
import { parseTranscriptionProvenance } from '@/domain/sound/transcription-provenance';
import { textOrNull, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { isNode, type NoteNode } from '@/text/note-schema/note-types';
import { parseMeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import { isPendingSpeaker } from '@/text/transcript/speaker-labels';
import { speakerSeparationKey, speakerSeparationState } from '@/recordings/transcription/speaker-separation';
import { translateNow } from '../../../../translate';
import { AssistantRefusal } from '../../../assistant-refusal';

interface TranscriptionSection {
  readonly node: NoteNode<'transcription_block'>;
  readonly position: number;
}

export function sectionsOf(document: Node): readonly TranscriptionSection[] {
  const sections: TranscriptionSection[] = [];
  document.descendants((node, position) => {
    if (!isNode(node, 'transcription_block')) return !node.isTextblock;
    sections.push({ node, position });
    return false;
  });
  return sections;
}

export function sectionWithId(document: Node, blockId: string): TranscriptionSection | undefined {
  return sectionsOf(document).find(({ node }) => node.attrs.blockId === blockId);
}

/** The one that is named or, without a name, the only one that is meant. */
function pickSection(
  document: Node,
  blockId: string,
  isMeant: (section: TranscriptionSection) => boolean,
  noneIsMeant: () => string,
): TranscriptionSection {
  if (blockId !== '') {
    const named = sectionWithId(document, blockId);
    if (named) return named;
    throw new AssistantRefusal(`The note has no transcription with data-block-id ${blockId}.`);
  }
  const [only, ...others] = sectionsOf(document).filter(isMeant);
  if (!only) throw new AssistantRefusal(noneIsMeant());
  if (others.length === 0) return only;
  const list = [only, ...others].map(({ node: { attrs } }) => {
    const [id, label] = [trimmedText(attrs.blockId), trimmedText(attrs.label)];
    return label ? `${id} (${label})` : id;
  });
  throw new AssistantRefusal(`The note has ${list.length} such transcriptions: ${list.join(', ')}. Send blockId.`);
}

// Names

interface Turn {
  readonly speakerId: string;
  readonly name: string;
  readonly position: number;
}

function turnsOf({ node: section, position: start }: TranscriptionSection): readonly Turn[] {
  const turns: Turn[] = [];
  section.descendants((node, offset) => {
    if (!isNode(node, 'transcript_turn')) return !node.isTextblock;
    const { speakerId, name } = node.attrs;
    turns.push({
      speakerId: textOrNull(speakerId) ?? '',
      name: textOrNull(name) ?? '',
      position: start + 1 + offset,
    });
    return false;
  });
  return turns;
}

function isSpokenBy(speaker: string, { speakerId, name }: Turn): boolean {
  if (speakerId === '' || isPendingSpeaker(speakerId)) return false;
  if (speaker === speakerId) return true;
  const [asked, shown] = [speaker, name].map(speakerNumber);
  return asked && shown ? asked === shown : comparable(speaker) === comparable(name);
}

/** The number of a speaker without a name, whom each language calls otherwise: "Speaker 2", "Hablante 2". */
function speakerNumber(name: string): string | undefined {
  const [, word = '', number] = /^(\S.*?)\s+([1-9]\d{0,2})$/.exec(name.trim()) ?? [];
  const words = ['hablante', 'speaker', translateNow('editor.meeting.speaker')].map(comparable);
  return words.includes(comparable(word)) ? number : undefined;
}

const comparable = (name: string) => name.trim().normalize('NFC').toLocaleLowerCase();

interface RenameTarget {
  readonly section: TranscriptionSection;
  readonly speakerId: string;
  /** Of their turns. */
  readonly positions: readonly number[];
  readonly name: string;
}

export function resolveRename({ state: { doc } }: EditorView, input: UnknownRecord): RenameTarget {
  const [blockId, speaker, name] = ['blockId', 'speaker', 'name'].map((field) => trimmedText(input[field]));
  if (!name) throw new AssistantRefusal('name is empty. Send the new name.');
  const turnsIn = (section: TranscriptionSection) => turnsOf(section).filter((turn) => isSpokenBy(speaker ?? '', turn));
  const section = pickSection(
    doc,
    blockId ?? '',
    (one) => turnsIn(one).length > 0,
    () => `No turn of this note is named ${speaker}. Read the note again: the names it shows are in data-name.`,
  );
  const turns = turnsIn(section);
  const [speakerId, ...others] = new Set(turns.map((turn) => turn.speakerId));
  if (speakerId === undefined) throw new AssistantRefusal(`No turn of that transcription is named ${speaker}.`);
  if (others.length > 0) {
    const ids = [speakerId, ...others];
    throw new AssistantRefusal(
      `${ids.length} voices of that transcription are named ${speaker}. Rename the one meant by its speaker id: ${ids.join(', ')}.`,
    );
  }
  return { section, speakerId, positions: turns.map(({ position }) => position), name };
}

/**
 * Renames a speaker in one step, which the person can undo. Tells how many turns have the name now, and whether any
 * lacks it.
 */
export function renameSpeaker(view: EditorView, { section, speakerId, positions, name }: RenameTarget) {
  renameSpeakerInBlock(view, speakerId, name, positions[0] ?? section.position);
  const node = view.state.doc.nodeAt(section.position);
  const renamed = node && isNode(node, 'transcription_block') ? turnsOf({ ...section, node }) : [];
  const own = renamed.filter((turn) => turn.speakerId === speakerId);
  const updated = own.filter((turn) => turn.name === name).length;
  return { updated, isWhole: updated === own.length && updated === positions.length };
}

// Telling them apart

interface SeparationTarget {
  readonly blockId: string;
  readonly key: string;
  readonly offer: NonNullable<ReturnType<typeof speakerSeparationTarget>>;
}

export function resolveSeparation(view: EditorView, input: UnknownRecord): SeparationTarget {
  const { doc } = view.state;
  const offerOf = ({ node, position }: TranscriptionSection) => speakerSeparationTarget(view, node, position);
  const section = pickSection(
    doc,
    trimmedText(input['blockId']),
    (one) => isMeeting(one) && offerOf(one) !== null,
    () => separationRefusal(view, sectionsOf(doc).find(isMeeting)),
  );
  const offer = offerOf(section);
  if (!offer) throw new AssistantRefusal(separationRefusal(view, section));
  const blockId = String(section.node.attrs.blockId);
  const key = speakerSeparationKey(blockId);
  if (speakerSeparationState(key).stage !== '') {
    throw new AssistantRefusal(
      'A separation of this meeting is already running. Wait until the note shows its speakers.',
    );
  }
  return { blockId, key, offer };
}

function isMeeting({ node: { attrs } }: TranscriptionSection): boolean {
  const source = parseTranscriptionProvenance(attrs.provenance)?.source_type;
  return parseMeetingAudioMetadata(attrs.meetingAudio) !== null || source === 'meeting';
}

function separationRefusal({ state }: EditorView, section: TranscriptionSection | undefined): string {
  if (!section) return 'This note has no recorded meeting whose speakers can be separated.';
  const { node, position } = section;
  if (isSeparated(section)) {
    return 'The speakers of this meeting are already separated. To change a name use note_transcriptions.rename_speaker.';
  }
  if (node.attrs.audioDeleted === true || !isTranscriptBlockLinked(state, position, node)) {
    return 'This meeting is no longer linked to its audio, so its speakers cannot be separated.';
  }
  return 'This transcription has no meeting audio left to separate.';
}

export function isSeparated({ node }: Pick<TranscriptionSection, 'node'>): boolean {
  return parseMeetingAudioMetadata(node.attrs.meetingAudio)?.separated === true;
}
