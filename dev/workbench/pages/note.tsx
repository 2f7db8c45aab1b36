/** The note editor as a window of the desktop shows it: with a mouse, a menu for each block, and what would be saved. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { useEffect, useRef, useState } from 'react';
import everyBlock from '@dev/phone/sample-notes/Every block.md?raw';
import type { EditorHandle } from '@/editor/handle/editor-handle';
import { setDefaultImageDisplayResolver } from '@/editor/plugins/images/image-services';
import { EditorFrame } from '@/editor/session/EditorFrame';
import { reportError } from '@/foundation/failures/report-error';
import { Checkbox } from '@/ui/Choice';
import { importTxtFile } from '@/workspace/files/txt-import/txt-import';
import { openInternalReference } from '@/workspace/references/open-reference';
import { Corrections } from '../corrections/Corrections';
import { Notices } from '../Notices';
import { takeTranscripts, transcribeAt } from '@/window/note/into-editor';
import { TranscribeMenu } from '../transcribe/TranscribeMenu';
import '../host-inserts';

// Set when the module loads, before an editor draws its images. An image from an https address, in
// upper or lower case, is fetched through /media with the whole address encoded in u. Any other
// source is left as it is.
setDefaultImageDisplayResolver((src) => (/^https:/i.test(src) ? `/media?u=${encodeURIComponent(src)}` : src));

/** This note is in no cloud, so transcripts come into it as into the text of a task. */
const HERE = { kind: 'task', id: 'every-block' } as const;

export default function NotePage() {
  // The handle of the editor, null until it is mounted. A file's text goes in through it, and
  // Corrections gets it as well.
  const note = useRef<EditorHandle>(null);
  const [notice, setNotice] = useState('');
  const takeIn = async (file: File | undefined) => {
    // Closing the file dialog without a choice gives no file.
    if (!file) return;
    try {
      const { text, warning } = await importTxtFile(file, 'commit');
      // Goes in as an edit of the open note and doesn't replace it.
      note.current?.insertMarkdown(text);
      // A file without a warning clears the one left by the file before.
      setNotice(warning ?? '');
    } catch (failure) {
      reportError('workbench.note.file', failure);
    }
  };
  // Begins as the sample note and then follows each change that the editor reports. The same text
  // is handed back as the editor's content, to Corrections and to the view of what is saved.
  const [saved, setSaved] = useState(everyBlock);
  const [isEditable, setEditable] = useState(true);
  // Kept in state and not in a ref, because the effect below has to run when the editor becomes
  // ready.
  const [view, setView] = useState<EditorView | null>(null);
  // Without a view there is nothing for transcripts to land in. With one, they are taken in under
  // the name HERE, the same that the transcribe menu sends them to, so the two have to agree. What
  // takeTranscripts returns is the cleanup, run for a new view and on leaving.
  useEffect(() => (view ? takeTranscripts(HERE, view, async () => {}) : undefined), [view]);
  // A start from the transcribe menu needs an anchor, which gives the view and the position for
  // the text; without one nothing is transcribed. The two callbacks of the crash journal answer
  // true and keep nothing, so this page has no journal to restore a note from.
  return (
    <>
      <h2>Note</h2>
      <div className="buttons">
        <Checkbox label="Can be edited" checked={isEditable} onChange={setEditable} />
        <label>
          A text file <input type="file" accept=".txt" onChange={({ target }) => void takeIn(target.files?.[0])} />
        </label>
      </div>
      <Corrections note={note} text={saved} />
      <p role="status">{notice}</p>
      <Notices />
      <TranscribeMenu
        onStart={(sources, options, anchor) => anchor && transcribeAt(HERE, anchor.view, sources, anchor.pos, options)}
      />
      <EditorFrame
        ref={note}
        content={saved}
        readOnly={!isEditable}
        placeholder="Write something"
        onChange={setSaved}
        onEditorReady={(editor) => setView(editor.view)}
        onOpenInternalReference={openInternalReference}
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
