/**
 * The changes that wait for the person, as cards:
 *
 *   waiting ── Decline ──▶ declined
 *      ├────── Accept ───▶ accepted ──▶ done, failed, or waiting again when the answer was lost: a repeat does nothing twice
 *      └─ turn stopped ──▶ still waiting, for itself
 */
import { create } from 'zustand';
import { executeAssistantActions } from '@/assistant/approval/action-executor';
import { registryDecisionFacts, requiresExplicitAccept } from '@/assistant/approval/approval';
import { NOT_VERIFIED_CODE } from '@/assistant/calls/unverified-write';
import type { AgentStep, ApprovalPrompt, ProposedAction, TurnFacts, WriteInverse } from '@/assistant/calls/agent-types';
import { registerAccountSteps } from '@/foundation/account/account-session';

type Decision = 'approve' | 'decline';

export interface Card {
  readonly id: string;
  readonly proposal: ProposedAction;
  readonly state: 'waiting' | 'accepted' | 'done' | 'failed' | 'declined';
  /** Of the turn that waits for it. */
  readonly answer?: ((decision: Decision) => void) | undefined;
  /** The turn goes on once all of these are decided. */
  readonly together?: readonly ProposedAction[];
  /** Why it wasn't done, or perhaps wasn't. */
  readonly message?: string | undefined;
  readonly inverse?: WriteInverse | undefined;
}

export const useCards = create(() => ({ cards: [] as readonly Card[] }));

const turnIds = new WeakMap<AbortSignal, string>();

/** Engines, and some services, count their calls anew in each turn, so it takes both to name a change. `turn` is its signal. */
export function cardIdOf(turn: AbortSignal, callId: string): string {
  const turnId = turnIds.get(turn) ?? crypto.randomUUID();
  turnIds.set(turn, turnId);
  return `${turnId} ${callId}`;
}

const cardOf = (id: string) => useCards.getState().cards.find((card) => card.id === id);

function change(id: string, changes: Partial<Card>): void {
  const { cards } = useCards.getState();
  useCards.setState({ cards: cards.map((card) => (card.id === id ? { ...card, ...changes } : card)) });
}

export function showCard(turn: AbortSignal, proposal: ProposedAction, asked?: Pick<Card, 'answer' | 'together'>): void {
  const id = cardIdOf(turn, proposal.turnCallId ?? crypto.randomUUID());
  useCards.setState(({ cards }) => ({ cards: [...cards, { id, proposal, state: 'waiting', ...asked }] }));
}

/** Answers once the person has said something to each. */
export const askOnCards: ApprovalPrompt = (signal, proposals) => {
  const answers = proposals.map(
    (proposal) => new Promise<Decision>((answer) => showCard(signal, proposal, { answer, together: proposals })),
  );
  const leave = () => {
    for (const { id, state, proposal } of useCards.getState().cards) {
      const isLeft = proposals.includes(proposal) && (state === 'waiting' || state === 'accepted');
      if (isLeft) change(id, { state: 'waiting', answer: undefined });
    }
  };
  signal.addEventListener('abort', leave, { once: true });
  return Promise.all(answers);
};

/** Shows on its card how a change went for which a turn was waiting. */
export function tellCards(turn: AbortSignal, step: AgentStep): void {
  if (step.type !== 'action_decided' || step.phase === 'denied') return;
  const { callId, phase, code, facts, message } = step;
  const id = cardIdOf(turn, callId);
  if (phase === 'ok') finish(id, facts);
  else fail(id, message, code === NOT_VERIFIED_CODE);
}

function finish(id: string, facts: TurnFacts | undefined): void {
  change(id, { state: 'done', message: undefined, inverse: facts?.undo });
}

function fail(id: string, message: string | undefined, mayBeDone: boolean): void {
  change(id, { state: mayBeDone ? 'waiting' : 'failed', message, answer: undefined });
}

export function decline(id: string): void {
  const card = cardOf(id);
  if (card?.state !== 'waiting') return;
  change(id, { state: 'declined', answer: undefined });
  card.answer?.('decline');
}

export async function accept(...ids: readonly string[]): Promise<void> {
  const cards = ids.flatMap((id) => cardOf(id) ?? []).filter(isAcceptable);
  for (const { id } of cards) change(id, { state: 'accepted' });
  for (const { answer } of cards) answer?.('approve');
  const alone = cards.filter(({ answer }) => !answer);
  const { failures, results } = await executeAssistantActions(alone.map(({ proposal }) => proposal));
  for (const { id, proposal } of alone) {
    const failure = failures.find(({ action }) => action === proposal);
    const result = results.find(({ action }) => action === proposal);
    if (failure) fail(id, failure.message, failure.unverified !== undefined);
    else finish(id, result && registryDecisionFacts(proposal, result));
  }
}

export function isAcceptable({ state, proposal }: Card): boolean {
  return state === 'waiting' && proposal.previewSufficient;
}

/** Whether it was accepted, and the turn first wants to hear about the others. */
export function isHeldUp({ state, together = [] }: Card, cards: readonly Card[]): boolean {
  return state === 'accepted' && cards.some((card) => card.state === 'waiting' && together.includes(card.proposal));
}

/** Whether it may be accepted together with others. */
export function isAcceptableWithOthers(card: Card): boolean {
  return isAcceptable(card) && !requiresExplicitAccept(card.proposal);
}

registerAccountSteps({ reset: () => useCards.setState({ cards: [] }) });
