/** What reads the text of files for the assistant: this page, the desktop app, or the service. */
import { ApiError } from '@quenvarlis/api-client';
import { bytesFrom, fieldsOf, textOrNull } from '@/domain/unknown-value';
import { api } from '@/foundation/cloud/api/api';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { estimateDocumentConversion } from '@/workspace/files/document-conversion';
import type { ReaderName } from '../format-routes';
import { AttachmentReadError } from './read-error';

export interface ReaderRequest {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** Ends with the extension that the reader goes by. */
  readonly filename: string;
  readonly reader: ReaderName;
  /** Nothing of it may leave this computer. */
  readonly closed: boolean;
}

export interface ReadText {
  readonly text: string;
  /** How it was read. */
  readonly via: string;
  readonly truncated?: boolean;
}

export interface ExtractionServices {
  readonly readLocally: (request: ReaderRequest) => Promise<ReadText>;
  readonly convertDocument: (file: File, name: string) => Promise<ReadText>;
  readonly ocrImage: (base64: string) => Promise<ReadText>;
  readonly transcribeAudio: (audio: Blob, name: string) => Promise<ReadText>;
  /** Gives the sound of a film. */
  readonly extractVideoAudio: (bytes: Uint8Array<ArrayBuffer>, extension: string) => Promise<Uint8Array<ArrayBuffer>>;
}

export const defaultExtractionServices: ExtractionServices = {
  readLocally: runAttachmentReader,
  convertDocument,
  ocrImage,
  async transcribeAudio(audio) {
    const { text } = fieldsOf(await api.dictate.send({ audio }));
    return { text: textOrNull(text) ?? '', via: 'api-dictate' };
  },
  async extractVideoAudio(bytes, extension) {
    const extract = getDesktopBridge()?.media?.extractFile;
    if (!extract) throw new Error('Video needs the desktop media bridge (unavailable here).');
    const sound = bytesFrom(fieldsOf(await extract({ bytes, ext: extension }))['bytes']);
    if (!sound) throw new Error('The desktop app gave no sound.');
    return sound;
  },
};

async function runAttachmentReader(request: ReaderRequest): Promise<ReadText> {
  const { bytes, filename, reader } = request;
  if (reader === 'notebook') return (await import('./notebook-reader')).readNotebook(bytes, filename);
  if (reader === 'email') return (await import('./email-reader')).readEmail(bytes, filename);
  const read = getDesktopBridge()?.readAssistantAttachment;
  if (!read) throw new Error('attachment-read:engine-unavailable');
  const { text, via, truncated } = fieldsOf(await read(request));
  if (typeof text !== 'string') throw new Error('attachment-read:corrupt');
  return { text, via: textOrNull(via) ?? `local-${reader}`, ...(truncated === true && { truncated }) };
}

async function convertDocument(file: File, name: string): Promise<ReadText> {
  const {
    text: given,
    needs_ocr: needsOcr,
    old_scan_warning: warning,
  } = fieldsOf(await estimateDocumentConversion(file));
  const text = textOrNull(given) ?? '';
  const isOldScan = typeof warning === 'string' && warning !== '' && text.trim() !== '';
  if (isOldScan) {
    const notice = { message: `${name}: ${warning}`, context: 'editor.documentConvert.oldScan' };
    useNotificationsStore.getState().push(notice, 'warning');
  }
  if (needsOcr === true && !isOldScan) throw new AttachmentReadError(name, 'scanned');
  return { text, via: 'api-documents-convert:estimate' };
}

const NO_OCR =
  'El OCR de imágenes no está disponible ahora (code: ocr_unavailable). No repitas attachments.extract para imágenes en este turno: si la imagen llega en tu entrada visual, léela directamente; si no, dile a la persona que no pudiste leerla.';

async function ocrImage(base64: string): Promise<ReadText> {
  const answer = await api.ocr.screen({ image_base64: base64 }).catch((failure: unknown) => {
    throw failure instanceof ApiError && failure.status === 503 ? new Error(NO_OCR, { cause: failure }) : failure;
  });
  const { text, engine } = fieldsOf(answer);
  const note = '[OCR text only — layout, charts and handwriting need a vision-capable model.]';
  return { text: `${textOrNull(text) ?? ''}\n\n${note}`, via: `ocr:${textOrNull(engine) || 'screen'}` };
}
