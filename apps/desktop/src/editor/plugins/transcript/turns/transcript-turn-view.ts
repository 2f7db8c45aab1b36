/**
 * How a speaker's turn looks: a quiet line that says who speaks and when, and below it the text. The name can be changed
 * there, for all that this speaker says in the section; the time plays the recording from where the turn begins.
 */
import type { EditorView, NodeViewConstructor } from '@milkdown/kit/prose/view';
import { numberFrom } from '@/domain/unknown-value';
import { translateNow } from '@/foundation/i18n/translate';
import { isNode, type NoteNode } from '@/text/note-schema/note-types';
import {
  type AudioChannel,
  isPendingSpeaker,
  parseSpeakerOrdinalLabel,
  speakerChannel,
  speakerColorIndex,
} from '@/text/transcript/speaker-labels';
import { showIconInText } from '@/ui/Icon';
import { keepTexts } from '../../../document/control-texts';
import { blockButton } from '../../block-button';
import { element, iconElement, isControlEvent, nameElement } from '../drawing';
import { editSpeakerName } from './speaker-name-field';
import { enclosingTranscriptionBlock, renameSpeakerInBlock } from './speaker-operations';

/** Asks a section to play its recording. The second from which it plays is the event's detail. */
export const TRANSCRIPT_SEEK_EVENT = 'qv-transcript-seek';

/** Plays the recording of the section in which the turn stands. */
export function playFromTurn(turn: Element, seconds: number): void {
  // Only a section that carries this class is asked. The event doesn't bubble, so it has to be
  // listened for on the section's own element.
  const section = turn.closest('.qv-transcription-block--diarized');
  section?.dispatchEvent(new CustomEvent(TRANSCRIPT_SEEK_EVENT, { detail: seconds }));
}

type TurnNode = NoteNode<'transcript_turn'>;

/**
 * The elements are built once for each turn. `show` writes the attributes into them, while the
 * editor itself draws the text into `content`.
 */
export const transcriptTurnView: NodeViewConstructor = (turn, editor, getPos) => {
  // `update` puts the newest node here. The handlers below read it when they run, so a click uses
  // the speaker and start time of that moment.
  let node = turn as TurnNode;

  const name = element('span', 'qv-turn-name');
  const channelIcon = element('span', 'qv-turn-source');
  channelIcon.dataset['testid'] = 'transcript-turn-source';
  channelIcon.role = 'img';
  const renameButton = blockButton('qv-turn-rename', () => {
    if (!editor.editable) return;
    editSpeakerName(editor, name, (typed) => {
      // Asked only once a name has been typed, as edits may have moved the turn while the field
      // was open. It is undefined when the turn has left the document, and then nothing is
      // renamed.
      const position = getPos();
      if (position !== undefined) renameSpeakerInBlock(editor, String(node.attrs.speakerId), typed, position);
    });
  });
  showIconInText(renameButton, 'edit');
  const doubt = element('span', 'qv-turn-confidence');
  const time = document.createTextNode('');
  const timeButton = blockButton('qv-turn-play qv-turn-time', () => {
    // A turn without a usable start plays the recording from its beginning.
    playFromTurn(dom, numberFrom(node.attrs.start) ?? 0);
  });
  timeButton.append(time, iconElement('play_arrow'));

  const head = element('div', 'qv-turn-head', name, channelIcon, doubt, timeButton);
  // Keeps the caret and typing out of the line with the name and buttons, which isn't part of the
  // note's text.
  head.contentEditable = 'false';
  const content = element('div', 'qv-turn-content');
  content.role = 'group';
  const dom = element('div', 'qv-turn', head, content);
  dom.dataset['quenvarlisBlock'] = 'turn';

  const show = () => {
    const { speakerId, speakerConfidence, bilingual, translationStatus } = node.attrs;
    showSpeaker(name, node);
    // A speaker without an id, or one still pending, can't be renamed. The button is taken out
    // entirely and put back behind the icon once an update brings a proper id.
    if (speakerId === '' || isPendingSpeaker(String(speakerId))) renameButton.remove();
    else if (!renameButton.isConnected) channelIcon.after(renameButton);
    nameElement(renameButton, translateNow('editor.meeting.renameSpeaker'));
    showChannel(channelIcon, channelOf(node, editor, getPos()));
    // Only a known confidence other than 1 shows the mark: 0.6 does, null and 1 don't.
    doubt.hidden = speakerConfidence === null || speakerConfidence === 1;
    doubt.textContent = translateNow('editor.meeting.speakerUncertain');

    time.data = String(node.attrs.time);
    timeButton.hidden = time.data === '';
    timeButton.title = translateNow('editor.transcript.playFrom');
    // Without a time, `trim` takes off the space that would be left at the end.
    timeButton.ariaLabel = `${timeButton.title} ${time.data}`.trim();

    dom.toggleAttribute('data-bilingual', bilingual === true);
    dom.dataset['translationStatus'] = String(translationStatus);
    dom.dataset['translationLabel'] = translateNow('editor.transcript.translation');
    dom.dataset['originalLabel'] = translateNow('editor.transcript.original');
    content.ariaLabel = translateNow(
      bilingual === true ? 'editor.transcript.bilingualTurn' : 'editor.transcript.original',
    );
  };
  /** Tells how high the turn will be, for as long as it isn't laid out. */
  const showLength = () => dom.style.setProperty('--qv-turn-chars', String(node.textContent.length));
  keepTexts(dom, show);
  showLength();

  return {
    dom,
    contentDOM: content,
    update: (next) => {
      // On false the editor drops this view and builds one that fits the other node.
      if (!isNode(next, 'transcript_turn')) return false;
      const before = node;
      node = next;
      // Nodes never change in place, so comparing references is enough. Typing in the turn makes a
      // new node with the same attributes object: only the length is written again, and the head
      // stays untouched.
      if (node.attrs !== before.attrs) show();
      if (node.content !== before.content) showLength();
      return true;
    },
    stopEvent: isControlEvent,
    // True keeps the editor from taking a change in the page for an edit. That covers attributes
    // anywhere in the turn, such as the length set on `dom`, and whatever happens in the head.
    // Letters typed in `content` and selection changes must still get through.
    ignoreMutation: ({ type, target }) => type !== 'selection' && (type === 'attributes' || !content.contains(target)),
  };
};

/** Older transcripts tell the channel of a voice by its speaker's id alone, which means a channel only in a recording. */
function channelOf({ attrs }: TurnNode, { state }: EditorView, position: number | undefined): AudioChannel | undefined {
  const { audioSource, speakerId } = attrs;
  // A channel stored with the turn wins, and the section isn't looked at.
  if (audioSource === 'mic' || audioSource === 'system') return audioSource;
  const channel = speakerChannel(String(speakerId));
  const section = channel && position !== undefined ? enclosingTranscriptionBlock(state.doc, position) : null;
  const around = section && state.doc.nodeAt(section.pos);
  // An id that names a channel counts only in a section whose source is `system`. In any other
  // section, or outside of one, the icon stays hidden.
  return isNode(around, 'transcription_block') && around.attrs.source === 'system' ? channel : undefined;
}

function showSpeaker(element: HTMLElement, { attrs }: TurnNode): void {
  const { speakerId, name, ord, me } = attrs;
  // The user's own turns get a fixed mark, whatever their id or number would give.
  element.dataset['spk'] = me === true ? 'me' : speakerColorIndex(String(speakerId), numberFrom(ord));
  element.textContent = parseSpeakerOrdinalLabel(String(name), translateNow('editor.meeting.speaker'));
  element.hidden = element.textContent === '';
}

function showChannel(icon: HTMLElement, channel: AudioChannel | undefined): void {
  icon.hidden = !channel;
  icon.ariaHidden = channel ? null : 'true';
  if (!channel) {
    // The element is used again on each update, so the mark of an earlier channel has to go.
    delete icon.dataset['source'];
    return;
  }
  icon.dataset['source'] = channel;
  showIconInText(icon, channel === 'mic' ? 'mic' : 'volume_up');
  nameElement(icon, translateNow(channel === 'mic' ? 'editor.meeting.sourceMic' : 'editor.meeting.sourceSystem'));
}
