/**
 * Files that the assistant made during a turn reach the chat even when the turn ends before its answer. Whoever runs turns opens a
 * delivery for the chat, and shows with the answer what gathered there; all else is posted as a message of its own.
 */
import { reportError } from '@/foundation/failures/report-error';
import type { AttachmentMeta } from './attachment-store';
import { chatKeyNow } from './chat-keys';

export type FileReference = Pick<AttachmentMeta, 'id' | 'name' | 'mime' | 'size'>;

interface DeliveryRequest {
  readonly chatKey: string;
  readonly files: readonly FileReference[];
  /** The turn ended before its answer. */
  readonly partial?: boolean;
  readonly reason?: 'failed' | 'cancelled';
  readonly sessionId?: string | undefined;
}

interface DeliveryTexts {
  readonly speaker: string;
  readonly interrupted: string;
  readonly failed: string;
}

interface OpenDelivery {
  readonly texts?: DeliveryTexts;
  readonly sessionId?: string;
  readonly buffer: FileReference[];
}

const TEXTS: DeliveryTexts = {
  speaker: 'Quenvarlis assistant',
  interrupted: 'I generated these files before the turn was stopped. They are preserved and downloadable.',
  failed: 'I generated these files before the turn failed. They are preserved and downloadable.',
};
const READY = 'Generated files are ready. They are preserved and downloadable.';

/** By chat. */
export const generatedDeliveryContexts = new Map<string, OpenDelivery>();

/** Hear of each message that was posted. */
export const generatedDeliveryListeners = new Set<
  (posted: { readonly entityId: string; readonly chatKey: string; readonly messageId: string }) => void
>();

/** Never throws: the files are saved, whatever becomes of the message. */
export function deliverGeneratedFiles({ chatKey, files, partial, reason, sessionId }: DeliveryRequest): void {
  if (files.length === 0) return;
  const references = files.map(({ id, name, mime, size }) => ({ id, name, mime, size }));
  const open = generatedDeliveryContexts.get(chatKey);
  if (partial) {
    const texts = open?.texts ?? TEXTS;
    const text = reason === 'failed' ? texts.failed : texts.interrupted;
    void postGeneratedFilesMessage(chatKey, sessionId ?? open?.sessionId, references, text, texts.speaker);
  } else if (open) {
    const known = new Set(open.buffer.map(({ id }) => id));
    open.buffer.push(...references.filter(({ id }) => !known.has(id)));
  } else {
    void postGeneratedFilesMessage(chatKey, sessionId, references, READY, TEXTS.speaker);
  }
}

// Posting

interface FilesMessage {
  readonly noteId: string;
  /** The note's active one when it is unknown. */
  readonly sessionId: string | undefined;
  readonly speaker: string;
  readonly text: string;
  readonly files: readonly FileReference[];
}

type PostFilesMessage = (message: FilesMessage) => string | Promise<string>;

let post: PostFilesMessage | undefined;

/** For whoever keeps the conversations of notes. It gives the id of the new message. */
export function registerFilesMessages(registered: PostFilesMessage): void {
  post = registered;
}

async function postGeneratedFilesMessage(
  chatKey: string,
  sessionId: string | undefined,
  files: readonly FileReference[],
  text: string,
  speaker: string,
): Promise<void> {
  const entityId = /^note:(.+)$/s.exec(chatKeyNow(chatKey))?.[1];
  if (entityId === undefined || !post) return;
  try {
    const messageId = await post({ noteId: entityId, sessionId, speaker, text, files });
    for (const listener of generatedDeliveryListeners) {
      try {
        listener({ entityId, chatKey, messageId });
      } catch {
        // The message is there all the same.
      }
    }
  } catch (failure) {
    reportError('assistant.delivery.followUp', failure);
  }
}
