/** What an HTML text says without its tags. Character references stay as they are written. */

/** The text of HTML in one line. */
export function htmlToPlainText(html: string): string {
  return replaceTags(html, ' ').replace(/\s+/g, ' ').trim();
}

/** The text of HTML in lines, as on the page, with a dash before each item of a list. */
export function htmlToLinedText(html: string): string {
  const lines = html
    .replace(/\r\n?/g, '\n')
    .replace(/<br\s*\/?>/gi, '\n')
    .replace(/<li(?:\s[^<>]*)?>/gi, '- ')
    .replace(/<\/(?:p|div|h[1-6]|li|blockquote|pre|ul|ol|tr)\s*>/gi, '\n');
  return replaceTags(lines, '')
    .split('\n')
    .map((line) => line.replace(/[ \t]+/g, ' ').trimEnd())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

/** Replaces all tags. Behind the last ">" none can end, and searching there for each "<" would take long. */
function replaceTags(html: string, replacement: string): string {
  const end = html.lastIndexOf('>') + 1;
  return html.slice(0, end).replace(/<[a-z/!?][^>]*>/gi, replacement) + html.slice(end);
}
