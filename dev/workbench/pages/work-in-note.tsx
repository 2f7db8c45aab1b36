/** A note in which something is at work: a recording that becomes text, dictated words, a passage that is to be rewritten. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { useEffect, useState } from 'react';
import { closeInlineAiAnchor, inlineAiRange, openInlineAiAnchor } from '@/editor/plugins/ai/inline-ai-anchor';
import { type ImproveSelectionRequest, trackedSelection } from '@/editor/plugins/ai/selection-improve';
import { NoteEditor } from '@/editor/session/NoteEditor';
import { useAuthStore } from '@/foundation/account/auth-store';
import { useBackgroundProcessingStore } from '@/recordings/inline-processing/background-store';
import { restoreBackgroundProcessingBlock } from '@/recordings/inline-processing/placement';
import { openTranscriptionSourceMenu } from '@/recordings/transcription/source-menu';
import { Button } from '@/ui/Button';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { Notices } from '../Notices';
import { transcribeAt } from '@/window/note/into-editor';
import { TranscribeMenu } from '../transcribe/TranscribeMenu';
import { changeNote, keepView, type NoteId, useNotes, viewOf } from '../work-in-note/notes';
import { revealWords } from '../work-in-note/reveal-words';
import { failInNote, takeRealTranscripts, transcribeInNote } from '../work-in-note/transcribe-in-note';
import '../host-inserts';

/**
 * Shows one of three notes in an editor and starts work in it through buttons. The texts live in
 * the notes store and not in the page, so they outlast the editor, which is mounted anew for each
 * note. An opened editor hands its view to keepView; the buttons fetch it from there by the note's
 * id when they are pressed. Edits go back to the store through takeChange, which also keeps the
 * passage to be rewritten up to date. Processes that were sent to the background are listed as
 * buttons that bring them back.
 */
export default function WorkInNotePage() {
  const [shown, setShown] = useState<NoteId>('garden');
  const [passage, setPassage] = useState<Pick<ImproveSelectionRequest, 'id' | 'text'> | null>(null);
  const text = useNotes((texts) => texts[shown]);
  const entries = useBackgroundProcessingStore((state) => state.entries);
  // The store holds all processes; only those sent to the background need a button.
  const away = [...entries.values()].filter(({ backgrounded }) => backgrounded);
  // Gives a click handler that looks the view up at the click and not at rendering. While the
  // shown note has no view yet, as when the long one is still opening, the click does nothing.
  const inNote = (act: (view: EditorView) => void) => () => {
    const view = viewOf(shown);
    if (view) act(view);
  };
  // Runs at each edit. The text is stored first; then the marked passage is read again from the
  // editor, since the edit may have changed its words or moved it. The passage keeps its id, by
  // which the editor tracks it. If its range can no longer be found, its text becomes empty.
  const takeChange = (changed: string) => {
    changeNote(shown, () => changed);
    const view = viewOf(shown);
    if (passage && view) setPassage({ id: passage.id, text: trackedText(view, passage.id) });
  };
  const account = useAuthStore(({ user }) => user?.id);
  // The function is itself the effect, so whatever it returns serves as the cleanup. It runs again
  // when another account signs in or the present one leaves, and not when other details of the
  // user change.
  useEffect(takeRealTranscripts, [account]);
  return (
    <>
      <h2>Work in a note</h2>
      <p>
        What is transcribed takes twenty seconds, and its text lands where the caret stands now, also while another note
        is open. A link or a file of your own takes as long as it does, and wants a desktop host and somebody signed in.
        The long note opens slowly enough to type into it before it is there.
      </p>
      <div className="buttons">
        <SegmentedControl
          label="Note"
          labels="all"
          value={shown}
          onChange={setShown}
          items={[
            { value: 'garden', label: 'Garden' },
            { value: 'kitchen', label: 'Kitchen' },
            { value: 'long', label: '2 MB' },
          ]}
        />
        <Button size="sm" onClick={() => transcribeInNote(shown)}>
          Transcribe
        </Button>
        <Button size="sm" onClick={inNote(openTranscriptionSourceMenu)}>
          Transcribe a link or a file
        </Button>
        <Button size="sm" onClick={() => transcribeInNote(shown, undefined, new TypeError('Failed to fetch'))}>
          Transcribe offline
        </Button>
        <Button size="sm" onClick={() => failInNote(shown)}>
          Transcribe silence
        </Button>
        <Button size="sm" onClick={inNote(revealWords)}>
          Dictate
        </Button>
        <Button size="sm" onClick={inNote(toggleInstructions)}>
          Instructions
        </Button>
        {away.map(({ processId, label }) => (
          <Button
            key={processId}
            size="sm"
            variant="outline"
            onClick={() => void restoreBackgroundProcessingBlock(viewOf(shown), processId)}
          >
            Bring back {label}
          </Button>
        ))}
      </div>
      <Notices />
      <TranscribeMenu
        onStart={(sources, options, anchor) =>
          anchor && transcribeAt({ kind: 'task', id: shown }, anchor.view, sources, anchor.pos, options)
        }
      />
      <NoteEditor
        key={shown}
        documentId={shown}
        content={text}
        onNoteOpen={(view) => keepView(shown, view)}
        onChange={takeChange}
        onCrashJournalTransaction={() => true}
        onCrashJournalCompact={() => true}
        onImproveSelection={setPassage}
      />
      {passage && <p role="status">To be rewritten: {passage.text}</p>}
      <details>
        <summary>What is saved</summary>
        <pre>{text.slice(0, 5_000)}</pre>
      </details>
    </>
  );
}

/**
 * The range comes from the editor's present state, so it follows edits made before or inside the
 * passage. Blocks are joined by a line break: a passage over two paragraphs, one and two, gives
 * those words on two lines. Without a range the answer is empty.
 */
function trackedText({ state }: EditorView, id: string): string {
  const range = trackedSelection(state, id);
  return range ? state.doc.textBetween(range.from, range.to, '\n') : '';
}

/** A box for instructions about the selected text, without anybody who follows them. */
function toggleInstructions(view: EditorView): void {
  // The editor's state tells whether a box is open, so the same button opens and closes it, and no
  // flag of the page has to keep step.
  if (inlineAiRange(view.state)) {
    closeInlineAiAnchor(view);
    return;
  }
  // The box is made by hand, because the editor takes a DOM element and not a React component.
  const box = document.createElement('input');
  box.placeholder = 'What should happen with it?';
  openInlineAiAnchor(view, box);
  // Only an element that is in the document can take the focus, so this has to follow the opening.
  box.focus();
}
