/** Tells the service what a dictation is for, and what stands around the place where its words will come. */

interface CursorContext {
  readonly before: string;
  readonly after: string;
}

/**
 * Each entry becomes a paragraph of its own, and they all stand ahead of the note's text.
 */
const SCRIBE = [
  'Transcribe the new dictation as clean note prose, like a personal scribe.',
  'Preserve what the speaker meant. Do not summarize, invent, or rewrite the idea.',
  'Use the surrounding note only for vocabulary, casing, punctuation, tone, continuity, and obvious misheard words.',
  'Do not repeat text that already exists before or after the cursor.',
  'The audio arrives in fixed-time batches. Treat those boundaries as technical cuts, not dramatic pauses.',
  'Do not use ellipses as placeholders for a batch cut. If a sentence continues, join it naturally with punctuation or a connector.',
  'Fix punctuation and casing. Remove only obvious filler words, false starts, and repeated phrases when the audio makes the intent clear.',
  'Each chunk must be ready to insert into a long note while the recording continues.',
];

export function buildSttContextPrompt({ before, after }: CursorContext): string {
  // An empty side gives an empty string, which the filter below drops, so no heading stands over
  // nothing. With "Dear Ana" before the cursor and nothing after it, the prompt has the eight
  // paragraphs above and one more. A side of mere spaces still counts as text.
  const context = [before && `Text before cursor:\n${before}`, after && `Text after cursor:\n${after}`];
  return [...SCRIBE, ...context.filter(Boolean)].join('\n\n');
}
