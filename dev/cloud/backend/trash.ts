/** Nothing is deleted for good that didn't lie in the trash before, whoever asks for it. */
import { ConvexError } from 'convex/values';

interface Kept {
  readonly archivedAt?: number | null | undefined;
  readonly deletedAt?: number | null | undefined;
}

/** What isn't there any more passes. */
export function requireInTrash(row: Kept | undefined): void {
  if (row && !row.archivedAt && !row.deletedAt) throw new ConvexError({ code: 'NOT_IN_TRASH' });
}
