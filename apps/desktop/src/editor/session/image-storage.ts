/** Where the pictures of a note are stored, as its host wishes. */
import { isVaultId } from '@host-shared/vault-ids';
import type { ImageStorageTarget } from '@/text/images/embed-image-file';

/** With the note (in its text, or beside it in its vault), or in the cloud. */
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

export function imageStorageTarget(storage: ImageStorage = 'cloud', noteId?: string): ImageStorageTarget {
  return storage === 'local' && noteId !== undefined && isVaultId(noteId) ? vaultOf(noteId) : TARGETS[storage];
}

function vaultOf(noteId: string): ImageStorageTarget {
  const save = async (file: File) => {
    const { attachFileToVault } = await import('@/workspace/vault/vault-attachments');
    return (await attachFileToVault(file, noteId)).link;
  };
  return { kind: 'vault', save };
}
