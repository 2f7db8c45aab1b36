/** An action as the stores of the workspace carry it out. */
import { textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import type { UndoNotice } from './undo-notices';

export interface DirectAction {
  readonly run: (input: UnknownRecord) => Promise<unknown>;
  /** Asked before the action runs, while what it is to bring back is still there. Gives the step that takes the action back. */
  readonly undo?: (input: UnknownRecord) => UndoStep | Promise<UndoStep>;
  /** What a person is offered for a few seconds after it. Asked before the action runs, too. */
  readonly notice?: (input: UnknownRecord) => Omit<UndoNotice, 'operation' | 'restore'> | null;
}

export type UndoStep = () => Promise<unknown>;
export type DirectActions = Readonly<Record<string, DirectAction>>;

type OnOne = (id: string) => Promise<unknown>;

/** The id of the thing; empty when the input names none, which the backend refuses. */
export const idOf = ({ id }: UnknownRecord): string => textOrNull(id) ?? '';

export const onOne = (run: OnOne): DirectAction => ({ run: (input) => run(idOf(input)) });

export const undoneBy = (run: OnOne, undo: OnOne): DirectAction => ({
  ...onOne(run),
  undo: (input) => () => undo(idOf(input)),
});
