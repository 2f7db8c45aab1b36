/** Stands in for the dock and the list of jobs, with work that takes twenty seconds and does nothing. */
import type { ProcessType } from '@/domain/processes/process-record';
import { translateAnyKey } from '@/foundation/i18n/translate';
import { useT } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { processErrorText } from '@/workspace/processes/error-text';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { STATUS_TONES } from '@/workspace/processes/status-tones';
import { selectJobsFeed, selectQueueState } from '@/workspace/processes/views';
import { startWork } from '../pretended-work';
import { Control, Controls, Dock } from './processes/Dock';
import './processes.css';

/**
 * The key is the label of the button and the title of the job. The tuple holds the type of the
 * process, the key of its stage label and, where given, the error passed on as its first failure.
 * Import and Offline import differ in that error alone, which has the form of a fetch that got no
 * connection. It is created once, so each such job gets the same object.
 */
const KINDS: Readonly<Record<string, readonly [ProcessType, stageLabelKey: string, firstFailure?: Error]>> = {
  Dictation: ['dictation', 'processes.stageDictationRecording'],
  Transcription: ['transcribe_file', 'processes.stageDictationTranscribing'],
  'Reading aloud': ['tts_read', ''],
  Import: ['note_import', 'processes.stageImporting'],
  'Offline import': ['note_import', 'processes.stageImporting', new TypeError('Failed to fetch')],
};

/**
 * Reads the state at the moment of the call without subscribing, which suits handlers. What is
 * drawn comes from the hook, so that it follows changes.
 */
const store = useProcessesStore.getState;

export default function ProcessesPage() {
  // The pause flag and the two actions are taken out for the button, and the rest is kept together
  // for the selector.
  const { globalPaused, pauseAll, resumeAll, ...state } = useProcessesStore();
  // The flag goes back in here, since the selector counts over the whole state. Because the hook
  // subscribes to the entire store, the counts and the limit in the text follow each change.
  const { running, queued, maxConcurrency } = selectQueueState({ ...state, globalPaused });
  return (
    <>
      <h2>Processes</h2>
      <p>
        Each takes twenty seconds, and {maxConcurrency} run at once. A private window is another device of the same
        person, which shows imports, transcriptions and reading aloud when it looks again.
      </p>
      <div className="buttons">
        {Object.entries(KINDS).map(([title, [type, stageLabelKey, firstFailure]]) => (
          <Button
            key={title}
            size="sm"
            leftIcon="add"
            onClick={() => startWork({ type, title, stageLabelKey, firstFailure })}
          >
            {title}
          </Button>
        ))}
      </div>
      <section className="dock" aria-label="Dock">
        <header>
          <span role="status">
            {running} at work, {queued} waiting
          </span>
          <Button variant="outline" size="sm" onClick={globalPaused ? resumeAll : pauseAll}>
            {globalPaused ? 'Resume all' : 'Pause all'}
          </Button>
        </header>
        <Dock />
      </section>
      <h3>All processes</h3>
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={() => void store().syncFromServer()}>
          Look again
        </Button>
        <Button variant="outline" size="sm" onClick={store().clearFinished}>
          Clear finished
        </Button>
      </div>
      <Jobs />
    </>
  );
}

/**
 * This draws the same store as the dock through another selector. An error takes the place of the
 * stage and its progress. Here pct is already a percentage, so 42.4 shows as 42 %, unlike the
 * progress in the dock, which is a fraction.
 */
function Jobs() {
  const t = useT();
  // The actions are kept apart from the processes and looked up by id. A job without an entry
  // yields undefined, which Controls accepts. Remove stands outside of Controls and is there
  // whatever the status.
  const { localProcesses, processActions } = useProcessesStore();
  return (
    <table aria-label="All processes">
      <tbody>
        {selectJobsFeed(localProcesses).map(({ id, title, status, stageLabelKey, pct, error }) => (
          <tr key={id}>
            <td>{title}</td>
            <td>
              <span className="status" style={STATUS_TONES[status].pill}>
                {status}
              </span>
            </td>
            <td>
              {error ? processErrorText(error, t) : `${translateAnyKey(stageLabelKey, 'en')} ${Math.round(pct)} %`}
            </td>
            <td>
              <Controls status={status} actions={processActions.get(id)} />
              <Control name="Remove" run={() => store().remove(id)} />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
