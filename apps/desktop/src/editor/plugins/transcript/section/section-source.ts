/** What a section says about where its transcript comes from. */
import type { IconName } from '@quenvarlis/design-tokens';
import { parseTranscriptionProvenance, type TranscriptionProvenance } from '@/domain/sound/transcription-provenance';
import { trimmedText } from '@/domain/unknown-value';
import { translateNow } from '@/foundation/i18n/translate';
import { blockButton } from '../../block-button';
import { EDITOR_OPEN_LINK_EVENT } from '../../formats/link-keymap';
import { element } from '../drawing';
import { blockIdOf } from './section-audio';
import type { SectionNode, ShownSection } from './shown-section';

export function provenanceOf({ attrs }: SectionNode): TranscriptionProvenance | null {
  return parseTranscriptionProvenance(attrs.provenance);
}

/**
 * Either sign is enough: a provenance of type `url`, or the section's own `source` attribute when
 * there is no such provenance.
 */
function isFromLink(section: SectionNode): boolean {
  return provenanceOf(section)?.source_type === 'url' || section.attrs.source === 'link';
}

/**
 * A link comes before a recording: a section with source `mic` and a `url` provenance gets the
 * link icon.
 */
export function blockSourceIcon(section: SectionNode): IconName {
  if (isFromLink(section)) return 'link';
  return isRecorded(section) ? 'graphic_eq' : 'description';
}

/**
 * A label of the section's own wins, unless it is blank. After that the order is the one of the
 * icon, so that both tell the same story.
 */
export function blockSourceLabel(section: SectionNode): string {
  const label = trimmedText(section.attrs.label);
  if (label) return label;
  if (isFromLink(section)) return translateNow('editor.transcript.sourceFallback');
  return translateNow(isRecorded(section) ? 'editor.transcript.recLabel' : 'editor.transcript.fileFallback');
}

function isRecorded({ attrs }: SectionNode): boolean {
  return attrs.source === 'mic' || attrs.source === 'system';
}

/**
 * Typed as unknown so that `includes` takes a status of any type.
 */
const UNAVAILABLE: readonly unknown[] = ['restricted', 'unavailable', 'expired'];

/** The name of the source in the section's header. A link can be changed: a press asks the host for its editor. */
export function sourceLabel(section: ShownSection) {
  const plain = element('span', 'qv-transcript-label');
  const link = blockButton('qv-transcript-label qv-transcript-source', () => {
    const { editor, node } = section;
    const [blockId, provenance] = [blockIdOf(node()), provenanceOf(node())];
    if (!blockId || !provenance) return;
    const detail = { kind: 'transcription-source', blockId, provenance, editorView: editor };
    // Goes through the window, as this module doesn't know who opens the editor for links; the
    // view travels along so that the answer can reach this note.
    window.dispatchEvent(new CustomEvent(EDITOR_OPEN_LINK_EVENT, { detail }));
  });
  return {
    element: plain,
    show: (provenance: TranscriptionProvenance | null): void => {
      const label = blockSourceLabel(section.node());
      // Only a `url` provenance gives the button, not a mere source of `link`, because a press
      // without provenance would have nothing to hand over.
      const [shown, other] = provenance?.source_type === 'url' ? [link, plain] : [plain, link];
      // Of the two elements one is in the header. If the right one already is, the other has no
      // parent and `replaceWith` does nothing.
      other.replaceWith(shown);
      shown.textContent = `${translateNow('editor.transcript.header')} · ${label}`;
      // Without a provenance the status is `unknown`, which counts as available.
      const status = provenance?.availability_status ?? 'unknown';
      link.dataset['sourceStatus'] = status;
      link.title = translateNow(
        UNAVAILABLE.includes(status) ? 'editor.transcript.sourceUnavailable' : 'editor.transcript.editSource',
      );
      // Who speaks to the device says what is written there.
      link.ariaLabel = `${link.title}: ${shown.textContent}`;
    },
  };
}
