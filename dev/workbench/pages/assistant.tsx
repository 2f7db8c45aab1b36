/** One plays the model here: an action, its input, and what comes back. The notes below are open in the same window, as the person's are. */
import { useId } from 'react';
import { listAssistantRegistryActions } from '@/assistant/actions/registry-runtime';
import { Button } from '@/ui/Button';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { beginTurn, runWritten, showAgain, undo, useModel } from './assistant/model';
import NotesPage from './notes';
import './assistant/assistant.css';

export default function AssistantPage() {
  return (
    <>
      <h2>Assistant</h2>
      <p>You are the model. A turn may replace the text of a note only when it has read all of it.</p>
      <Call />
      <Answers />
      <NotesPage />
    </>
  );
}

function Call() {
  const { actionId, input } = useModel();
  const actions = useId();
  return (
    <form
      className="model-call"
      onSubmit={(event) => {
        event.preventDefault();
        void runWritten();
      }}
    >
      <label>
        Action
        <input
          list={actions}
          value={actionId}
          onChange={({ target }) => useModel.setState({ actionId: target.value })}
        />
      </label>
      <datalist id={actions}>
        {listAssistantRegistryActions().map(({ id }) => (
          <option key={id} value={id} />
        ))}
      </datalist>
      <label>
        Input
        <textarea rows={4} value={input} onChange={({ target }) => useModel.setState({ input: target.value })} />
      </label>
      <div className="buttons">
        <Button type="submit" size="sm">
          Run
        </Button>
        <Button variant="outline" size="sm" onClick={beginTurn}>
          New turn
        </Button>
        <OpenNoteExamples />
      </div>
    </form>
  );
}

function OpenNoteExamples() {
  const id = useDocumentsStore(({ currentDocument }) => currentDocument?.id);
  if (id === undefined) return null;
  const examples = {
    'Reads the open note': ['notes.get', { id }],
    'Renames it': ['notes.update', { id, title: 'A new title' }],
    'Writes it anew': ['notes.update', { id, content: 'A new text' }],
  } as const;
  return Object.entries(examples).map(([name, [actionId, input]]) => (
    <Button
      key={name}
      variant="ghost"
      size="sm"
      onClick={() => useModel.setState({ actionId, input: JSON.stringify(input, null, 2) })}
    >
      {name}
    </Button>
  ));
}

function Answers() {
  const { runs } = useModel();
  return (
    <ol className="model-answers" aria-label="Answers">
      {runs.slice(0, 5).map((run) => (
        <li key={run.id}>
          <strong>{run.actionId}</strong>
          <pre>{run.text ?? '…'}</pre>
          {run.result?.refreshWarning !== undefined && (
            <p role="alert">
              Not shown yet: {run.result.refreshWarning}{' '}
              <Button variant="outline" size="xs" onClick={() => void showAgain(run)}>
                Show it
              </Button>
            </p>
          )}
          {run.inverse && (
            <p>
              <code>{JSON.stringify(run.inverse)}</code>{' '}
              <Button variant="outline" size="xs" onClick={() => void undo(run)}>
                Take it back
              </Button>
            </p>
          )}
        </li>
      ))}
    </ol>
  );
}
