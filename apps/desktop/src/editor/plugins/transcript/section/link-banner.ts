/** Tells when the text of a transcript has moved so far from its recording that the two no longer go together. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '@/foundation/i18n/translate';
import { blockButton } from '../../block-button';
import { element, iconElement } from '../drawing';
import {
  isTranscriptBlockLinked,
  linkedTranscriptContent,
  restoreTranscriptLink,
  transcriptBlockEdited,
} from '../transcript-link-rule';
import { hasTranscriptRecording } from './section-audio';
import type { SectionPart, ShownSection } from './shown-section';

/**
 * Refresh and followText are the same function, so a change of the text and a redraw of the
 * section go through one check. The outcome of the last check is kept in wasLinked.
 */
export function linkBanner({ editor, node, position }: ShownSection): SectionPart {
  const words = document.createElement('span');
  const undoWords = document.createElement('span');
  const undo = blockButton('qv-transcript-undo', () => {
    const place = position();
    if (!editor.editable) return;
    // When there is no place or nothing to restore, the button hides itself until the next refresh
    // decides anew.
    if (place === undefined || !restoreTranscriptLink(editor, place)) undo.hidden = true;
  });
  undo.dataset['testid'] = 'transcript-unlink-undo';
  undo.append(iconElement('undo'), undoWords);
  const banner = element('div', 'qv-transcript-unlink-banner', iconElement('link_off'), words, undo);

  // False at first, so a transcript that is already unlinked when its section is drawn shows the
  // banner but pushes no notification.
  let wasLinked = false;
  const refresh = () => {
    const { linked, unlinkedManual } = node().attrs;
    const place = position();
    // The link rule needs a place in the document. Without one the attributes decide, and a
    // missing linked counts as linked.
    const isLinked =
      place === undefined
        ? linked !== false && unlinkedManual !== true
        : isTranscriptBlockLinked(editor.state, place, node());
    const isLost = !isLinked && unlinkedManual !== true && hasTranscriptRecording(editor, node());
    banner.hidden = !isLost;
    if (isLost) {
      words.textContent = translateNow('editor.transcript.unlinked');
      undoWords.textContent = translateNow('editor.transcript.undoUnlink');
      undo.hidden = place === undefined || !linkedTranscriptContent(editor.state, place);
    }
    // Only the step from linked to lost is announced, not each refresh after it. So wasLinked may
    // be set only below this check.
    if (isLost && wasLinked && place !== undefined && transcriptBlockEdited(editor.state, place)) {
      useNotificationsStore.getState().push(translateNow('editor.transcript.unlinkedToast'), 'warning');
    }
    wasLinked = isLinked;
  };
  return { elements: [banner], refresh, followText: refresh };
}
