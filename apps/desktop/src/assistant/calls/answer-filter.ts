/**
 * Shows an answer while it comes in, without the calls that are written into it. Each piece costs only itself: the whole text is read
 * again where a tag ends, and nowhere else.
 *
 *   shows what comes ──a call's tag──▶ keeps it back
 *         ▲                                │
 *         └──────────── its end ───────────┘
 */
import type { IsGiven } from './given-texts';
import { readPartialAnswer } from './tool-call-text';

const TAG = /<\/?tool_call>|<\/?function(?:=[\w.-]+)?>/;
const TAGS = ['<tool_call>', '</tool_call>', '</function>', '<function='];
const FUNCTION_TAG = /^<function=[\w.-]{0,100}$/;

/** Takes the next piece, and gives what the person may see more. */
export function createAnswerFilter(isGiven: IsGiven): (piece: string) => string {
  let text = '';
  /** The end of what came, where a tag may have begun. */
  let held = '';
  let isInCall = false;
  return (piece) => {
    const open = held + piece;
    held = tagInTheMaking(open);
    const next = open.slice(0, open.length - held.length);
    const before = text;
    text += next;
    if (!TAG.test(next)) return isInCall ? '' : next;
    const known = readPartialAnswer(before, isGiven).shown.length;
    const read = readPartialAnswer(text, isGiven);
    isInCall = read.isInCall;
    return read.shown.slice(known);
  };
}

function tagInTheMaking(text: string): string {
  const end = text.slice(Math.max(0, text.lastIndexOf('<')));
  return TAGS.some((tag) => tag.startsWith(end)) || FUNCTION_TAG.test(end) ? end : '';
}
