/** Commands about the words that the app marks in the note: spelling and grammar. */
import { replaceWords } from '@/editor/document/words-in-place';
import { readRange } from '../marks/app-marks';
import { dropGrammar, grammarMarks, replaceGrammar, sendGrammarText } from '../marks/grammar';
import { showSpelling, spellingMarks } from '../marks/spelling';
import { sendEditorEvent } from '../bridge/events';
import type { CommandTable } from './command-table';

export const markCommands: CommandTable = {
  spellMarks: (command, { view }) => showSpelling(view, command),
  spellReplace: (command, { view }) => {
    const { word, value } = command;
    // The app names the range and also the word it saw there. When replaceWords reports that it
    // replaced nothing, the app is told by this code that its range no longer fits.
    if (!replaceWords(view, readRange(command), String(word), String(value))) throw new Error('word_changed');
  },
  // Matches by the word and not by a range, so it holds for each mark of that word. The comparison
  // is exact: "Casa" isn't "casa".
  spellIgnore: ({ value }, { view }) => spellingMarks.drop(view, ({ given }) => given['word'] === value),
  grammarText: (_command, { view }) => sendGrammarText(view),
  grammarMarks: ({ marks }, { view }) => sendEditorEvent('grammarMarked', { count: grammarMarks.show(view, marks) }),
  grammarReplace: (command, { view }) => replaceGrammar(view, command),
  grammarIgnore: (command, { view }) => dropGrammar(view, command),
};
