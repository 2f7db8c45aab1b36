/**
 * The assistant's panel, and below it the model's side: an action, its input, and what comes back. The notes are open in the same
 * window, as the person's are.
 */
import { useId } from 'react';
import { listAssistantRegistryActions } from '@/assistant/actions/registry-runtime';
import { UI_ACTIONS } from '@/assistant/screen/ui-actions';
import { Button } from '@/ui/Button';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { entityUndoStack } from '@/workspace/entity-actions/undo-registry';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { Cards } from './assistant/Cards';
import { Chats } from './assistant/Chats';
import { Choices, segmentsOf } from './assistant/Choices';
import { Conversation } from './assistant/conversation/Conversation';
import { Instructions } from './assistant/Instructions';
import { beginTurn, runWritten, showAgain, TOOLS, undo, useModel } from './assistant/model';
import NotesPage from './notes';
import './assistant/assistant.css';

export default function AssistantPage() {
  return (
    <>
      <h2>Assistant</h2>
      <Access />
      <Instructions />
      <Conversation />
      <Cards />
      <Chats />
      <h3>Play the model yourself</h3>
      <p>A turn may replace the text of a note only when it has read all of it.</p>
      <Call />
      <Answers />
      <NotesPage />
    </>
  );
}

function Access() {
  const writes = useModel((model) => model.writes);
  const changes = writes.filter(({ changed }) => changed).length;
  return (
    <div className="buttons">
      <Choices />
      <span role="status">Changes in this turn: {changes}</span>
    </div>
  );
}

function Call() {
  const { tool, actionId, input } = useModel();
  const actions = useId();
  return (
    <form
      className="model-call"
      onSubmit={(event) => {
        event.preventDefault();
        void runWritten();
      }}
    >
      <SegmentedControl
        label="Tool"
        labels="all"
        size="sm"
        items={segmentsOf(TOOLS)}
        value={tool}
        onChange={(chosen) => useModel.setState({ tool: chosen })}
      />
      <label>
        {tool === 'list' ? 'What it looks for' : 'Action'}
        <input
          list={actions}
          value={actionId}
          onChange={({ target }) => useModel.setState({ actionId: target.value })}
        />
      </label>
      <datalist id={actions}>
        {[...listAssistantRegistryActions(), ...UI_ACTIONS].map(({ id }) => (
          <option key={id} value={id} />
        ))}
      </datalist>
      {tool === 'run' && (
        <label>
          Input
          <textarea rows={4} value={input} onChange={({ target }) => useModel.setState({ input: target.value })} />
        </label>
      )}
      <div className="buttons">
        <Button type="submit" size="sm">
          Call
        </Button>
        <Button variant="outline" size="sm" onClick={beginTurn}>
          Stop, and begin a new turn
        </Button>
        {/* What leaves no record of its own, such as a note in the archive. */}
        <Button variant="outline" size="sm" onClick={() => void entityUndoStack.undo()}>
          Undo the latest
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
      {runs.slice(0, 5).map(({ inverse, ...run }) => (
        <li key={run.id}>
          <strong>{run.actionId}</strong>
          <pre>{run.text ?? '…'}</pre>
          {run.outcome?.refreshWarning !== undefined && (
            <p role="alert">
              Not shown yet: {run.outcome.refreshWarning}{' '}
              <Button variant="outline" size="xs" onClick={() => void showAgain({ ...run, inverse })}>
                Show it
              </Button>
            </p>
          )}
          {inverse && (
            <p>
              <code>{JSON.stringify(inverse)}</code>{' '}
              <Button variant="outline" size="xs" onClick={() => void undo(run.actionId, inverse)}>
                Take it back
              </Button>
            </p>
          )}
        </li>
      ))}
    </ol>
  );
}
