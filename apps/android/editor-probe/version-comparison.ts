/** Compares the open note with another version of it. */
import { documentBodyText } from '@host-shared/document-text';
import { longTextDiff, type WordDiffSegment } from '@/domain/text-compare/word-diff';
import type { SessionHandle } from '@/editor/session/session-handle';
import { createProtectedBlockStore } from './product-blocks';
import { compareExcerpt } from './version-excerpt';

interface VersionComparison {
  /** What is only in the other version stands here alone. */
  readonly left: readonly WordDiffSegment[];
  /** And here what is only in the open note. */
  readonly right: readonly WordDiffSegment[];
  readonly segments: readonly WordDiffSegment[];
}

/** `version` is its whole note text. */
export function compareWithVersion(handle: SessionHandle, version: string): VersionComparison {
  const { doc } = handle.view.state;
  // The open note has the desktop's blocks set aside, too.
  const body = createProtectedBlockStore().prepare(documentBodyText(version));
  const now = doc.textBetween(0, doc.content.size, '\n\n');
  const segments = compareExcerpt(longTextDiff(handle.getTextForBodyMarkdown(body), now));
  return {
    left: segments.filter(({ type }) => type !== 'add'),
    right: segments.filter(({ type }) => type !== 'del'),
    segments,
  };
}
