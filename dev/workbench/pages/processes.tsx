/** Stands in for the dock and the list of jobs, with work that takes twenty seconds and does nothing. */
import type { ProcessType } from '@/domain/processes/process-record';
import { translateAnyKey } from '@/foundation/i18n/translate';
import { useT } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { processErrorText } from '@/workspace/processes/error-text';
import { type DockEntity, isEndedInDock } from '@/workspace/processes/processes-state';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { STATUS_TONES } from '@/workspace/processes/status-tones';
import { selectActiveDockView, selectJobsFeed, selectQueueState } from '@/workspace/processes/views';
import { startWork } from '../pretended-work';
import './processes.css';

const KINDS: Readonly<Record<string, readonly [ProcessType, stageLabelKey: string]>> = {
  Dictation: ['dictation', 'processes.stageDictationRecording'],
  Transcription: ['transcribe_file', 'processes.stageDictationTranscribing'],
  'Reading aloud': ['tts_read', ''],
  Import: ['note_import', 'processes.stageImporting'],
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
        {Object.entries(KINDS).map(([title, [type, stageLabelKey]]) => (
          <Button key={title} size="sm" leftIcon="add" onClick={() => startWork({ type, title, stageLabelKey })}>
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
  const shown = [...new Set([...active, ...dockEntities.values()])];
  return (
    <ul>
      {shown.toSorted(byStart).map((entity) => (
        <DockEntry key={entity.id} entity={entity} />
      ))}
    </ul>
  );
}

function byStart(one: DockEntity, other: DockEntity): number {
  return one.startedAt - other.startedAt;
}

function DockEntry({ entity }: { readonly entity: DockEntity }) {
  const { id, label, status, progress, error } = entity;
  const { pill, bar } = STATUS_TONES[status];
  return (
    <li aria-label={label}>
      <strong>{label}</strong>
      <span className="status" style={pill} title={error ?? undefined}>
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
        {isEndedInDock(status) ? (
          <Control name="Dismiss" run={() => store().removeDock(id)} />
        ) : (
          <LiveControls entity={entity} />
        )}
      </div>
    </li>
  );
}

function LiveControls({ entity }: { readonly entity: DockEntity }) {
  const { canPause, canResume, canCancel, pause, resume, cancel } = entity;
  return (
    <>
      {canPause && pause && <Control name="Pause" run={pause} />}
      {canResume && resume && <Control name="Resume" run={resume} />}
      {canCancel && cancel && <Control name="Cancel" run={cancel} />}
    </>
  );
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
  const processes = useProcessesStore(({ localProcesses }) => localProcesses);
  return (
    <table aria-label="All processes">
      <tbody>
        {selectJobsFeed(processes).map(({ id, title, status, stageLabelKey, pct, error }) => (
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
              <Control name="Remove" run={() => store().remove(id)} />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
