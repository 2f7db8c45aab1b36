/** Spelling and grammar in a note and in a field: a right click on a word offers what could stand there instead. */
import { type RefObject, useEffect, useRef, useState } from 'react';
import { type EditorHandle, getHandleView } from '@/editor/handle/editor-handle';
import { useGrammarIssue, useGrammarPhase } from '@/editor/plugins/grammar/grammar-check';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { Checkbox } from '@/ui/Choice';
import type { ContextMenuPosition } from '@/ui/context-menu-place';
import { host } from '../host';
import { type ClickedWord, clickedWord, CorrectionMenu } from './CorrectionMenu';
import { checkGrammar } from './grammar-check';

interface CorrectionsProps {
  readonly note: RefObject<EditorHandle | null>;
  /** Each new one is checked. */
  readonly text: string;
}

export function Corrections({ note, text }: CorrectionsProps) {
  const { grammarCheck, setGrammarCheck } = useSettingsStore();
  const { phase, count } = useGrammarPhase();
  const ignored = useRef(new Set<string>());
  const [clicked, setClicked] = useState<(ClickedWord & { readonly position: ContextMenuPosition }) | null>(null);

  useEffect(() => {
    const view = note.current && getHandleView(note.current);
    if (grammarCheck && view) checkGrammar(view, ignored.current);
  }, [note, text, grammarCheck]);

  useEffect(() => {
    // The editor tells of the issue under the pointer while the event passes it.
    const forget = () => useGrammarIssue.setState(null, true);
    const open = (event: MouseEvent) => {
      const word = clickedWord(event, note.current && getHandleView(note.current), useGrammarIssue.getState());
      if (!word || !(word.issue || host)) return;
      event.preventDefault();
      setClicked({ ...word, position: { x: event.clientX, y: event.clientY } });
    };
    window.addEventListener('contextmenu', forget, true);
    window.addEventListener('contextmenu', open);
    return () => {
      window.removeEventListener('contextmenu', forget, true);
      window.removeEventListener('contextmenu', open);
    };
  }, [note]);

  return (
    <>
      <p>
        A right click on a word offers corrections. The grammar check knows “alot”, “very unique” and words said twice;
        the desktop host knows “teh”, “recieve” and “wrod”.
      </p>
      <Checkbox label={`Check grammar: ${phase}, ${count} found`} checked={grammarCheck} onChange={setGrammarCheck} />
      <input aria-label="A field to write in" defaultValue="I recieve teh post" />
      {clicked && (
        <CorrectionMenu
          {...clicked}
          onIgnore={({ original }) => ignored.current.add(original)}
          onClose={() => setClicked(null)}
        />
      )}
    </>
  );
}
