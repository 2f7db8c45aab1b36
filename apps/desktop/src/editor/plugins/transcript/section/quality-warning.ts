/** Says that a transcription is in doubt, at the text that it is about. Whoever transcribes registers what is known. */
import type { IconName } from '@quenvarlis/design-tokens';
import { translateNow } from '@/foundation/i18n/translate';
import { showIconInText } from '@/ui/Icon';
import { blockButton } from '../../block-button';
import { element, iconElement, nameElement } from '../drawing';
import type { SectionPart, ShownSection } from './shown-section';

export interface QualityNotices {
  /** Undefined when there is nothing to tell of the section with this id. */
  readonly find: (blockId: string) => { readonly icon: IconName; readonly text: string } | undefined;
  readonly close: (blockId: string) => void;
  /** Gives the function that ends it. */
  readonly subscribe: (listener: () => void) => () => void;
}

let notices: QualityNotices | undefined;

export function registerQualityNotices(registered: QualityNotices): void {
  notices = registered;
}

export function qualityWarning({ node }: ShownSection): SectionPart {
  const blockId = () => String(node().attrs.blockId);
  const icon = iconElement('info');
  const words = document.createElement('span');
  const close = blockButton('qv-transcript-notice-close', () => notices?.close(blockId()));
  close.dataset['testid'] = 'transcript-quality-warning-close';
  showIconInText(close, 'close');
  const notice = element('div', 'qv-transcript-notice', icon, words, close);
  notice.role = 'status';
  notice.dataset['testid'] = 'transcript-quality-warning';

  const refresh = () => {
    const found = notices?.find(blockId());
    notice.hidden = !found;
    if (found) showIconInText(icon, found.icon);
    words.textContent = found?.text ?? '';
    nameElement(close, translateNow('avisos.closeNotice'));
  };
  return { elements: [notice], refresh, destroy: notices?.subscribe(refresh) };
}
