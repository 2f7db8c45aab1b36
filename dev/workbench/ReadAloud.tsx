/** Reads the open note aloud, and shows how far it is. */
import type { EditorView } from '@milkdown/kit/prose/view';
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

const RATES = [0.75, 1, 1.25, 1.5, 2];

export function ReadAloud({ view }: { readonly view: () => EditorView | null }) {
  const { status, elapsed, duration, rate, waiting, error } = useReadAlongStore();
  const read = () => {
    const editor = view();
    if (editor) readNoteAloud(editor);
  };
  return (
    <div className="buttons" role="group" aria-label="Reading aloud">
      <Button size="sm" leftIcon="volume_up" onClick={read}>
        Read
      </Button>
      {status !== 'idle' && (
        <>
          {status === 'paused' || waiting ? (
            <Button variant="outline" size="sm" onClick={resumeReading}>
              {waiting ? 'Try again' : 'Resume'}
            </Button>
          ) : (
            <Button variant="outline" size="sm" onClick={pauseReading}>
              Pause
            </Button>
          )}
          <Button variant="outline" size="sm" onClick={stopReadAloud}>
            Stop
          </Button>
          <input
            type="range"
            aria-label="Place"
            style={{ width: 160 }}
            min={0}
            max={Math.ceil(duration)}
            value={elapsed}
            onChange={({ target }) => seekReading(target.valueAsNumber)}
          />
          <select aria-label="Speed" value={rate} onChange={({ target }) => setReadingRate(Number(target.value))}>
            {RATES.map((one) => (
              <option key={one}>{one}</option>
            ))}
          </select>
          <output>
            {status} {formatApproxDuration(elapsed)} / {formatApproxDuration(duration)} {error}
          </output>
        </>
      )}
    </div>
  );
}
