/** The files of a chat, as the assistant may use them: those of the account that is here now. */
import { randomId } from '@quenvarlis/api-client';
import { listOf } from '@/domain/unknown-value';
import { getOwnerInUse } from '@/foundation/account/account-local';
import { tryStorage } from '@/foundation/storage/try-storage';
import { translateNow } from '../translate';
import { classifyAttachmentKind, type NamedBytes } from './attachment-kind';
import {
  type AssistantAttachment,
  type AttachmentMeta,
  type AttachmentRecord,
  currentAttachmentStore,
} from './attachment-store';
import { chatKeyNow } from './chat-keys';
import type { FileReference } from './generated-files';

export const ATTACHMENT_MAX_BYTES = 26_214_400;

export async function saveAssistantAttachment(
  chatKey: string,
  { name: given, mime, bytes }: NamedBytes,
  { generatedBy }: { readonly generatedBy?: string } = {},
): Promise<AttachmentMeta> {
  if (chatKey.trim() === '') throw new Error('saveAssistantAttachment needs a chat scope.');
  const name = given || 'adjunto';
  if (bytes.length > ATTACHMENT_MAX_BYTES) {
    throw new Error(`"${name}" supera el tope de ${ATTACHMENT_MAX_BYTES / 2 ** 20} MB por archivo.`);
  }
  // The account may change while the picture is made small.
  const ownerId = getOwnerInUse();
  const kind = classifyAttachmentKind({ name, mime, bytes });
  const meta: AttachmentMeta = {
    id: `att_${randomId().replace(/[^a-z0-9]/gi, '')}`,
    chatKey: chatKeyNow(chatKey),
    name,
    mime: mime || 'application/octet-stream',
    size: bytes.length,
    kind,
    status: 'ready',
    error: null,
    thumbnail: kind === 'image' ? await thumbnailOf(bytes, mime) : null,
    createdAt: new Date().toISOString(),
    extractedChars: 0,
    extractedBy: null,
    ...(generatedBy !== undefined && { generatedBy }),
    ...(ownerId !== null && { ownerId }),
  };
  await currentAttachmentStore.put({ ...meta, extractedText: null, bytes });
  return meta;
}

/** For a file that the assistant made with an action. Null when what is kept isn't what was made. */
export async function saveMadeFile(
  chatKey: string,
  file: NamedBytes,
  generatedBy: string,
): Promise<FileReference | null> {
  const { id, name, mime, size } = await saveAssistantAttachment(chatKey, file, { generatedBy });
  const { bytes } = await loadAttachmentOf(chatKey, id);
  const isSame = bytes.length === file.bytes.length && bytes.every((byte, index) => byte === file.bytes[index]);
  return isSame ? { id, name, mime, size } : null;
}

const THUMBNAIL_SIDE = 160;

/** Null for a picture that can't be shown here. */
async function thumbnailOf(bytes: Uint8Array<ArrayBuffer>, type: string): Promise<string | null> {
  if (typeof document === 'undefined' || typeof createImageBitmap === 'undefined') return null;
  try {
    const bitmap = await createImageBitmap(new Blob([bytes], { type }));
    const scale = Math.min(1, THUMBNAIL_SIDE / Math.max(bitmap.width, bitmap.height));
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, Math.round(bitmap.width * scale));
    canvas.height = Math.max(1, Math.round(bitmap.height * scale));
    canvas.getContext('2d')?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
    bitmap.close();
    return canvas.toDataURL('image/png');
  } catch {
    return null;
  }
}

// Finding them again

export async function listChatAttachments(chatKey: string): Promise<AttachmentMeta[]> {
  const key = chatKey.trim();
  if (key === '') throw new Error('attachments.list needs a chat scope: pass chatKey or run inside a turn.');
  return (await currentAttachmentStore.listMeta(chatKeyNow(key))).filter(isOurs);
}

/** Whether this account attached the file; what others attached on this device isn't shown. */
function isOurs({ ownerId }: Pick<AttachmentRecord, 'ownerId'>): boolean {
  return ownerId === undefined || ownerId === getOwnerInUse();
}

/** Throws when there is none, or when it is somebody else's. */
export async function loadAttachment(id: string): Promise<AssistantAttachment> {
  const attachment = await currentAttachmentStore.get(id);
  if (!attachment || !isOurs(attachment)) throw attachmentNotFoundError(id);
  return attachment;
}

/** Loads an attachment for a chat. One of another chat counts as missing. */
export async function loadAttachmentOf(chatKey: string | undefined, id: string): Promise<AssistantAttachment> {
  const attachment = await loadAttachment(id);
  if (chatKey !== undefined && attachment.chatKey !== chatKeyNow(chatKey)) throw attachmentNotFoundError(id);
  return attachment;
}

export function updateAttachmentRecord(
  id: string,
  changes: Partial<AttachmentRecord>,
): Promise<AttachmentRecord | null> {
  return currentAttachmentStore.change(id, changes);
}

function attachmentNotFoundError(id: string): Error {
  const [key, code] = removedIds().includes(id)
    ? (['assistantText.attachmentRemoved', 'attachment_removed'] as const)
    : (['assistantText.attachmentLocalOnly', 'attachment_local_only'] as const);
  return new Error(`${translateNow(key)} (code: ${code}, not found: ${id}).`);
}

/** Written by whoever lets people remove files from a chat. */
function removedIds(): readonly unknown[] {
  const key = `quenvarlis.assistantAttachments.removed.${getOwnerInUse() ?? 'anonymous'}`;
  return listOf(tryStorage(() => JSON.parse(localStorage.getItem(key) ?? '[]')));
}
