/** The picture of a person, as small as it is shown. */
import { useSyncExternalStore } from 'react';
import { accountText } from './account-record';

export const AVATAR_KEY = 'quenvarlis-avatar';
/** Of the window, after each change. */
export const AVATAR_CHANGED_EVENT = 'qv-avatar-changed';

const avatar = accountText({
  key: AVATAR_KEY,
  wasShared: true,
  read: (stored) => (stored?.startsWith('data:image/') ? stored : null),
});

/** The person's picture, as a data URL. */
export function loadAvatar(): string | null {
  return avatar.get();
}

/** Keeps the picture on this device alone; `mirrorAvatar` tells the cloud. */
export function saveAvatar(dataUrl: string | null): void {
  avatar.set(dataUrl);
  window.dispatchEvent(new Event(AVATAR_CHANGED_EVENT));
}

export function useAvatar(): string | null {
  return useSyncExternalStore(avatar.subscribe, loadAvatar, () => null);
}

/** The middle of the picture, as a square JPEG. */
export async function fileToAvatarDataUrl(file: Blob, size = 128): Promise<string> {
  const image = await decoded(file);
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('canvas unavailable');
  const side = Math.min(image.naturalWidth, image.naturalHeight);
  const [left, top] = [(image.naturalWidth - side) / 2, (image.naturalHeight - side) / 2];
  context.drawImage(image, left, top, side, side, 0, 0, size, size);
  return canvas.toDataURL('image/jpeg', 0.85);
}

async function decoded(file: Blob): Promise<HTMLImageElement> {
  const url = URL.createObjectURL(file);
  try {
    const image = new Image();
    image.src = url;
    await image.decode();
    return image;
  } catch (cause) {
    throw new Error('could not read image', { cause });
  } finally {
    URL.revokeObjectURL(url);
  }
}
