/** Says that the recording behind a transcript is gone, until the person has taken note of it. */
import { TRANSCRIPT_LINK_META } from '@/domain/transaction-meta';
import { translateNow } from '@/foundation/i18n/translate';
import { setAttributes } from '@/text/note-schema/note-types';
import { showIconInText } from '@/ui/Icon';
import { applyAsOwnStep } from '../../../document/changes';
import { blockButton } from '../../block-button';
import { element, iconElement, nameElement } from '../drawing';
import type { SectionPart, ShownSection } from './shown-section';

/**
 * Builds the elements once and leaves words and visibility to refresh, which reads the node anew
 * each time. The text stays empty until refresh has run.
 */
export function deletedRecordingNotice({ editor, node, position }: ShownSection): SectionPart {
  // Remembers the closing for this view alone. In an editor that can't be edited nothing is
  // written to the note, and refresh would otherwise show the notice again.
  let isClosed = false;
  const words = document.createElement('span');
  const close = blockButton('qv-transcript-notice-close', () => {
    isClosed = true;
    notice.hidden = true;
    const place = position();
    // No step is made when the section has no position any more or the note already holds the
    // closing.
    if (!editor.editable || place === undefined || node().attrs.audioNoticeClosed === true) return;
    applyAsOwnStep(editor, ({ tr }) =>
      setAttributes(tr, place, 'transcription_block', { audioNoticeClosed: true }).setMeta(TRANSCRIPT_LINK_META, true),
    );
  });
  close.dataset['testid'] = 'transcript-audio-deleted-close';
  showIconInText(close, 'close');
  const notice = element('div', 'qv-transcript-notice', iconElement('delete'), words, close);
  notice.dataset['testid'] = 'transcript-audio-deleted';

  return {
    elements: [notice],
    refresh: () => {
      const { audioDeleted, audioNoticeClosed } = node().attrs;
      // Compares with true, so a missing attribute counts as not deleted and not closed.
      notice.hidden = audioDeleted !== true || audioNoticeClosed === true || isClosed;
      words.textContent = translateNow('borrarAudio.gone');
      nameElement(close, translateNow('avisos.closeNotice'));
    },
  };
}
