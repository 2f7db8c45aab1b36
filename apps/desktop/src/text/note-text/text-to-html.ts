/** Plain text as HTML: an empty line parts two paragraphs, and every other line break stays one. */
export function textToHtmlParagraphs(text: string): string {
  return text
    .replace(/\r\n?/g, '\n')
    .split(/\n{2,}/)
    .filter((block) => block !== '')
    .map((block) => `<p>${escapeHtmlText(block).replaceAll('\n', '<br>')}</p>`)
    .join('');
}

export function escapeHtmlText(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
