/** What the host of a drawing screen tells it about the note that the drawing belongs to. */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { DrawingOwner } from '@host-shared/drawing';

export interface DrawingContext {
  readonly owner: DrawingOwner;
  readonly documentId: string;
  readonly view: EditorView;
  /** Where the drawing goes, or where the picture lies that is drawn on. */
  readonly pos: number;
  /** The address of that picture; null for a new drawing. */
  readonly source: string | null;
  /** The picture is drawn on for the first time: it isn't a drawing yet. */
  readonly annotate: boolean;
  readonly title: string;
  readonly close: () => void;
  /** False once the note or the screen is closed, or the note can't be edited. */
  readonly isCurrent: () => boolean;
  /** Makes the note durable, and answers its whole Markdown. */
  readonly persist: () => Promise<string>;
  readonly report: (error: unknown) => void;
  /** Whether the picture of a drawing that can't be inserted may be offered as a download. */
  readonly download: boolean;
  /** Stores the finished picture and answers its address. Without it the picture goes where the note keeps all pictures. */
  readonly upload?: (file: File) => Promise<string>;
}
