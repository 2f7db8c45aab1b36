/** A plain board: the stages of a flow side by side, with cards to move by mouse and by keys. */
import { type DragEvent, type KeyboardEvent, memo, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { Button } from '@/ui/Button';
import { useCrmStore } from '@/workspace/crm/crm-store';
import type { CrmFlow, CrmFlowStage, CrmLead } from '@/workspace/crm/flow-records';
import { columnsOf } from './columns';

interface BoardProps {
  readonly flow: CrmFlow;
  readonly openId: string | null;
  readonly onOpen: (cardId: string) => void;
}

type Cards = readonly CrmLead[];

const DRAGGED = 'application/x-flow-card';
const SHOWN_AT_FIRST = 50;

export function Board({ flow, openId, onOpen }: BoardProps) {
  const leads = useCrmStore((state) => state.leads);
  const columns = useMemo(() => columnsOf(flow, leads), [flow, leads]);
  const board = useRef<HTMLDivElement>(null);
  /** A card that is moved by keys keeps the focus in its new place. */
  const moved = useRef<string | null>(null);
  useLayoutEffect(() => {
    if (document.activeElement !== document.body || moved.current === null) return;
    board.current?.querySelector<HTMLElement>(`[data-card="${moved.current}"]`)?.focus();
  }, [columns]);

  const onKeyDown = (event: KeyboardEvent) => {
    const step = STEPS.get(event.key);
    const card = leads.find(({ id }) => id === cardAt(event.target));
    if (!step || !card) return;
    event.preventDefault();
    moved.current = card.id;
    const column = flow.stages.findIndex(({ id }) => id === card.stage);
    const stage = flow.stages[column + step.columns];
    if (step.rows !== 0) moveWithin(columns[column] ?? [], card, step.rows);
    else if (stage) move(card, stage.id);
  };

  return (
    <div className="board" ref={board} tabIndex={0} role="group" aria-label="Board" onKeyDown={onKeyDown}>
      {flow.stages.map((stage, column) => (
        <Column key={stage.id} stage={stage} cards={columns[column] ?? []} openId={openId} onOpen={onOpen} />
      ))}
    </div>
  );
}

/** The id of the card that something on the board belongs to. */
function cardAt(target: EventTarget): string | undefined {
  return target instanceof Element ? target.closest<HTMLElement>('[data-card]')?.dataset['card'] : undefined;
}

const STEPS = new Map([
  ['ArrowLeft', { columns: -1, rows: 0 }],
  ['ArrowRight', { columns: 1, rows: 0 }],
  ['ArrowUp', { columns: 0, rows: -1 }],
  ['ArrowDown', { columns: 0, rows: 1 }],
]);

function reorder(ids: readonly string[], card?: CrmLead, stage?: string): void {
  const move = card && stage && card.stage !== stage ? { leadId: card.id, flowId: card.flowId, stage } : undefined;
  // The store tells what fails.
  void useCrmStore
    .getState()
    .reorderLeads(ids, move)
    .catch(() => undefined);
}

function move(card: CrmLead, stage: string): void {
  if (card.stage !== stage) reorder([], card, stage);
}

function moveWithin(cards: Cards, card: CrmLead, rows: number): void {
  const ids = cards.map(({ id }) => id);
  const place = ids.indexOf(card.id) + rows;
  if (place < 0 || place >= ids.length) return;
  reorder(ids.filter((id) => id !== card.id).toSpliced(place, 0, card.id));
}

interface ColumnProps extends Omit<BoardProps, 'flow'> {
  readonly stage: CrmFlowStage;
  readonly cards: Cards;
}

function Column({ stage, cards, openId, onOpen }: ColumnProps) {
  const [shown, setShown] = useState(SHOWN_AT_FIRST);
  /** On a card: before it. Else the card only changes its stage. */
  const drop = (event: DragEvent) => {
    event.preventDefault();
    const dragged = useCrmStore.getState().leads.find(({ id }) => id === event.dataTransfer.getData(DRAGGED));
    const target = cardAt(event.target);
    if (!dragged || target === dragged.id) return;
    if (target === undefined) return move(dragged, stage.id);
    const ids = cards.map(({ id }) => id).filter((id) => id !== dragged.id);
    reorder(ids.toSpliced(ids.indexOf(target), 0, dragged.id), dragged, stage.id);
  };
  return (
    <section
      aria-label={stage.name}
      onDragOver={(event) => event.dataTransfer.types.includes(DRAGGED) && event.preventDefault()}
      onDrop={drop}
    >
      <h3>
        {stage.name} <small>{cards.length}</small>
      </h3>
      <ul aria-label={stage.name}>
        {cards.slice(0, shown).map((card) => (
          <Card key={card.id} card={card} isOpen={card.id === openId} onOpen={onOpen} />
        ))}
      </ul>
      {cards.length > shown && (
        <Button size="xs" variant="ghost" onClick={() => setShown(shown + 200)}>
          More
        </Button>
      )}
    </section>
  );
}

interface CardProps {
  readonly card: CrmLead;
  readonly isOpen: boolean;
  readonly onOpen: (cardId: string) => void;
}

const Card = memo(({ card: { id, name, company, tags }, isOpen, onOpen }: CardProps) => (
  <li>
    <button
      type="button"
      data-card={id}
      draggable
      aria-current={isOpen || undefined}
      onClick={() => onOpen(id)}
      onDragStart={({ dataTransfer }) => dataTransfer.setData(DRAGGED, id)}
    >
      {name}
      <small>{[company, ...tags].filter(Boolean).join(' · ')}</small>
    </button>
  </li>
));
