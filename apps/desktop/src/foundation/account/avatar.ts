/** The picture of a person, as small as it is shown. */
import { useSyncExternalStore } from 'react';
import { tryStorage } from '@/foundation/storage/try-storage';
import { accountScopedKey, givePlainValueToItsOwner, subscribeAccountLocalOwner } from './account-local';

export const AVATAR_KEY = 'quenvarlis-avatar';
/** Of the window, after each change. */
export const AVATAR_CHANGED_EVENT = 'qv-avatar-changed';

tryStorage(() => givePlainValueToItsOwner(AVATAR_KEY));

/** As a data URL. */
export function loadAvatar(): string | null {
  const stored = tryStorage(() => localStorage.getItem(accountScopedKey(AVATAR_KEY)));
  return stored?.startsWith('data:image/') ? stored : null;
}

/** On this device alone; the cloud is told by `mirrorAvatar`. */
export function saveAvatar(dataUrl: string | null): void {
  tryStorage(() => {
    const key = accountScopedKey(AVATAR_KEY);
    if (dataUrl === null) localStorage.removeItem(key);
    else localStorage.setItem(key, dataUrl);
  });
  window.dispatchEvent(new Event(AVATAR_CHANGED_EVENT));
}

export function useAvatar(): string | null {
  return useSyncExternalStore(subscribe, loadAvatar, () => null);
}

function subscribe(listener: () => void): () => void {
  window.addEventListener(AVATAR_CHANGED_EVENT, listener);
  window.addEventListener('storage', listener);
  const unsubscribe = subscribeAccountLocalOwner(listener);
  return () => {
    window.removeEventListener(AVATAR_CHANGED_EVENT, listener);
    window.removeEventListener('storage', listener);
    unsubscribe();
  };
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
