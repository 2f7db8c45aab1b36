/** The line above the turns: where the transcript comes from, and what can be done with the section as a whole. */
import { isSensitiveSource } from '@/domain/sound/transcription-provenance';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { setAttributes } from '@/text/note-schema/note-types';
import { showIconInText } from '@/ui/Icon';
import { applyAndFocus, applyAsOwnStep } from '../../../document/changes';
import { blockButton } from '../../block-button';
import { element, iconElement, nameElement } from '../drawing';
import { deletableServerAudio } from './section-audio';
import type { SectionRecording } from './section-recording';
import { blockSourceIcon, provenanceOf, sourceLabel } from './section-source';
import type { SectionPart, ShownSection } from './shown-section';

/**
 * Builds the elements once; `refresh` then rewrites icons, names and visibility from the node of
 * that moment. The buttons ask for node and position at the press, so that nothing here holds on
 * to a node that an edit has replaced.
 */
export function sectionHeader(section: ShownSection, recording: SectionRecording): SectionPart {
  const { editor } = section;
  const icon = iconElement();
  const source = sourceLabel(section);
  const lock = element('span', 'qv-transcript-lock');
  lock.role = 'img';
  showIconInText(lock, 'lock');
  const originals = originalsToggle(section);
  const more = blockButton('qv-transcript-more', () => {
    // Asked at the press, since the header may have been drawn before the editor became read-only.
    if (editor.editable) openMenu(more, section, recording);
  });
  more.dataset['testid'] = 'transcript-block-more';
  more.ariaHasPopup = 'menu';
  showIconInText(more, 'more_horiz');
  const remove = blockButton('qv-transcript-remove', () => {
    const position = section.position();
    if (!editor.editable || position === undefined) return;
    // The range takes the whole section with its own boundaries, not just its turns: at position
    // 10 with a size of 25 it runs from 10 to 35.
    applyAndFocus(editor, ({ tr }) => tr.delete(position, position + section.node().nodeSize).scrollIntoView());
  });
  showIconInText(remove, 'delete');

  const header = element('div', 'qv-transcript-header', icon, source.element, lock);
  header.append(element('span', 'qv-transcript-space'), originals.element, more, remove);
  header.dataset['testid'] = 'transcript-block-header';
  return {
    elements: [header],
    refresh: () => {
      const node = section.node();
      const provenance = provenanceOf(node);
      showIconInText(icon, blockSourceIcon(node));
      source.show(provenance);
      lock.hidden = !provenance || !isSensitiveSource(provenance);
      nameElement(lock, translateNow('editor.transcript.sourceSensitive'));
      originals.show();
      const { audioDeleted, unlinkedManual } = node.attrs;
      // With the audio deleted the menu goes. A section that was merely unlinked keeps it for as
      // long as there is server audio to delete.
      more.hidden = audioDeleted === true || (unlinkedManual === true && !deletableServerAudio(editor, node));
      nameElement(more, translateNow('entity.action.more'));
      nameElement(remove, translateNow('editor.transcript.deleteBlock'));
    },
  };
}

function openMenu(button: HTMLElement, section: ShownSection, recording: SectionRecording): void {
  // Undefined stands for an action that doesn't apply: what is already unlinked can't be unlinked
  // again.
  const onUnlink = section.node().attrs.unlinkedManual === true ? undefined : recording.unlink;
  // The reason is read as the menu opens; `deleteAudio` asks for it once more before it deletes.
  const deleteAudio = deletableServerAudio(section.editor, section.node())
    ? { run: recording.deleteAudio, blockedReason: recording.deleteBlocked() }
    : undefined;
  // A linked section can at least be unlinked, so this ends the press for an unlinked one without
  // deletable audio.
  if (!onUnlink && !deleteAudio) return;
  import('./mount-transcript-block-menu')
    .then(({ openTranscriptBlockMenu }) => openTranscriptBlockMenu(button, { onUnlink, deleteAudio }))
    .catch((failure: unknown) => reportError('editor.transcript.menu', failure));
}

/** Shows and hides what was said in the other language, below each translation. */
function originalsToggle({ editor, node, position }: ShownSection) {
  const isHidden = () => node().attrs.originalsHidden === true;
  const icon = iconElement();
  const words = element('span', 'qv-transcript-words');
  const toggle = blockButton('qv-transcript-originals', () => {
    const place = position();
    if (place === undefined) return;
    // Writes the attribute and draws nothing itself: the view's update answers with a refresh,
    // which marks the section and calls `show`.
    applyAsOwnStep(editor, ({ tr }) =>
      setAttributes(tr, place, 'transcription_block', { originalsHidden: !isHidden() }),
    );
  });
  toggle.append(icon, words);
  return {
    element: toggle,
    show: (): void => {
      toggle.hidden = node().attrs.bilingual !== true;
      // Pressed means hidden, while icon and words name what the next press does: with hidden
      // originals the button is pressed and offers to show them.
      toggle.ariaPressed = String(isHidden());
      showIconInText(icon, isHidden() ? 'visibility' : 'visibility_off');
      words.textContent = translateNow(
        isHidden() ? 'editor.transcript.showOriginals' : 'editor.transcript.hideOriginals',
      );
      toggle.title = words.textContent;
    },
  };
}
