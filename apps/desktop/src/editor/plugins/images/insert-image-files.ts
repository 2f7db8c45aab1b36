/**
 * Brings picture files into a note. Each is stored first, while the person goes on writing, and the note changes once, when
 * all are stored: whatever happens meanwhile, it never holds half a picture.
 */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import { Selection, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { PRESERVE_SCROLL_META, REVEAL_FOLDED_CHANGE_META } from '@/domain/transaction-meta';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';
import { embedImageFile, type ImageStorageTarget } from '@/text/images/embed-image-file';
import { imageBaseName } from '@/text/images/image-kinds';
import { isNode, noteMarks, noteTypes } from '@/text/note-schema/note-types';
import { detectIncomingFileKind } from '@/workspace/files/file-kind';
import { endOfChange } from '../../document/changed-ranges';
import { applyBesideTyping } from '../../document/changes';
import { type FollowedPlace, followPlace } from '../../document/followed-place';
import { appendParagraph } from '../../document/append-paragraph';
import { imageStorageOf, reportImageError } from './image-services';
import { insertBlockNodes } from './insert-block-nodes';

interface ImageOptions {
  /** Otherwise a picture is titled with the name of its file. */
  readonly title?: string;
  /** Words below the last picture. */
  readonly caption?: string;
  /** Where the files go; the place that the note on screen has for them, unless it says otherwise. */
  readonly storage?: ImageStorageTarget | undefined;
  /** The person looks elsewhere, and the page stays there. */
  readonly keepsScroll?: boolean;
}

/**
 * A position is the one now, and followed from here on. A file that can't be stored is reported, and the others still come
 * in. Answers whether any of them stands in the note.
 */
export async function insertImageFiles(
  view: EditorView,
  files: readonly File[],
  place: number | FollowedPlace,
  options: ImageOptions = {},
): Promise<boolean> {
  if (typeof place === 'number') {
    return followPlace(view, place, (followed) => insertImageFiles(view, files, followed, options), 'picture');
  }
  const images = (await Promise.all(files.map((file) => storedImage(view, file, options)))).filter(
    (one) => one !== null,
  );
  const at = place.now();
  if (images.length === 0) return false;
  if (at === null) return fail(view, 'txtc.image.editorGone');

  const caption = options.caption ? captionOf(options.caption, view.state) : null;
  const isInserted = applyBesideTyping(view, ({ tr, selection }) => {
    place.arrive(insertBlockNodes(tr, at, caption ? [...images, caption] : images));
    // Who waits for a picture where it was pasted goes on below it.
    const isWaiting = selection.empty && selection.from === at && !view.composing && !options.keepsScroll;
    if (isWaiting) tr.setSelection(endOfChange(tr));
    return withLineBelow(caption, withCaretBelow(tr))
      .setMeta(REVEAL_FOLDED_CHANGE_META, true)
      .setMeta(PRESERVE_SCROLL_META, options.keepsScroll === true)
      .scrollIntoView();
  });
  return isInserted || fail(view, 'txtc.image.saveFailed');
}

/** Where the picture has taken the empty line at the end, the next words would join its caption. */
function withLineBelow(caption: Node | null, tr: Transaction): Transaction {
  const { lastChild } = tr.before;
  const hadLine = isNode(lastChild, 'paragraph') && lastChild.childCount === 0;
  return hadLine && caption && tr.doc.lastChild?.eq(caption) ? appendParagraph(tr) : tr;
}

/** A picture that came into the note's last line, where the caret is, gets a line below it to write on. */
function withCaretBelow(tr: Transaction): Transaction {
  const { $from } = tr.selection;
  const isMeant = $from.depth === 1 && isNode($from.nodeBefore, 'image') && $from.after() === tr.doc.content.size;
  return isMeant ? appendParagraph(tr).setSelection(Selection.atEnd(tr.doc)) : tr;
}

async function storedImage(
  view: EditorView,
  file: File,
  { title, storage = imageStorageOf(view) }: ImageOptions,
): Promise<Node | null> {
  try {
    // A name can promise a picture that the file doesn't hold.
    if ((await detectIncomingFileKind(file)) !== 'image') throw refusal(file);
    const src = await embedImageFile(file, storage ?? { kind: 'local' });
    const alt = imageBaseName(file.name);
    return noteTypes(view.state).image.create({ src, alt, title: title ?? alt });
  } catch (failure) {
    reportImageError(view, failure);
    return null;
  }
}

function refusal({ name }: File): PersonFacingError {
  return new PersonFacingError(translateNow('notes.fileDrop.refused', { files: name }), 'INVALID_FILE');
}

function captionOf(text: string, { schema }: { readonly schema: Schema }): Node {
  const emphasis = noteMarks({ schema }).emphasis.create();
  return noteTypes({ schema }).paragraph.create(null, schema.text(text, [emphasis]));
}

function fail(view: EditorView, key: TextKey): false {
  reportImageError(view, new PersonFacingError(translateNow(key)));
  return false;
}
