/** What the parts of a section's view know of the section, and what the view asks of them. */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { NoteNode } from '@/text/note-schema/note-types';

export type SectionNode = NoteNode<'transcription_block'>;

/** One section on screen, for as long as its view lives. */
export interface ShownSection {
  readonly editor: EditorView;
  readonly element: HTMLElement;
  /** Holds the turns: all that is edited. */
  readonly turns: HTMLElement;
  /** As the note has it now. */
  readonly node: () => SectionNode;
  /** Undefined once the note no longer holds the section. */
  readonly position: () => number | undefined;
  readonly isGone: () => boolean;
}

/**
 * Something that a section shows or does beside its turns: its header, a notice, a panel. A new one is a module of its own
 * and a line in `transcriptionBlockView`.
 */
export interface SectionPart {
  /** Stand in the section in this order. */
  readonly elements?: readonly HTMLElement[];
  /** Called when the section's attributes changed, or the language. */
  readonly refresh?: () => void;
  /** Called when its text alone changed, with every letter: for what depends on the text. */
  readonly followText?: () => void;
  readonly destroy?: () => void;
}
