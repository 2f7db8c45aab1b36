/**
 * How a transcript looks in a note: a section with a header, with notices where something needs to be known, the turns, and
 * the player of its recording. This module only puts the parts together.
 */
import type { NodeViewConstructor } from '@milkdown/kit/prose/view';
import { isNode } from '@/text/note-schema/note-types';
import { keepTexts } from '../../../document/control-texts';
import { element, isControlEvent } from '../drawing';
import { deletedRecordingNotice } from './deleted-recording-notice';
import { linkBanner } from './link-banner';
import { longTranscript } from './long-transcript';
import { qualityWarning } from './quality-warning';
import { sectionHeader } from './section-header';
import { sectionRecording } from './section-recording';
import type { SectionNode, SectionPart, ShownSection } from './shown-section';
import { windowPart } from './window-part';

/**
 * Lives as long as ProseMirror can update it with the same section. The parts reach the current
 * node through `section.node()`, so replacing the `node` variable is enough to keep them up to
 * date.
 */
export const transcriptionBlockView: NodeViewConstructor = (first, editor, getPos) => {
  let node = first as SectionNode;
  let isDestroyed = false;
  const { blockId } = node.attrs;

  const dom = element('section', 'qv-transcription-block qv-transcription-block--diarized');
  dom.dataset['quenvarlisBlock'] = 'transcription';
  const turns = element('div', 'qv-transcript-turns');
  const section: ShownSection = {
    editor,
    element: dom,
    turns,
    node: () => node,
    position: () => positionFrom(getPos),
    isGone: () => isDestroyed,
  };

  // Marks the section for the styles first, then lets each part draw itself. It reads `parts`,
  // which is set further down, so it must not run while the parts are still being made.
  const refresh = () => {
    const { unlinkedManual, audioDeleted, bilingual, originalsHidden } = node.attrs;
    dom.toggleAttribute('data-unlinked-manual', unlinkedManual === true);
    dom.toggleAttribute('data-audio-deleted', audioDeleted === true);
    dom.toggleAttribute('data-bilingual', bilingual === true);
    dom.toggleAttribute('data-originals-hidden', bilingual === true && originalsHidden === true);
    for (const part of parts) part.refresh?.();
  };
  // Made first because the header's menu needs it, though its elements stand last, below the
  // turns.
  const recording = sectionRecording(section, refresh);
  const above: readonly SectionPart[] = [
    sectionHeader(section, recording),
    linkBanner(section),
    deletedRecordingNotice(section),
    qualityWarning(section),
    windowPart(section),
  ];
  const parts: readonly SectionPart[] = [...above, longTranscript(section), recording];

  const controls = (those: readonly SectionPart[]) => those.flatMap(({ elements = [] }) => elements);
  const [before, behind] = [controls(above), controls([recording])];
  // Keeps the caret and typed text out of the controls, which stand inside an editable document.
  for (const control of [...before, ...behind]) control.contentEditable = 'false';
  dom.append(...before, turns, ...behind);
  keepTexts(dom, refresh);

  return {
    dom,
    contentDOM: turns,
    update: (next) => {
      // False makes ProseMirror drop this view and build a new one, so that player and
      // subscriptions don't pass to another section.
      if (!isNode(next, 'transcription_block') || next.attrs.blockId !== blockId) return false;
      // Comparing identity suffices: ProseMirror hands on the same attributes object when just the
      // content changes. It has to happen before `node` is replaced.
      const hasNewAttributes = next.attrs !== node.attrs;
      node = next;
      if (hasNewAttributes) refresh();
      else for (const part of parts) part.followText?.();
      return true;
    },
    stopEvent: isControlEvent,
    // ProseMirror reads the selection and changes of content in the turns. New words on the play
    // button, or an attribute set anywhere in the section, are not edits of the note.
    ignoreMutation: ({ type, target }) => type !== 'selection' && (type === 'attributes' || !turns.contains(target)),
    destroy: () => {
      // Set before the parts end, since the player's `close` asks `isGone` to know that it needn't
      // draw any more.
      isDestroyed = true;
      for (const part of parts) part.destroy?.();
    },
  };
};

/** Undefined, too, where the editor can't tell: in the middle of drawing. */
function positionFrom(getPos: () => number | undefined): number | undefined {
  try {
    return getPos();
  } catch {
    return undefined;
  }
}
