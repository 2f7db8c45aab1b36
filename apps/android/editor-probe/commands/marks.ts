/** Commands about the words that the app marks in the note: spelling and grammar. */
import { replaceWords } from '../marks/app-marks';
import { dropGrammar, grammarMarks, replaceGrammar, sendGrammarText } from '../marks/grammar';
import { showSpelling, spellingMarks } from '../marks/spelling';
import { sendEditorEvent } from '../bridge/events';
import type { CommandTable } from './command-table';

export const markCommands: CommandTable = {
  spellMarks: (command, { view }) => showSpelling(view, command),
  spellReplace: ({ from, to, word, value }, { view }) => {
    if (!replaceWords(view, { from, to, words: word, value })) throw new Error('word_changed');
  },
  spellIgnore: ({ value }, { view }) => spellingMarks.drop(view, ({ given }) => given['word'] === value),
  grammarText: (_command, { view }) => sendGrammarText(view),
  grammarMarks: ({ marks }, { view }) => sendEditorEvent('grammarMarked', { count: grammarMarks.show(view, marks) }),
  grammarReplace: (command, { view }) => replaceGrammar(view, command),
  grammarIgnore: (command, { view }) => dropGrammar(view, command),
};
