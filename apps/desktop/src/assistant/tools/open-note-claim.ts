/** Notices when the assistant says that it opened a note. Models like to say so of what they only meant to do. */

/** For an answer that claims it in a turn in which no note was opened. */
export const OPENED_NOTE_CORRECTION =
  'Your answer says you opened a note, but open_note did not succeed in this turn, so nothing changed on screen. If I asked you to open it, call open_note with its id now and then answer. Otherwise answer again without saying you opened it.';

const MARK = /["“«:]/.source;
const NOTE = /(?:(?:la|tu)\s+)?nota/.source;
const CLAIMS = [
  // Spanish; many write without accents.
  ...[
    `l[ao]\\s+abr[íi]`,
    `abr[íi]\\s+${NOTE}`,
    `l[ao]\\s+(?:he|hemos)\\s+abierto`,
    `(?:he|hemos)\\s+abierto\\s+${NOTE}`,
    `nota\\s+(?:ya\\s+)?(?:est[áa]|queda|qued[óo])\\s+abierta`,
    `(?:est[áa]|queda|qued[óo])\\s+abiert[ao]\\s+en\\s+(?:el|tu)\\s+(?:editor|pantalla)`,
  ].map((words) => `(?<!\\p{L})${words}(?!\\p{L})`),
  `(?<!\\p{L})abr[íi]\\s*${MARK}`,
  `\\bI(?:['’]ve|\\s+have)?\\s+opened(?:\\s+it\\b|\\s+the\\s+note\\b|\\s*${MARK})`,
  `\\bopened\\s+(?:it|the\\s+note)\\b`,
  `\\b(?:note|it)(?:['’]s|\\s+is)\\s+now\\s+open\\b`,
].map((claim) => new RegExp(claim, 'giu'));

const NEGATED =
  /(?:^|[^\p{L}])(?:no|not|never|nunca|didn['’]t|did\s+not|couldn['’]t|could\s+not|pude)\s+(?:\S+\s+){0,2}$/iu;
const READ_BEFORE = 30;

export function claimsOpenedNote(reply: string): boolean {
  const text = reply.normalize('NFC');
  return CLAIMS.some((claim) =>
    [...text.matchAll(claim)].some(({ index }) => !NEGATED.test(text.slice(Math.max(0, index - READ_BEFORE), index))),
  );
}
