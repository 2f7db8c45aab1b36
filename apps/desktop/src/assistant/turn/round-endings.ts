/**
 * What happens to a round without calls. It is the answer, unless something is wrong with it: then the model is told, and writes on or
 * writes anew.
 *
 *   written ──cut off──▶ written on
 *      ├──not finished, not answered, not true, or overtaken by what the person added──▶ written anew
 *      └──▶ the answer
 */
import { CONTINUE_PROMPT } from './continue-prompt';
import { claimsOpenedNote, OPENED_NOTE_CORRECTION } from '../tools/open-note-claim';
import { OPEN_NOTE_TOOL } from '../tools/open-note';
import type { ModelAnswer } from './agent-stream';
import { leavePacedStop } from './editorial-pace';
import { pendingSteeringMessages, steeringRewriteMessage, steeringUserMessage } from './steering';
import { hasChangedDocument, tellModel, tellModelForPerson, type Turn } from './turn-state';

const PREAMBLE_CONTINUATION =
  'Your previous response was cut off by the output limit right after its opening line. Continue the task now in the SAME LANGUAGE: call the tool you need or write the answer. Do not repeat the opening line.';
const COMPLETION_NUDGE =
  'Complete this turn. If you edited the working document, call finish as soon as the user request is satisfied. If the note must stay unchanged, answer in plain text.';
const ANSWER_RESET =
  'Your last response did not answer. Answer my latest request directly now, as complete text in the same language I used. Do not call any tool.';

interface AnswerRound {
  /** Without calls that were written into it. */
  readonly content: string;
  readonly answer: ModelAnswer;
  /** It suggested what to do next, which comes with an answer. */
  readonly hasSuggested: boolean;
  /** No other may follow. */
  readonly isLast: boolean;
}

/** Gives the end of the answer; undefined when another round has to come. */
export function endAnswer(turn: Turn, round: AnswerRound): string | undefined {
  if (round.answer.finishReason === 'length') return writeOn(turn, round);
  const isMended = [askToFinish, askForAnswer, correctOpenedNote, takeInSteering].some((mend) => mend(turn, round));
  return isMended ? undefined : round.content;
}

/** The whole answer that the person reads, with this end. */
export function wholeAnswer({ answered }: Pick<Turn, 'answered'>, end: string): string {
  return [...answered, end].join('');
}

// Cut off

const LARGEST_BOUND = 65_536;

function writeOn(turn: Turn, round: AnswerRound): string | undefined {
  const { content } = round;
  const isEmpty = content.trim() === '';
  const isOpening = isShortPreamble(content);
  const hasMoreRoom = (isEmpty || isOpening) && raiseBound(turn, round);
  if (isEmpty && hasMoreRoom) {
    // The request is repeated as it was.
    turn.messages = turn.messages.slice(0, -1);
    turn.emit({ type: 'activity' });
    return undefined;
  }
  if (isEmpty) return content;
  // The model is stuck; its words stand there already.
  if (turn.answered.includes(content)) return '';
  const isWholeOpening = hasMoreRoom && endsSentence(content);
  turn.answered = [...turn.answered, isWholeOpening ? withGap(content) : content];
  if (!hasMoreRoom) turn.done.add('continuation');
  tellModel(turn, { role: 'user', content: isWholeOpening ? PREAMBLE_CONTINUATION : CONTINUE_PROMPT });
  turn.emit({ type: 'continuing' });
  return undefined;
}

/** Whether the text ends with a sentence. Otherwise it was cut, and goes on without a gap. */
function endsSentence(text: string): boolean {
  return /[^\p{L}\p{N}\s,;-]\s*$/u.test(text);
}

/** Text that is followed by another one, and not by its own continuation. */
export function withGap(text: string): string {
  return /\s$/.test(text) ? text : `${text}\n\n`;
}

/** Models that think for long may have no room left for their answer. Tried once. */
function raiseBound(turn: Turn, { answer, hasSuggested }: AnswerRound): boolean {
  const { resolveMaxTokens, maxTokens } = turn.options;
  const bound = resolveMaxTokens?.() ?? maxTokens ?? answer.ceilingTokens ?? 0;
  const isTried = turn.done.has('raise') || turn.done.has('continuation');
  if (hasSuggested || isTried || !(bound > 0 && bound < LARGEST_BOUND)) return false;
  turn.done.add('raise');
  const factor = answer.ceilingSource.startsWith('last-resort') ? 2 : 4;
  turn.raisedBound = Math.min(LARGEST_BOUND, bound * factor);
  return true;
}

function isShortPreamble(text: string): boolean {
  const written = text.trim();
  const lines = written.split('\n').filter((line) => line.trim() !== '');
  return written !== '' && written.length <= 600 && lines.length <= 2;
}

// Not finished

function askToFinish(turn: Turn): boolean {
  const isOpen = turn.isEditorial && turn.tools.completing.length > 0 && turn.stop === undefined;
  if (!isOpen || !hasChangedDocument(turn) || !isFirst(turn, 'finish')) return false;
  tellModel(turn, { role: 'user', content: COMPLETION_NUDGE });
  turn.emit({ type: 'activity' });
  return true;
}

function isFirst({ done }: Turn, step: Parameters<Turn['done']['add']>[0]): boolean {
  return done.size < done.add(step).size;
}

// Not answered

function askForAnswer(turn: Turn, { content, hasSuggested }: AnswerRound): boolean {
  const isDoubtful = hasSuggested || turn.suggested.length > 0;
  if (!isDoubtful || !lacksRealAnswer(wholeAnswer(turn, content), turn.suggested)) return false;
  if (!isFirst(turn, 'answer')) return false;
  turn.restriction = [];
  tellModel(turn, { role: 'user', content: ANSWER_RESET });
  writeAnew(turn);
  return true;
}

/** Whether it says nothing, or only what one of the texts says. */
function lacksRealAnswer(answer: string, texts: readonly string[]): boolean {
  const words = wordsOf(answer);
  return words === '' || texts.some((text) => wordsOf(text) === words);
}

function wordsOf(text: string): string {
  return text
    .toLocaleLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}

function writeAnew(turn: Turn): void {
  turn.answered = [];
  turn.emit({ type: 'reply_reset' });
}

// Not true

function correctOpenedNote(turn: Turn, { content }: AnswerRound): boolean {
  const canOpen = turn.tools.toolNamed(OPEN_NOTE_TOOL.function.name) !== undefined;
  if (turn.hasOpenedNote || !canOpen || !claimsOpenedNote(wholeAnswer(turn, content))) return false;
  if (!isFirst(turn, 'openNote')) return false;
  tellModel(turn, { role: 'user', content: OPENED_NOTE_CORRECTION });
  writeAnew(turn);
  return true;
}

// Overtaken

function takeInSteering(turn: Turn, { content, isLast }: AnswerRound): boolean {
  const added = isLast ? [] : takeSteering(turn);
  if (added.length === 0) return false;
  turn.keptAnswer = wholeAnswer(turn, content);
  tellModelForPerson(turn, steeringRewriteMessage(added));
  writeAnew(turn);
  return true;
}

/** For between two rounds. */
export function tellSteering(turn: Turn): void {
  const added = takeSteering(turn);
  if (added.length > 0) tellModelForPerson(turn, steeringUserMessage(added));
}

function takeSteering(turn: Turn): readonly string[] {
  const added = turn.isSubagent ? [] : pendingSteeringMessages(turn.key);
  if (added.length > 0) leavePacedStop(turn);
  return added;
}
