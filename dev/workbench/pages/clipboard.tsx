/** Stands in for the screen with the clipboard's history, for the other programs from which a person copies, and for their phone. */
import { useState } from 'react';
import { backendMutation } from '@/foundation/cloud/backend/backend-client';
import { Button } from '@/ui/Button';
import { Checkbox } from '@/ui/Choice';
import { ClearHistory } from '@/workspace/clipboard-history/ClearHistory';
import type { ClipboardEntry } from '@/workspace/clipboard-history/clipboard-entries';
import { isClipboardRecordingOn, useClipboardHistoryStore } from '@/workspace/clipboard-history/clipboard-history';
import { copyTextWithNotice } from '@/workspace/clipboard-history/clipboard-utils';
import { Notices } from '../Notices';
import { copyInOtherProgram } from '../system-clipboard';
import './clipboard.css';

const store = useClipboardHistoryStore.getState;

export default function ClipboardPage() {
  const isRecording = useClipboardHistoryStore(isClipboardRecordingOn);
  const { syncEnabled, toggleRecording, toggleSync } = useClipboardHistoryStore();
  return (
    <>
      <h2>Clipboard</h2>
      <p>
        With the desktop host, what is copied anywhere appears within two seconds. The host keeps out texts with the
        word “secret”, and those with “private” from other programs. A private window is another device of the same
        person.
      </p>
      <div className="clipboard-switches">
        <Checkbox label="Record what is copied" checked={isRecording} onChange={toggleRecording} />
        <Checkbox label="Share with other devices" checked={syncEnabled} onChange={toggleSync} />
      </div>
      <CopyElsewhere />
      <History />
    </>
  );
}

function CopyElsewhere() {
  const [text, setText] = useState('');
  const fromPhone = { text, device: 'android', deviceId: 'workbench-phone', kind: 'sent' };
  return (
    <div className="clipboard-elsewhere">
      <input aria-label="Text to copy" value={text} onChange={({ target }) => setText(target.value)} />
      <Button variant="outline" size="sm" onClick={() => copyInOtherProgram(text, 'Letters')}>
        Copy in another program
      </Button>
      <Button variant="outline" size="sm" onClick={() => void backendMutation('clipboardSync:add', fromPhone)}>
        Send from the phone
      </Button>
    </div>
  );
}

function History() {
  const { entries, error, removed, undoRemove } = useClipboardHistoryStore();
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const choose = (id: string) =>
    setChosen(chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id]);
  const together = entries.filter(({ id }) => chosen.includes(id)).map(({ text }) => text);
  const copyTogether = async () => {
    if (await copyTextWithNotice(together.join('\n'))) setChosen([]);
  };
  return (
    <>
      <div className="buttons">
        <Button size="sm" leftIcon="content_copy" disabled={together.length === 0} onClick={() => void copyTogether()}>
          Copy together
        </Button>
        <Button variant="outline" size="sm" disabled={!removed} onClick={undoRemove}>
          Undo delete
        </Button>
        <ClearHistory />
      </div>
      <Notices />
      {error !== null && <p role="alert">{error}</p>}
      <ul className="clipboard-entries" aria-label="Copied texts">
        {entries.map((entry) => (
          <Entry key={entry.id} entry={entry} isChosen={chosen.includes(entry.id)} onChoose={() => choose(entry.id)} />
        ))}
      </ul>
    </>
  );
}

interface EntryProps {
  readonly entry: ClipboardEntry;
  readonly isChosen: boolean;
  readonly onChoose: () => void;
}

function Entry({ entry: { id, text, createdAt, sourceApp, remote, pinned }, isChosen, onChoose }: EntryProps) {
  const source = remote ?? sourceApp;
  const time = new Date(createdAt).toLocaleTimeString();
  return (
    <li>
      <Checkbox aria-label="Choose" checked={isChosen} onChange={onChoose} />
      <div>
        <span className="clipboard-text">{text}</span>
        <small>{source ? `${source}, ${time}` : time}</small>
      </div>
      <Button variant="ghost" size="xs" onClick={() => void copyTextWithNotice(text)}>
        Copy
      </Button>
      <Button variant="ghost" size="xs" active={pinned} aria-pressed={pinned} onClick={() => store().togglePin(id)}>
        {pinned ? 'Pinned' : 'Pin'}
      </Button>
      <Button variant="ghost" size="icon-xs" leftIcon="delete" title="Delete" onClick={() => store().remove(id)} />
    </li>
  );
}
