/** What a person can do about the word that they clicked. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { replaceMisspellingInEditor, replaceWords } from '@/editor/document/words-in-place';
import type { GrammarIssueContext } from '@/editor/plugins/grammar/grammar-check';
import { changeGrammarMarks, grammarMarkAt } from '@/editor/plugins/grammar/grammar-marks';
import { addWordToDictionary } from '@/text/spellcheck/custom-dictionary';
import { replaceMisspellingInField } from '@/text/spellcheck/misspelled-word';
import { useSpellcheckSuggestions } from '@/text/spellcheck/spell-context';
import { ContextMenu } from '@/ui/ContextMenu';
import type { ContextMenuItem } from '@/ui/context-menu-items';
import type { ContextMenuPosition } from '@/ui/context-menu-place';

export interface ClickedWord {
  readonly issue: GrammarIssueContext | null;
  /** Puts another word in the place of a misspelled one. */
  readonly correct: (word: string, replacement: string) => boolean;
}

interface MenuProps extends ClickedWord {
  readonly position: ContextMenuPosition;
  readonly onIgnore: (issue: GrammarIssueContext) => void;
  readonly onClose: () => void;
}

export function CorrectionMenu({ issue, correct, position, onIgnore, onClose }: MenuProps) {
  const misspelled = useSpellcheckSuggestions();
  const items: ContextMenuItem[] = [];
  if (issue) {
    const { view, issueId, replace, note } = issue;
    items.push(
      { type: 'header', label: note },
      { id: 'replace', icon: 'check', label: replace, disabled: !view.editable, onSelect: () => correctIssue(issue) },
      {
        id: 'ignore',
        label: 'Leave it as it is',
        onSelect: () => {
          onIgnore(issue);
          changeGrammarMarks(view, { kind: 'resolve', id: issueId });
        },
      },
      { type: 'separator' },
    );
  }
  if (misspelled) {
    const { word, suggestions } = misspelled;
    items.push(
      { type: 'header', label: 'Spelling' },
      ...suggestions.map((label) => ({ id: label, label, onSelect: () => void correct(word, label) })),
      { id: 'learn', icon: 'add', label: 'Add to the dictionary', onSelect: () => addWordToDictionary(word) },
    );
  }
  if (items.length === 0) items.push({ type: 'header', label: 'Nothing to correct here' });
  return <ContextMenu items={items} position={position} onClose={onClose} testId="correction-menu" />;
}

/** Null where no text can be written. */
export function clickedWord(
  { target, clientX, clientY }: MouseEvent,
  view: EditorView | null,
  issue: GrammarIssueContext | null,
): ClickedWord | null {
  if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) {
    const { selectionStart: start, selectionEnd: end } = target;
    if (start === null || end === null) return null;
    return { issue: null, correct: (...words) => replaceMisspellingInField(target, start, end, ...words) };
  }
  if (!view || !(target instanceof Element && view.dom.contains(target))) return null;
  const { doc } = view.state;
  const place = view.posAtCoords({ left: clientX, top: clientY })?.pos ?? null;
  return { issue, correct: (...words) => replaceMisspellingInEditor(view, place, ...words, doc) };
}

/** Not when the words changed while the menu was open: their mark is gone then. */
function correctIssue({ view, issueId, from }: GrammarIssueContext): void {
  const mark = grammarMarkAt(view.state, from);
  if (mark?.id === issueId) replaceWords(view, mark, mark.find, mark.replace);
}
