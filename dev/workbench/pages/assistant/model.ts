/** Runs actions as the assistant's turn would, and keeps what came of them while other pages are open. */
import { create } from 'zustand';
import { newAssistantTurnId } from '@/assistant/actions/content-origin';
import {
  type AssistantActionResult,
  findAssistantRegistryAction,
  retryAssistantRegistryReconcile,
  runAssistantRegistryAction,
} from '@/assistant/actions/registry-runtime';
import { buildWriteInverse } from '@/assistant/actions/write-inverse';
import { receiptFromPayload, writeOutcomeText, writeReceiptConfirms } from '@/assistant/actions/write-outcome';
import type { WriteInverse } from '@/assistant/turn/agent-types';
import { createTurnReads } from '@/assistant/turn/turn-reads';
import { parseRecord, type UnknownRecord } from '@/domain/unknown-value';
import { takeBack } from './take-back';

interface Run {
  readonly id: string;
  readonly actionId: string;
  readonly input: UnknownRecord;
  /** What the model reads; null while the action runs. */
  readonly text: string | null;
  readonly result?: AssistantActionResult;
  readonly inverse?: WriteInverse | null;
}

const newTurn = () => ({ aiTurnId: newAssistantTurnId(), reads: createTurnReads() });

export const useModel = create(() => ({
  actionId: 'notes.list',
  input: '{}',
  turn: newTurn(),
  /** The latest first. */
  runs: [] as readonly Run[],
}));

const model = useModel.getState;

/** It has read nothing yet. */
export function beginTurn(): void {
  useModel.setState({ turn: newTurn() });
}

export async function runWritten(): Promise<void> {
  const { actionId, input: written, turn } = model();
  const input = parseRecord(written);
  const run = { id: crypto.randomUUID(), actionId, input: input ?? {} };
  await follow(run, async () => {
    if (!input) throw new Error('The input is no JSON object.');
    return runAssistantRegistryAction(actionId, input, turn);
  });
}

export async function showAgain({ result, ...run }: Run): Promise<void> {
  await follow(run, () => retryAssistantRegistryReconcile(run.actionId, run.input, result));
}

export async function undo({ actionId, inverse }: Run): Promise<void> {
  if (!inverse) return;
  const run = { id: crypto.randomUUID(), actionId: inverse.a, input: { id: inverse.id, undoes: actionId } };
  await follow(run, () => takeBack(inverse));
}

async function follow(run: Omit<Run, 'text'>, work: () => Promise<AssistantActionResult>): Promise<void> {
  const show = (more: Pick<Run, 'text' | 'result' | 'inverse'>) => {
    const others = model().runs.filter(({ id }) => id !== run.id);
    useModel.setState({ runs: [{ ...run, ...more }, ...others] });
  };
  show({ text: null });
  try {
    const result = await work();
    show({ text: modelText(run.actionId, result), result, inverse: inverseOf(run, result) });
  } catch (failure) {
    show({ text: failure instanceof Error ? failure.message : String(failure) });
  }
}

function modelText(actionId: string, { content, structuredContent, isError }: AssistantActionResult): string {
  const payloadText = content.map(({ text }) => text).join('\n');
  const action = findAssistantRegistryAction(actionId);
  return action && !isError ? writeOutcomeText({ ...action, actionId, payloadText, structuredContent }) : payloadText;
}

function inverseOf({ actionId, input }: Omit<Run, 'text'>, result: AssistantActionResult): WriteInverse | null {
  const { structuredContent, undoBefore: before } = result;
  const verified = writeReceiptConfirms(receiptFromPayload('', structuredContent));
  return buildWriteInverse({ actionId, input, before, row: structuredContent?.['data'], verified });
}
