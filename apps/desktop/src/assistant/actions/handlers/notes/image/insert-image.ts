/**
 * Puts a picture into a note for the assistant, in the way in which a person's own pictures are stored:
 *
 *   asked ── the place holds, the picture is loaded and stored ──▶ prepared ── the note is read anew, and still has the place ──▶ written
 *                                                                    └─ failed before the note was written ──▶ taken back
 *
 * Nothing of the note changes but that the picture is there. Where somebody saved another text meanwhile, theirs stays.
 */
import { requireLoadedContent, sha256Hex } from '@quenvarlis/api-client';
import { documentBodyText, replaceDocumentBody } from '@host-shared/document-text';
import { isVaultId } from '@host-shared/vault-ids';
import { messageOf } from '@quenvarlis/connector-core/results/connector-errors';
import { bytesFrom, fieldsOf, textOrNull, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { discardUnusedBackendUpload, uploadToBackendStorage } from '@/foundation/cloud/backend/backend-storage';
import { rememberMediaSize } from '@/foundation/cloud/backend/media-sizes';
import { isAbortError, raceAbort, throwIfAborted } from '@/foundation/failures/abort';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { embedImageFile, type ImageStorageTarget } from '@/text/images/embed-image-file';
import { sniffImageMime } from '@/text/images/image-kinds';
import { parseImageUrlFragment } from '@/text/images/image-url-fragment';
import { extractMarkdownImages } from '@/text/images/markdown-images';
import { decodeAttributeEntities } from '@/text/note-text/html-code';
import { normalizeIncomingBody } from '@/text/note-text/legacy-html';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import type { DocumentRow } from '@/workspace/notes/rows/document-row';
import { attachFileToVault } from '@/workspace/vault/vault-attachments';
import { ATTACHMENT_MAX_BYTES, loadAttachment } from '../../../../attachments/chat-attachments';
import { chatKeyNow } from '../../../../attachments/chat-keys';
import { confirmOutboundAfterLocalRead } from '../../../../tools/outbound-confirmation';
import { translateNow } from '../../../../translate';
import { type AccountBackend, captureAccountBackend } from '../../../assistant-connector';
import type { PageActionContext, PreparationContext } from '../../../page-actions';
import {
  type ImageInsertion,
  insertImageAtAnchor,
  insertionOnlyAdds,
  noteImageAnchorFingerprint,
  type NoteImageAnchor,
  readImageAnchor,
  resolveNoteImageAnchor,
} from './image-anchor';
import { AssistantNoteImageError, noteImageMessage } from './image-error';
import { rememberInsertedImage, requireNotInserted } from './image-limits';

export interface PreparedNoteImage {
  readonly id: string;
  readonly alt: string;
  readonly anchor: NoteImageAnchor;
  readonly anchorFingerprint: string | null;
  /** Under which the note shows it. */
  readonly src: string;
  readonly bytes: number;
  readonly imageMarkdown: string;
  readonly sourceKey: string;
  /** Of a file in the cloud. */
  readonly storageId?: string;
  /** From then on the picture may be in the note, or in a version of it. */
  writeAttempted: boolean;
}

/** For the card: the words of the numbered block, and whether the note is stored anew as Markdown. Throws where the place can't be. */
export async function proposalNoteImageFacts(input: UnknownRecord) {
  const note = await readNote(trimmedText(input['id'])).catch(() => null);
  if (!note) return { anchorFingerprint: null, convertsHtml: false };
  const anchor = readImageAnchor(input['anchor']);
  resolveNoteImageAnchor(note.text, anchor);
  return {
    anchorFingerprint: noteImageAnchorFingerprint(note.text, anchor),
    convertsHtml: note.text !== note.raw,
  };
}

export async function insertAssistantNoteImage(
  input: UnknownRecord,
  { signal, attachmentScope, prepared: given }: PageActionContext = {},
) {
  if (given) return commitAssistantNoteImage(given as PreparedNoteImage, { signal });
  const prepared = await prepareAssistantNoteImage(input, { signal, attachmentScope });
  try {
    return await commitAssistantNoteImage(prepared, { signal });
  } catch (failure) {
    await discardAssistantNoteImage(prepared);
    throw failure;
  }
}

interface ReadNote {
  readonly row: DocumentRow;
  readonly raw: string;
  /** In Markdown, also where the note is stored in the old form. */
  readonly text: string;
}

async function readNote(id: string): Promise<ReadNote> {
  const row = await documentsBackend.get(id);
  const raw = requireLoadedContent(row, id);
  const body = documentBodyText(raw);
  const markdown = normalizeIncomingBody(body);
  return { row, raw, text: markdown === body ? raw : replaceDocumentBody(raw, markdown) };
}

// Preparing

export async function prepareAssistantNoteImage(
  input: UnknownRecord,
  { signal, attachmentScope: scope, anchorFingerprint = null }: PreparationFacts = {},
): Promise<PreparedNoteImage> {
  const backend = captureAccountBackend();
  const [id, alt] = [trimmedText(input['id']), trimmedText(input['alt'])];
  if (alt === '') throw new AssistantNoteImageError('missingAlt');
  const source = readSource(input['source']);
  const anchor = readImageAnchor(input['anchor']);
  throwIfAborted(signal);
  const { text } = await readNote(id);
  if (source.kind === 'attachment') requireNotInserted(`${id}|attachment:${source.id}`, text);
  const { fingerprint } = resolveNoteImageAnchor(text, anchor, anchorFingerprint);
  throwIfAborted(signal);

  const { file, key, title } =
    source.kind === 'attachment' ? await loadFromChat(source.id, scope) : await loadFromWeb(source.url, scope, signal);
  const sourceKey = `${id}|${key}`;
  requireNotInserted(sourceKey, text);
  throwIfAborted(signal);
  backend.assertOurs();
  const { src, storageId } = await store(file, id, backend, signal);
  const prepared: PreparedNoteImage = {
    id,
    alt,
    anchor,
    anchorFingerprint: fingerprint,
    src,
    bytes: file.size,
    imageMarkdown: imageMarkdownOf(alt, src, title),
    sourceKey,
    ...(storageId !== undefined && { storageId }),
    writeAttempted: false,
  };
  if (signal?.aborted) {
    await discardAssistantNoteImage(prepared);
    throwIfAborted(signal);
  }
  return prepared;
}

type PreparationFacts = Omit<PreparationContext, 'anchorFingerprint'> & { readonly anchorFingerprint?: string | null };

type ImageSource = { readonly kind: 'attachment'; readonly id: string } | { readonly kind: 'url'; readonly url: URL };

function readSource(value: unknown): ImageSource {
  const { kind, id, url } = fieldsOf(value);
  const attachmentId = trimmedText(id);
  if (kind === 'attachment' && attachmentId !== '') return { kind, id: attachmentId };
  if (kind === 'url') return { kind, url: assertInsertableImageUrl(trimmedText(url)) };
  throw new AssistantNoteImageError('urlRejected');
}

function assertInsertableImageUrl(address: string): URL {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (url?.protocol === 'https:' && url.username === '' && url.password === '') return url;
  throw new AssistantNoteImageError('urlRejected');
}

interface LoadedImage {
  readonly file: File;
  /** Tells the source from others of the same note. */
  readonly key: string;
  readonly title?: string;
}

async function loadFromChat(id: string, scope: string | undefined): Promise<LoadedImage> {
  if (scope === undefined) throw new AssistantNoteImageError('noScope');
  const { chatKey, name, bytes } = await loadAttachment(id);
  if (chatKey !== chatKeyNow(scope)) throw new AssistantNoteImageError('foreignAttachment');
  if (bytes.length > ATTACHMENT_MAX_BYTES) throw new AssistantNoteImageError('tooLarge');
  return { file: imageFile(bytes, name), key: `attachment:${id}` };
}

function imageFile(bytes: Uint8Array<ArrayBuffer>, name: string): File {
  const type = sniffImageMime(bytes);
  if (type === null) throw new AssistantNoteImageError('notImage');
  return new File([bytes], name, { type });
}

const REFUSED_DOWNLOADS = new Map<unknown, 'urlRejected' | 'notImage' | 'tooLarge'>([
  ['redirect_http', 'urlRejected'],
  ['protocol', 'urlRejected'],
  ['credentials', 'urlRejected'],
  ['bad_mime', 'notImage'],
  ['too_large', 'tooLarge'],
]);

async function loadFromWeb(url: URL, scope: string | undefined, signal: AbortSignal | undefined): Promise<LoadedImage> {
  const media = getDesktopBridge()?.media;
  if (!media?.readRemoteImageChecked) throw new AssistantNoteImageError('remoteUnavailable');
  await confirmOutboundAfterLocalRead(scope, 'site', url.href);
  throwIfAborted(signal);
  const loading = Promise.resolve(media.readRemoteImageChecked(url.href));
  const answer = fieldsOf(await raceAbort(loading, signal));
  const bytes = bytesFrom(answer['bytes']);
  if (answer['ok'] !== true || !bytes) {
    const reason = textOrNull(answer['reason']) ?? undefined;
    throw new AssistantNoteImageError(REFUSED_DOWNLOADS.get(reason) ?? 'downloadFailed', reason);
  }
  const told = textOrNull(answer['finalUrl']) ?? '';
  const final = URL.canParse(told) ? new URL(told) : url;
  if (final.protocol !== 'https:') throw new AssistantNoteImageError('urlRejected');
  const { origin, pathname, search } = final;
  return {
    file: imageFile(bytes, nameOf(pathname)),
    key: `url:${origin}${pathname}${search}`,
    title: origin + pathname,
  };
}

function nameOf(path: string): string {
  const name = path.split('/').at(-1) || 'image';
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

async function store(
  file: File,
  noteId: string,
  { mutation }: AccountBackend,
  signal: AbortSignal | undefined,
): Promise<{ readonly src: string; readonly storageId?: string }> {
  let storageId: string | undefined;
  const target: ImageStorageTarget = isVaultId(noteId)
    ? { kind: 'vault', save: async (image) => (await attachFileToVault(image, noteId)).link }
    : {
        kind: 'upload',
        async upload(image) {
          const stored = await uploadToBackendStorage(mutation, image, image.type, signal);
          ({ storageId } = stored);
          rememberMediaSize(stored.url, image.size);
          return stored.url;
        },
      };
  try {
    const src = await embedImageFile(file, target, { inlineFallback: false });
    // A bracket in an address would end it for some of those who read notes.
    const written = src.replace(/[()]/g, (sign) => (sign === '(' ? '%28' : '%29'));
    return { src: written, ...(storageId !== undefined && { storageId }) };
  } catch (failure) {
    throwIfAborted(signal);
    if (isAbortError(failure)) throw failure;
    const told = messageOf(failure);
    throw new AssistantNoteImageError('uploadFailed', told, { cause: failure });
  }
}

function imageMarkdownOf(alt: string, src: string, title?: string): string {
  const description = alt
    .replace(/[\r\n]+/g, ' ')
    .replace(/[[\]\\]/g, '')
    .trim();
  const destination = /[\s()<>]/.test(src) ? `<${src}>` : src;
  const named = title === undefined ? '' : ` "${title.replace(/["\r\n]/g, '')}"`;
  return `![${description}](${destination}${named})`;
}

// Writing

async function commitAssistantNoteImage(
  prepared: PreparedNoteImage,
  { signal }: Pick<PageActionContext, 'signal'> = {},
) {
  const { id, alt, anchor, anchorFingerprint, src, bytes, imageMarkdown, sourceKey } = prepared;
  const { assertOurs } = captureAccountBackend();
  throwIfAborted(signal);
  const { row, raw, text } = await readNote(id);
  requireNotInserted(sourceKey, text);
  const { at, label } = resolveNoteImageAnchor(text, anchor, anchorFingerprint);
  const insertion = insertImageAtAnchor(text, at, imageMarkdown);
  const { next } = insertion;
  if (imagesIn(text).has(src) || imagesIn(next).get(src) !== 1) throw new AssistantNoteImageError('duplicate');
  if (!keepsAllElse(raw, text, next, insertion)) throw new AssistantNoteImageError('imagesChanged');

  const expected = row.content_hash ?? (await sha256Hex(raw));
  throwIfAborted(signal);
  assertOurs();
  prepared.writeAttempted = true;
  await documentsBackend.update(id, {
    content: next,
    expected_content_hash: expected,
    save_session_id: `image:${expected}`,
    ...(!isVaultId(id) && { media_sizes: { ...row.media_sizes, [src]: bytes } }),
  });
  rememberInsertedImage(sourceKey, src);
  const converted = text !== raw;
  if (converted) {
    const notice = { message: noteImageMessage('convertedNotice'), context: 'assistant.noteImage.converted' };
    useNotificationsStore.getState().push(notice, 'info');
  }
  const stored = await readNote(id).catch(() => null);
  return {
    src: src.startsWith('data:') ? summaryOf(src, bytes) : src,
    alt,
    applied: true,
    persisted: true,
    verified: stored !== null && stored.raw === next && keepsAllElse(raw, text, stored.raw, insertion),
    anchorResolved: label,
    converted,
  };
}

const summaryOf = (src: string, bytes: number) =>
  `data:${src.slice(5, src.search(/[;,]/))} (${bytes} bytes embedded in the note)`;

/** Whether the picture is all that is new, and every other one is there as often as before. */
function keepsAllElse(raw: string, text: string, next: string, insertion: ImageInsertion): boolean {
  const now = imagesIn(next);
  return insertionOnlyAdds(text, next, insertion) && [...imagesIn(raw)].every(([src, count]) => now.get(src) === count);
}

/** How often each address is there. A picture of the old form may have got its size in its address. */
function imagesIn(text: string): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const { src: written } of extractMarkdownImages(text)) {
    const { src } = parseImageUrlFragment(decodeAttributeEntities(written).replace(/^<(.*)>$/s, '$1'));
    counts.set(src, (counts.get(src) ?? 0) + 1);
  }
  return counts;
}

// Taking it back

/** Never throws. A picture that a note may show stays. */
export async function discardAssistantNoteImage({ storageId, writeAttempted }: PreparedNoteImage): Promise<void> {
  if (storageId === undefined || writeAttempted) return;
  try {
    await discardUnusedBackendUpload(storageId);
  } catch (failure) {
    reportError('assistant.noteImage.discard', failure, {
      message: translateNow('assistant.noteImage.discardFailed'),
    });
  }
}
