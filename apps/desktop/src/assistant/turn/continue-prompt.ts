/** For an answer that the service cut off. */
export const CONTINUE_PROMPT =
  'Continue EXACTLY where you left off in the SAME LANGUAGE as the fragment above. Output only the continuation — do not repeat anything, do not switch languages, do not add commentary.';
