/**
 * Reads the text of a file once and keeps it with the file:
 *
 *   ready, without a text ──▶ extracting ──▶ ready, with its text
 *                                └──▶ error, with the reason for the person
 */
import { messageOf } from '@quenvarlis/connector-core/results/connector-errors';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { dataUrlOf } from '@/text/images/embed-image-file';
import { decodeTextBytes } from '@/workspace/files/txt-import/detect-encoding';
import { type AttachmentKind, classifyAttachmentKind, looksLikeText, type NamedBytes } from '../attachment-kind';
import type { AssistantAttachment } from '../attachment-store';
import { loadAttachment, updateAttachmentRecord } from '../chat-attachments';
import { attachmentFormatRoute } from '../format-routes';
import { type TextPage, textPage } from '../text-page';
import { defaultExtractionServices, type ExtractionServices, type ReadText } from './extraction-services';
import { AttachmentReadError, attachmentReadCause } from './read-error';

interface ExtractedPage extends TextPage {
  readonly name: string;
  readonly kind: AttachmentKind;
  readonly via: string;
}

/** Of this page. Who asks for a file that is being read waits for that. */
const running = new Map<string, Promise<ExtractedPage>>();

/** `force` reads it anew. */
export async function extractAttachmentText(
  id: string,
  services: ExtractionServices = defaultExtractionServices,
  { force = false }: { readonly force?: boolean } = {},
): Promise<ExtractedPage> {
  const attachment = await loadAttachment(id);
  if (force) return extract(attachment, services);
  const { name, kind, status, extractedText, extractedBy } = attachment;
  if (status === 'ready' && extractedText?.trim()) {
    return { name, kind, via: extractedBy ?? 'cache', ...textPage(extractedText) };
  }
  const started = running.get(id) ?? extract(attachment, services).finally(() => running.delete(id));
  running.set(id, started);
  return started;
}

async function extract(attachment: AssistantAttachment, services: ExtractionServices): Promise<ExtractedPage> {
  const { id, name, kind } = attachment;
  await updateAttachmentRecord(id, { status: 'extracting', error: null });
  try {
    const { text, via } = await readAttachment(attachment, services);
    if (text.trim() === '') throw new Error(`"${name}": la extracción no devolvió texto (causa: empty-extraction).`);
    await updateAttachmentRecord(id, {
      status: 'ready',
      error: null,
      extractedChars: text.length,
      extractedBy: via,
      extractedText: text,
    });
    return { name, kind, via, ...textPage(text) };
  } catch (failure) {
    const told = messageOf(failure);
    const error = failure instanceof AttachmentReadError ? failure.human : told;
    await updateAttachmentRecord(id, { status: 'error', error });
    throw failure;
  }
}

async function readAttachment(attachment: AssistantAttachment, services: ExtractionServices): Promise<ReadText> {
  const { name, mime, kind, bytes } = attachment;
  switch (kind) {
    case 'text':
      return { text: decodeTextBytes(bytes), via: 'local-decode' };
    case 'document':
    case 'other':
      return readAttachmentDocument(attachment, services);
    case 'image':
      return services.ocrImage((await dataUrlOf(new File([bytes], name))).replace(/^.*,/, ''));
    case 'audio':
      return services.transcribeAudio(new Blob([bytes], { type: mime }), name);
    case 'video': {
      const extension = name.split('.').at(-1)?.toLowerCase() || 'mp4';
      const sound = await services.extractVideoAudio(bytes, extension);
      const heard = await services.transcribeAudio(new Blob([sound], { type: 'audio/mpeg' }), `${name}.mp3`);
      return { ...heard, via: `local-audio-extract-plus-${heard.via}` };
    }
    default:
      // Records of a later version may know other kinds.
      throw new AttachmentReadError(name, 'binary');
  }
}

async function readAttachmentDocument(
  { name, mime, bytes }: NamedBytes,
  services: Pick<ExtractionServices, 'readLocally' | 'convertDocument'>,
): Promise<ReadText> {
  const route = attachmentFormatRoute(name, mime);
  if (route?.route === 'service') return services.convertDocument(new File([bytes], name, { type: mime }), name);
  if (route?.route !== 'local') throw new AttachmentReadError(name, route?.reason ?? 'binary');
  const { reader, extension } = route;
  try {
    return await services.readLocally({ bytes, filename: withExtension(name, extension), reader, closed: false });
  } catch (failure) {
    const message = messageOf(failure);
    const cause = attachmentReadCause(message);
    appendErrorLog('assistant.attachment-read', `${reader}:${cause}`, message);
    if (cause !== 'encrypted' && looksLikeText(bytes)) return { text: decodeTextBytes(bytes), via: 'local-text' };
    throw new AttachmentReadError(name, cause, failure);
  }
}

function withExtension(name: string, extension: string): string {
  return name.toLowerCase().endsWith(`.${extension}`) ? name : `${name || 'adjunto'}.${extension}`;
}

// Files of the disk

const PICTURE_NAME = /\.(?:png|jpe?g|gif|webp|hei[cf]|avif|bmp|tiff?|ico)$/i;

/** Reads a file that isn't attached. Nothing of it goes to the service; pictures, sound and film give no text. */
export async function readBytesForAssistant(
  name: string,
  bytes: Uint8Array<ArrayBuffer>,
  read: ExtractionServices['readLocally'] = defaultExtractionServices.readLocally,
): Promise<ReadText & { readonly kind: AttachmentKind }> {
  const file = { name, mime: '', bytes };
  const kind = PICTURE_NAME.test(name) ? 'image' : classifyAttachmentKind(file);
  if (kind === 'text') return { kind, text: decodeTextBytes(bytes), via: 'local-decode' };
  if (kind !== 'document' && kind !== 'other') return { kind, text: '', via: 'none' };
  const readLocally: typeof read = (request) => read({ ...request, closed: true });
  const convertDocument = async () => {
    try {
      return await readLocally({ bytes, filename: withExtension(name, 'pdf'), reader: 'pdf', closed: true });
    } catch (failure) {
      const message = messageOf(failure);
      throw new AttachmentReadError(name, attachmentReadCause(message), failure);
    }
  };
  return { kind, ...(await readAttachmentDocument(file, { readLocally, convertDocument })) };
}
