/** Reads the open note aloud, and shows how far it is. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { NOTE_READING_RATES } from '@/foundation/settings/values/note-reading';
import { useReadAlongStore } from '@/recordings/reading/read-along-store';
import { formatApproxDuration } from '@/recordings/reading/speech/progress';
import {
  pauseReading,
  readNoteAloud,
  resumeReading,
  seekReading,
  setReadingRate,
  stopReadAloud,
} from '@/recordings/reading/session';
import { Button } from '@/ui/Button';
import { Select } from '@/ui/Select';
import { Slider } from '@/ui/Slider';

const RATES = NOTE_READING_RATES.map(String);

export function ReadButton({ view }: { readonly view: () => EditorView | null }) {
  const read = () => {
    const editor = view();
    if (editor) readNoteAloud(editor);
  };
  return (
    <Button variant="outline" size="sm" leftIcon="volume_up" onClick={read}>
      Read
    </Button>
  );
}

/** Nothing while nobody reads. */
export function ReadingControls() {
  const { status, elapsed, duration, rate, waiting, error } = useReadAlongStore();
  if (status === 'idle') return null;
  return (
    <div className="buttons" role="group" aria-label="Reading aloud">
      {status === 'paused' || waiting ? (
        <Button variant="outline" size="sm" leftIcon="play_arrow" onClick={resumeReading}>
          {waiting ? 'Try again' : 'Resume'}
        </Button>
      ) : (
        <Button variant="outline" size="sm" leftIcon="pause" onClick={pauseReading}>
          Pause
        </Button>
      )}
      <Button variant="outline" size="sm" leftIcon="stop" onClick={stopReadAloud}>
        Stop
      </Button>
      <Slider
        aria-label="Place"
        style={{ width: 160 }}
        min={0}
        max={Math.ceil(duration)}
        value={elapsed}
        onChange={({ target }) => seekReading(target.valueAsNumber)}
      />
      <output>
        {formatApproxDuration(elapsed)} / {formatApproxDuration(duration)} {error}
      </output>
      <Select
        aria-label="Speed"
        size="sm"
        options={RATES.map((value) => ({ value, label: `${value} ×` }))}
        value={String(rate)}
        onChange={(value) => setReadingRate(Number(value))}
      />
    </div>
  );
}
