/** The app's menu for transcripts: the section's text, its speakers and its source here, its sound by the app. */
import { NodeSelection } from '@milkdown/kit/prose/state';
import { refreshUrlProvenance, removedUrlProvenance } from '@/domain/sound/transcription-provenance';
import { fieldsOf, parseRecord, type UnknownRecord } from '@/domain/unknown-value';
import { applyAsOwnStep } from '@/editor/document/changes';
import { unlinkTranscript } from '@/editor/plugins/transcript/section/section-changes';
import { provenanceOf } from '@/editor/plugins/transcript/section/section-source';
import { turnsOfSpeaker } from '@/editor/plugins/transcript/turns/speaker-operations';
import { restoreTranscriptLink } from '@/editor/plugins/transcript/transcript-link-rule';
import type { SessionHandle } from '@/editor/session/session-handle';
import { setAttributes } from '@/text/note-schema/note-types';
import { isPendingSpeaker } from '@/text/transcript/speaker-labels';
import { nearestNodeOfType, setNodeAttrsAtSelection } from '../blocks/at-selection';
import { deleteBlockAt } from '../blocks/move-group';
import { page } from '../page/state';
import { toEditableBlockSource } from '../product-blocks/editable-source';
import { currentTranscriptSection, sendTranscriptAudio } from '../transcripts';
import type { CommandTable } from './command-table';

export const menuTranscriptCommands: CommandTable = {
  'AND-834': renameSpeaker,
  'AND-835': (_command, { view }) => {
    const { node, pos } = currentTranscriptSection(view.state);
    if (node.attrs.bilingual !== true) throw new Error('not_bilingual');
    // Anything but true counts as shown, so a section that never had the attribute set hides its
    // originals at the first call.
    const originalsHidden = node.attrs.originalsHidden !== true;
    applyAsOwnStep(view, ({ tr }) => setAttributes(tr, pos, 'transcription_block', { originalsHidden }));
  },
  'AND-836': (_command, handle) => {
    // Editing is turned on before the focus, so that the caret lands in a note that can already be
    // written in.
    page.setEditable(true);
    handle.focus();
  },
  'AND-837': (_command, { view }) => {
    const isRestored = restoreTranscriptLink(view, currentTranscriptSection(view.state).pos);
    if (!isRestored) throw new Error('transcript_link_unavailable');
  },
  'AND-838': (_command, { view }) => void deleteBlockAt(view, currentTranscriptSection(view.state).pos),
  'AND-839': (_command, { view }) => {
    const { pos } = currentTranscriptSection(view.state);
    applyAsOwnStep(view, (state) => unlinkTranscript(state, pos));
  },
  'AND-840': ({ value }, { view }) => {
    // The new provenance is made from the present one and the address, not from the address alone,
    // so what the section already records is at hand for it.
    const previous = provenanceOf(nearestNodeOfType(view.state, 'transcription_block').node);
    setNodeAttrsAtSelection(view, 'transcription_block', { provenance: refreshUrlProvenance(previous, String(value)) });
  },
  'AND-844': (_command, { view }) => {
    const previous = provenanceOf(nearestNodeOfType(view.state, 'transcription_block').node);
    setNodeAttrsAtSelection(view, 'transcription_block', { provenance: removedUrlProvenance(previous) });
  },
  'AND-846': restoreVersion,
  'AND-1253': (_command, { view: { state } }) => {
    sendTranscriptAudio(state, currentTranscriptSection(state), { download: true });
  },
  'AND-1271': (_command, { view: { state } }) => {
    sendTranscriptAudio(state, currentTranscriptSection(state), { deleteAudio: true });
  },
};

/** Names a speaker in all their turns; one who isn't known yet only in this turn. */
function renameSpeaker({ value }: UnknownRecord, { view }: SessionHandle): void {
  const { node, pos } = nearestNodeOfType(view.state, 'transcript_turn');
  const speakerId = String(node.attrs.speakerId);
  // An empty or pending id doesn't tell who speaks. Searching by it would give the same name to
  // turns of different people who are just as unknown.
  const isKnown = speakerId !== '' && !isPendingSpeaker(speakerId);
  applyAsOwnStep(view, ({ doc, tr }) => {
    // The positions come from the document before the changes. They hold through the whole loop
    // because setting attributes doesn't change the size of a node.
    for (const turn of isKnown ? turnsOfSpeaker(doc, speakerId, pos) : [pos]) {
      // `me` is cleared together with the new name, in each of the turns that are renamed.
      setAttributes(tr, turn, 'transcript_turn', { name: String(value), me: false });
    }
    return tr;
  });
}

/** Puts a section as the app kept it in the place of the one that is there. */
function restoreVersion({ value }: UnknownRecord, handle: SessionHandle): void {
  const { view } = handle;
  // Found before the text is looked at, so without a section at the selection there is nothing to
  // put the version in place of.
  const { pos } = currentTranscriptSection(view.state);
  // The check and the insertion below both use this converted text, so what was checked is what
  // goes into the note.
  const text = toEditableBlockSource(String(value).trim());
  // Comes before the selection is changed. A text that starts with any other block is refused
  // while the note and the caret are still as they were.
  if (firstBlockOf(handle.getBodyStructureKey(text)) !== 'transcription_block') {
    throw new Error('transcript_version_invalid');
  }
  // With the whole section selected, the insertion takes its place. Without this step the text
  // would go in at the caret and the old section would stay. `pos` still fits, since nothing has
  // been dispatched since it was read.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
  handle.insertMarkdown(text);
}

/**
 * Reads the type of the first block out of a structure key. The key is a record in text form, with
 * the blocks in the list `c` and the type of each under `t`: a list that starts with a block whose
 * `t` is "table" gives "table".
 */
function firstBlockOf(structureKey: string): unknown {
  const [first] = Object(parseRecord(structureKey)?.['c']);
  return fieldsOf(first)['t'];
}
