/** Stands in for the dock and the list of jobs, with work that takes twenty seconds and does nothing. */
import type { ProcessStatus, ProcessType } from '@/domain/processes/process-record';
import { translateAnyKey } from '@/foundation/i18n/translate';
import { useT } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { processErrorText } from '@/workspace/processes/error-text';
import { offeredControls, type ProcessActions } from '@/workspace/processes/process-actions';
import { useProcessDockStore } from '@/workspace/processes/dock-view';
import { type DockEntity, type DockStatus, isEndedInDock } from '@/workspace/processes/processes-state';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { STATUS_TONES } from '@/workspace/processes/status-tones';
import { selectActiveDockView, selectJobsFeed, selectQueueState } from '@/workspace/processes/views';
import { startWork } from '../pretended-work';
import './processes.css';

const KINDS: Readonly<Record<string, readonly [ProcessType, stageLabelKey: string, firstFailure?: Error]>> = {
  Dictation: ['dictation', 'processes.stageDictationRecording'],
  Transcription: ['transcribe_file', 'processes.stageDictationTranscribing'],
  'Reading aloud': ['tts_read', ''],
  Import: ['note_import', 'processes.stageImporting'],
  'Offline import': ['note_import', 'processes.stageImporting', new TypeError('Failed to fetch')],
};

const store = useProcessesStore.getState;

export default function ProcessesPage() {
  const { globalPaused, pauseAll, resumeAll, ...state } = useProcessesStore();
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

function Dock() {
  const { localProcesses, processActions, dockEntities } = useProcessesStore();
  const active = selectActiveDockView(localProcesses, processActions, [], dockEntities);
  const entities = useProcessDockStore(({ items }) => items);
  const shown = new Map([...active, ...entities.values()].map((entity) => [entity.id, entity]));
  return (
    <ul>
      {[...shown.values()].toSorted(byStart).map((entity) => (
        <DockEntry key={entity.id} entity={entity} />
      ))}
    </ul>
  );
}

function byStart(one: DockEntity, other: DockEntity): number {
  return one.startedAt - other.startedAt;
}

function DockEntry({ entity }: { readonly entity: DockEntity }) {
  const t = useT();
  const { id, label, status, progress, error } = entity;
  const { pill, bar } = STATUS_TONES[status];
  return (
    <li aria-label={label}>
      <strong>{label}</strong>
      <span className="status" style={pill} title={error ? processErrorText(error, t) : undefined}>
        {status}
      </span>
      <span
        className="progress"
        role="progressbar"
        aria-label={label}
        aria-valuenow={progress === undefined ? undefined : Math.round(progress * 100)}
      >
        <span style={{ ...bar, inlineSize: `${(progress ?? 1) * 100}%` }} />
      </span>
      <div className="buttons">
        <Controls status={status} actions={entity} />
        {isEndedInDock(status) && <Control name="Dismiss" run={() => store().removeDock(id)} />}
      </div>
    </li>
  );
}

const CONTROL_NAMES = [
  ['pause', 'Pause'],
  ['resume', 'Resume'],
  ['stop', 'Stop'],
  ['cancel', 'Cancel'],
  ['retry', 'Try again'],
  ['navigate', 'Open'],
] as const;

interface ControlsProps {
  readonly status: DockStatus | ProcessStatus;
  readonly actions: ProcessActions | undefined;
}

/** The buttons of a job, in the dock and in the list. */
function Controls({ status, actions }: ControlsProps) {
  const offered = offeredControls(status, actions);
  return CONTROL_NAMES.map(([control, name]) => {
    const run = offered[control];
    return run && <Control key={control} name={name} run={() => run()} />;
  });
}

function Control({ name, run }: { readonly name: string; readonly run: () => unknown }) {
  return (
    <Button variant="ghost" size="xs" onClick={() => void run()}>
      {name}
    </Button>
  );
}

function Jobs() {
  const t = useT();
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
