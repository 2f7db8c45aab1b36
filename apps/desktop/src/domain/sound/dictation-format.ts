/**
 * Joins what the service writes down while somebody speaks. It takes every pause for the end of a sentence, so a text that goes on gets
 * its small letter back.
 */

export interface JoinedDictation {
  readonly text: string;
  /** Pieces of the last paragraph. */
  readonly chunksSinceParagraph: number;
}

const PARAGRAPH_MIN_CHUNKS = 6;
const PARAGRAPH_MIN_CHARS = 450;

const ENDS_SENTENCE = /[.!?]["'”’»)\]]*\s*$/;
const BEGINS_WITH_MARK = /^[,.;:!?)]/;
const NEEDS_NO_BLANK = /[\s([{¿¡]$/;

export function joinDictationChunk(committed: string, chunk: string, chunksSinceParagraph: number): JoinedDictation {
  const cleaned = cleanDictationChunk(chunk);
  const before = committed.trimEnd();
  const isNew = before === '' || ENDS_SENTENCE.test(before) || BEGINS_WITH_MARK.test(cleaned);
  const next = isNew ? cleaned : continuationCasing(cleaned);
  if (next === '') return { text: committed, chunksSinceParagraph };
  if (before === '') return { text: next, chunksSinceParagraph: 1 };

  const paragraph = committed.split(/\n{2,}/).at(-1) ?? '';
  const isLong = chunksSinceParagraph >= PARAGRAPH_MIN_CHUNKS && paragraph.length >= PARAGRAPH_MIN_CHARS;
  if (isLong && ENDS_SENTENCE.test(before)) return { text: `${committed}\n\n${next}`, chunksSinceParagraph: 1 };
  const blank = NEEDS_NO_BLANK.test(committed) || BEGINS_WITH_MARK.test(next) ? '' : ' ';
  return { text: committed + blank + next, chunksSinceParagraph: chunksSinceParagraph + 1 };
}

/** For text in two languages, one below the other. In a note only an empty line parts two. */
export function joinDictationLines(committed: string, lines: readonly string[]): string {
  return [committed, ...lines.map(cleanDictationChunk)].filter(Boolean).join('\n\n');
}

/** The dots mark where the sound was cut, and nothing that was said. */
function cleanDictationChunk(chunk: string): string {
  return chunk
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^(?:\.\.\.|…) */, '')
    .replace(/ *(?:\.\.\.|…) *$/, '')
    .trim();
}

/** Names that a service often begins a piece with. */
const PRESERVED_CAPITALIZED_WORDS = new Set(
  (
    'ChatGPT Codex Deepgram Google Linux Mac Microsoft OpenAI Vercel Windows Quenvarlis ' +
    'JavaScript Python Rust Electron React'
  ).split(' '),
);

function continuationCasing(chunk: string): string {
  const [word = ''] = chunk.split(/[\s,.;:!?)]/, 1);
  const isPlain = /^[A-ZÁÉÍÓÚÜÑ][a-záéíóúüñ]*$/.test(word) && !PRESERVED_CAPITALIZED_WORDS.has(word);
  return isPlain ? chunk.charAt(0).toLocaleLowerCase('es') + chunk.slice(1) : chunk;
}
