/** Begins a dictation and ends it: there is one at a time, whichever note it is for. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { dictateAtCaret } from '@/editor/plugins/dictation/dictate-at-caret';
import { useDictationStore } from '@/recordings/dictation/take/dictation-store';
import { Button } from '@/ui/Button';

interface MicrophoneButtonProps {
  readonly noteId: string;
  readonly view: () => EditorView | null | undefined;
  /** Gets the text of a note that was closed meanwhile, and the id that it has now. */
  readonly onNoteClosed: (text: string, noteId: string) => void;
}

export function MicrophoneButton({ noteId, view, onNoteClosed }: MicrophoneButtonProps) {
  const { status, isStarting, stop, reset } = useDictationStore();
  const isOn = isStarting || status === 'recording' || status === 'paused';
  const begin = () => {
    const editor = view();
    if (editor) void dictateAtCaret(editor, { documentId: noteId, onNoteClosed });
  };
  return (
    <>
      <Button
        variant="outline"
        size="sm"
        leftIcon="mic"
        active={isOn}
        aria-pressed={isOn}
        onClick={isOn ? stop : begin}
      >
        {isOn ? 'Stop' : 'Dictate'}
      </Button>
      {(isOn || status === 'processing') && (
        <Button variant="ghost" size="sm" onClick={() => void reset()}>
          Cancel
        </Button>
      )}
    </>
  );
}
