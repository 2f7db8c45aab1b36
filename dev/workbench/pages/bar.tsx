/** Notes side by side, each with its bar, as windows of the desktop show them: what a bar does in one is none of the others' business. */
import { useState } from 'react';
import { NoteEditor, type NoteEditorProps } from '@/editor/session/NoteEditor';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { useTranscriptionSourceMenu } from '@/recordings/transcription/source-menu';
import { Choice } from '../Appearance';
import { Notices } from '../Notices';
import '../host-inserts';
import './bar.css';

const NOTE = `# Plans

Some **bold** words, a [link](https://example.com), and a line to write on.

- one
- two

> Quoted

`;

const FORMATS = [
  ['md', 'Markdown'],
  ['docx', 'Word document'],
  ['txt', 'Plain text'],
] as const;

const BOLD_KEYS = [
  ['Mod+B', 'Ctrl B'],
  ['Mod+Shift+1', 'Ctrl Shift 1'],
  ['', 'None'],
] as const;

export default function BarPage() {
  const [count, setCount] = useState(2);
  const [format, setFormat] = useState<(typeof FORMATS)[number][0]>('md');
  const { hotkeys, setHotkey } = useSettingsStore();
  const isAsked = useTranscriptionSourceMenu(({ open }) => open);
  return (
    <>
      <h2>The bar of a note</h2>
      <div className="fields">
        <Choice name="File of the first note" of={FORMATS} value={format} onChoice={setFormat} />
        <Choice
          name="Keys for bold"
          of={BOLD_KEYS}
          value={hotkeys['editor.bold'] ?? 'Mod+B'}
          onChoice={(keys) => setHotkey('editor.bold', keys)}
        />
      </div>
      <Notices />
      {isAsked && <p role="status">The person is asked what to transcribe.</p>}
      <div className="bar-notes">
        {Array.from({ length: count }, (_, index) => (
          <Note
            key={index}
            documentFormat={index === 0 ? format : undefined}
            toolbarVariant={index === 2 ? 'lite' : 'full'}
            splitCount={count}
            onSetSplit={index === 0 ? setCount : undefined}
          />
        ))}
      </div>
    </>
  );
}

const say = (message: string) => () => void useNotificationsStore.getState().push(message, 'info');

function listenForProperties(section: HTMLElement | null): void {
  section?.addEventListener('quenvarlis:add-property', say('Another property'));
}

function Note(props: Partial<NoteEditorProps>) {
  const [saved, setSaved] = useState(NOTE);
  const [isHistoryOpen, setHistoryOpen] = useState(false);
  return (
    <section
      ref={listenForProperties}
      className="qv-note-editor-scroll"
      data-testid="note-content-surface"
      aria-label="Note"
    >
      <NoteEditor
        {...props}
        content={saved}
        placeholder="Write something"
        onChange={setSaved}
        onCrashJournalTransaction={() => true}
        onCrashJournalCompact={() => true}
        onTranscribe={props.onSetSplit && say('Transcribe')}
        onArchive={say('To the trash')}
        historyActive={isHistoryOpen}
        onToggleHistory={() => setHistoryOpen(!isHistoryOpen)}
        onOpenAssistant={say('Assistant')}
      />
    </section>
  );
}
