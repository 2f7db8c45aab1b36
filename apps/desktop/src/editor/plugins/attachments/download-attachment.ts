/** Saves an attached file for the person, under its own name. A failure is told to them; the note never changes. */
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';
import { type Attachment, isOpenableAttachmentUrl } from '../../schema/attachment-block';

type StoredFile = Pick<Attachment, 'url' | 'artifactId'>;

let resolveTextAsset: (file: StoredFile) => Promise<string | null> = () => Promise.resolve(null);

/** For texts that this device keeps a copy of: whoever keeps them answers an address made for the moment, or null. */
export function setTextAssetResolver(resolve: typeof resolveTextAsset): void {
  resolveTextAsset = resolve;
}

/** `name` is never empty. */
export async function downloadAttachment({ name, url, artifactId }: StoredFile & { readonly name: string }) {
  const report = (context: string, key: TextKey, cause?: unknown) => {
    reportError(context, new PersonFacingError(translateNow(key, { name }), 'GENERIC', { cause }));
  };
  try {
    const copy = isAllowed(url) ? await resolveTextAsset({ url, artifactId }) : null;
    const target = copy || url;
    if (!isAllowed(target)) report('editor.attachment.unsafe-url', 'editor.attach.unsafeUrl');
    else if (target === '') report('editor.attachment.no-url', 'editor.attach.noUrl');
    else if (!/^(?:blob|data|qv-vault):/i.test(target)) saveForNow(URL.createObjectURL(await fetchFile(target)), name);
    else if (copy) saveForNow(copy, name);
    else save(target, name);
  } catch (failure) {
    report('editor.attachment.download', 'editor.attach.downloadFailed', failure);
  }
}

function isAllowed(url: string): boolean {
  return url === '' || isOpenableAttachmentUrl(url);
}

async function fetchFile(url: string): Promise<Blob> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.blob();
}

const SAVED_WITHIN_MS = 1_000;

/** An address made for this download alone is given back after it. That of the note stays good for the next one. */
export function saveForNow(url: string, name: string): void {
  save(url, name);
  setTimeout(() => URL.revokeObjectURL(url), SAVED_WITHIN_MS);
}

function save(url: string, name: string): void {
  const link = document.createElement('a');
  link.href = url;
  link.download = name;
  link.click();
}
