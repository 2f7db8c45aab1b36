/**
 * What a person can do with work in progress. It stands once, in the processes store, by the id of the process: the dock, the queue,
 * the lists of work and the block in a note offer what they find there.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { ProcessStatus } from '@/domain/processes/process-record';

export type Control = () => unknown;

/** They live as long as the page and are never stored. */
export interface ProcessActions {
  readonly pause?: Control;
  readonly resume?: Control;
  readonly stop?: Control;
  readonly cancel?: Control;
  /** Tries again after a failure. */
  readonly retry?: Control;
  /** The same for work that needs the editor in which it is pressed. Other screens don't offer it. */
  readonly retryInNote?: (editor: EditorView) => unknown;
  /** Forgets what failed work has kept for another try. */
  readonly dismiss?: Control;
  /** Opens what the work is about, or its result. */
  readonly navigate?: Control;
  readonly canPause?: boolean;
  readonly canResume?: boolean;
  readonly canStop?: boolean;
  readonly canCancel?: boolean;
}

export type ActionsById = ReadonlyMap<string, ProcessActions>;

type OfferedControls = Pick<ProcessActions, 'pause' | 'resume' | 'stop' | 'cancel' | 'retry' | 'navigate'>;

/** The buttons that make sense while the work is in this state. Every screen that shows work asks here. */
export function offeredControls(
  status: ProcessStatus | 'starting' | 'finishing',
  actions: ProcessActions = {},
): OfferedControls {
  const { pause, resume, stop, cancel, retry, navigate } = actions;
  const { canPause, canResume, canStop, canCancel } = controlFlags(actions);
  const hasEnded = status === 'completed' || status === 'failed' || status === 'canceled';
  return {
    pause: status === 'running' && canPause ? pause : undefined,
    resume: status === 'paused' && canResume ? resume : undefined,
    stop: !hasEnded && canStop ? stop : undefined,
    cancel: !hasEnded && canCancel ? cancel : undefined,
    retry: status === 'failed' ? retry : undefined,
    navigate,
  };
}

/** A control is offered where there is one, unless its flag says otherwise. */
export function controlFlags(actions: ProcessActions) {
  const { pause, resume, stop, cancel } = actions;
  return {
    canPause: actions.canPause ?? Boolean(pause),
    canResume: actions.canResume ?? Boolean(resume),
    canStop: actions.canStop ?? Boolean(stop),
    canCancel: actions.canCancel ?? Boolean(cancel),
  };
}

/** Parts the controls that a record names from all else that it says. */
export function splitActions<Fields extends ProcessActions>(fields: Fields) {
  const { pause, resume, stop, cancel, retry, retryInNote, dismiss, navigate, ...others } = fields;
  const { canPause, canResume, canStop, canCancel, ...rest } = others;
  const controls = { pause, resume, stop, cancel, retry, retryInNote, dismiss, navigate };
  return { actions: withoutGaps({ ...controls, canPause, canResume, canStop, canCancel }), rest };
}

/** Lays controls over those that a process has; one that is undefined is taken away. The same map comes back when none are given. */
export function withActions(known: ActionsById, id: string, actions: ProcessActions): ActionsById {
  if (Object.keys(actions).length === 0) return known;
  const own = withoutGaps({ ...known.get(id), ...actions });
  return Object.keys(own).length > 0 || known.has(id) ? new Map(known).set(id, own) : known;
}

/**
 * The actions left after work has ended: the way to its result, and another try. Gives the same record when it holds no
 * others.
 */
export function actionsAfterEnd(actions: ProcessActions): ProcessActions {
  const { retry, retryInNote, dismiss, navigate, ...live } = actions;
  return Object.keys(live).length === 0 ? actions : withoutGaps({ retry, retryInNote, dismiss, navigate });
}

function withoutGaps(actions: ProcessActions): ProcessActions {
  return Object.fromEntries(Object.entries(actions).filter(([, action]) => action != null));
}
