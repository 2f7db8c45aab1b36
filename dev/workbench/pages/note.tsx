/** The note editor as a window of the desktop shows it: with a mouse, a menu for each block, and what would be saved. */
import { useState } from 'react';
import everyBlock from '@dev/phone/sample-notes/Every block.md?raw';
import { setDefaultImageDisplayResolver } from '@/editor/plugins/images/imageServices';
import { NoteEditor } from '@/editor/session/NoteEditor';
import { Checkbox } from '@/ui/Choice';

setDefaultImageDisplayResolver((src) => (/^https:/i.test(src) ? `/media?u=${encodeURIComponent(src)}` : src));

export default function NotePage() {
  const [saved, setSaved] = useState(everyBlock);
  const [isEditable, setEditable] = useState(true);
  return (
    <>
      <h2>Note</h2>
      <Checkbox label="Can be edited" checked={isEditable} onChange={setEditable} />
      <NoteEditor
        content={saved}
        readOnly={!isEditable}
        placeholder="Write something"
        onChange={setSaved}
        onCrashJournalTransaction={() => true}
        onCrashJournalCompact={() => true}
      />
      <details>
        <summary>What is saved</summary>
        <pre>{saved}</pre>
      </details>
    </>
  );
}
