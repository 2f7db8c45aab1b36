/** Sizes of files as people read them. */

/** "1.5 KB", "10 MB"; the empty text when no size is known. */
export function formatByteSize(bytes: number | null | undefined): string {
  if (bytes == null || !Number.isFinite(bytes) || bytes < 0) return '';
  if (bytes < 1024) return `${bytes} B`;
  const kilobytes = bytes / 1024;
  if (kilobytes < 1024) return `${shortNumber(kilobytes)} KB`;
  const megabytes = kilobytes / 1024;
  if (megabytes < 1024) return `${shortNumber(megabytes)} MB`;
  return `${shortNumber(megabytes / 1024).replace('.0', '')} GB`;
}

function shortNumber(value: number): string {
  return value.toFixed(value < 10 ? 1 : 0);
}
