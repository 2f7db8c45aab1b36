/** What goes on in the background, with what a person can do about it. */
import type { ProcessStatus } from '@/domain/processes/process-record';
import { useT } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { useProcessDockStore } from '@/workspace/processes/dock-view';
import { processErrorText } from '@/workspace/processes/error-text';
import { offeredControls, type ProcessActions } from '@/workspace/processes/process-actions';
import { type DockEntity, type DockStatus, isEndedInDock } from '@/workspace/processes/processes-state';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { STATUS_TONES } from '@/workspace/processes/status-tones';
import { selectActiveDockView } from '@/workspace/processes/views';
import '../processes.css';

/**
 * For click handlers, which need the state of that moment and no subscription.
 */
const store = useProcessesStore.getState;

/**
 * The hook is called within the markup, which is allowed because it runs on each render and under
 * no condition.
 */
export function Dock() {
  return (
    <ul>
      {useDockEntries().map((entity) => (
        <DockEntry key={entity.id} entity={entity} />
      ))}
    </ul>
  );
}

/** The oldest first. */
export function useDockEntries(): readonly DockEntity[] {
  const { localProcesses, processActions, dockEntities } = useProcessesStore();
  const active = selectActiveDockView(localProcesses, processActions, [], dockEntities);
  const entities = useProcessDockStore(({ items }) => items);
  // Both sources are merged by id, and a later entry replaces an earlier one. If the active view
  // and the dock store both hold job 7, the one from the dock store is shown, and the job appears
  // once.
  const shown = new Map([...active, ...entities.values()].map((entity) => [entity.id, entity]));
  return [...shown.values()].toSorted(byStart);
}

/**
 * A negative result puts the first one ahead: starts at 1000 and 3000 give -2000, so the older job
 * comes first. Equal starts keep the order of the merge, since the sort is stable.
 */
function byStart(one: DockEntity, other: DockEntity): number {
  return one.startedAt - other.startedAt;
}

/**
 * Progress is a fraction from 0 to 1: 0.254 is announced as 25 and drawn 25.4 % wide. Without
 * progress the value is left out, which tells assistive technology that it is unknown, and the bar
 * is drawn at full width. Dismiss appears once the dock counts the status as ended.
 */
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

/**
 * The order here is the order of the buttons. The constant assertion keeps each first entry a
 * literal type, so that it can be used as a key of the offered controls.
 */
const CONTROL_NAMES = [
  ['pause', 'Pause'],
  ['resume', 'Resume'],
  ['stop', 'Stop'],
  ['cancel', 'Cancel'],
  ['retry', 'Try again'],
  ['navigate', 'Open'],
] as const;

/**
 * The status may come from either vocabulary, as the dock passes its own and the list passes that
 * of the process. Actions may be missing for a job that has none registered.
 */
interface ControlsProps {
  readonly status: DockStatus | ProcessStatus;
  readonly actions: ProcessActions | undefined;
}

/** The buttons of a job, in the dock and in the list. */
export function Controls({ status, actions }: ControlsProps) {
  // What may be done in a status is decided by offeredControls. The loop below only puts names to
  // it and skips each control that is not offered.
  const offered = offeredControls(status, actions);
  return CONTROL_NAMES.map(([control, name]) => {
    const run = offered[control];
    return run && <Control key={control} name={name} run={() => run()} />;
  });
}

/**
 * The handler calls run without the click event, so an action never receives it as an argument,
 * and drops whatever run returns, be it a promise or nothing.
 */
export function Control({ name, run }: { readonly name: string; readonly run: () => unknown }) {
  return (
    <Button variant="ghost" size="xs" onClick={() => void run()}>
      {name}
    </Button>
  );
}
