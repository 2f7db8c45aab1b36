/** Where the pictures of a note are stored, as its host wishes. */
import type { ImageStorageTarget } from '@/text/images/embed-image-file';

/** In the text of the note, or in the cloud. */
export type ImageStorage = 'local' | 'cloud';

const TARGETS: Readonly<Record<ImageStorage, ImageStorageTarget>> = {
  local: { kind: 'local' },
  cloud: {
    kind: 'upload',
    upload: async (file) => {
      // The page of a note opens without the client of the cloud.
      const { uploadFileToBackendStorage } = await import('@/foundation/cloud/backend/backend-storage');
      return (await uploadFileToBackendStorage(file)).url;
    },
  },
};

export function imageStorageTarget(storage: ImageStorage = 'cloud'): ImageStorageTarget {
  return TARGETS[storage];
}
