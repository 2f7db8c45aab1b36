/** What becomes of files that a person brings to a note. Loaded with the first of them. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import type { ImageStorageTarget } from '@/text/images/embed-image-file';
import { type IncomingFileKind, incomingFileKindSync } from '@/workspace/files/file-kind';
import type { FollowedPlace } from '../../document/followed-place';
import { insertImageFiles } from './insert-image-files';

/** Pictures come in; all others are refused by their names. */
export async function takeFiles(
  view: EditorView,
  files: readonly File[],
  place: FollowedPlace,
  storage?: ImageStorageTarget,
): Promise<void> {
  const ofKind = (kind: IncomingFileKind) => files.filter((file) => incomingFileKindSync(file) === kind);
  const [images, media] = [ofKind('image'), ofKind('media')];
  refuse(media);
  refuse(files.filter((file) => !images.includes(file) && !media.includes(file)));
  if (images.length > 0) await insertImageFiles(view, images, place, { storage });
}

function refuse(files: readonly File[]): void {
  if (files.length === 0) return;
  const names = files.map(({ name }) => name).join(', ');
  const message = translateNow('notes.fileDrop.refused', { files: names });
  reportError('notes.fileDrop.refused', new Error(names), { message });
}
