/** Reads the text of a picture that is dropped or chosen, with the engine on this device. */
import { useState } from 'react';
import { describeError } from '@/foundation/failures/technical-text';
import { Spinner } from '@/ui/Spinner';
import { recognizeStaticText } from '@/workspace/ocr/engine';
import './pictures.css';

/**
 * An undefined text means that the reading still goes on, and the page shows a spinner for it. An
 * empty string counts as finished, since the page compares with undefined and not by truth.
 */
interface Reading {
  readonly name: string;
  readonly text?: string;
}

export default function PicturesPage() {
  const [reading, setReading] = useState<Reading>();
  const read = async (file: File | undefined) => {
    // The file is undefined when something other than a file is dropped, or when the choice is
    // empty.
    if (!file) return;
    const { name } = file;
    const started = { name };
    setReading(started);
    // A recognition that fails ends in what describeError makes of the failure, which is then
    // shown in the place of the text.
    const text = await recognizeStaticText(new Uint8Array(await file.arrayBuffer())).catch(describeError);
    // The comparison is by object identity, not by name. If picture A is still being read when B
    // is dropped, the late answer for A finds B's object in the state and leaves it as it is. That
    // holds even when both files have the same name.
    setReading((latest) => (latest === started ? { name, text } : latest));
  };
  return (
    <>
      <h2>Text in pictures</h2>
      <p>English and Spanish, read on this device. No picture leaves the page.</p>
      <label
        className="picture-drop"
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          // Without this the browser would open the dropped picture itself and leave the page. The
          // drag-over handler does the same because an element accepts no drop otherwise.
          event.preventDefault();
          void read(event.dataTransfer.files[0]);
        }}
      >
        Drop a picture here, or choose one
        <input type="file" accept="image/*" onChange={({ target }) => void read(target.files?.[0])} />
      </label>
      {reading && <h3>{reading.name}</h3>}
      {reading && (reading.text === undefined ? <Spinner /> : <pre>{reading.text}</pre>)}
    </>
  );
}
