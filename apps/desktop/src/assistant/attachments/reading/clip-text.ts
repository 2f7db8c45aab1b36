/** No reader gives more than this. */
const READER_CHARACTERS = 400_000;

export function clipReaderText(text: string, max = READER_CHARACTERS) {
  if (text.length <= max) return { text, truncated: false };
  return {
    text: `${text.slice(0, max)}\n[Cut: only the first ${max.toLocaleString('en-US')} characters.]`,
    truncated: true,
  };
}
