/** A plain board: the stages of a flow side by side, with cards to move by mouse and by keys. */
import { type DragEvent, type KeyboardEvent, useMemo, useRef, useState } from 'react';
import { Button } from '@/ui/Button';
import { useCrmStore } from '@/workspace/crm/crm-store';
import type { CrmFlow, CrmFlowStage, CrmLead } from '@/workspace/crm/flow-records';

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
  /** A card that is moved by keys keeps the focus in its new place. */
  const focused = useRef<string | null>(null);

  const onKeyDown = (event: KeyboardEvent, card: CrmLead, column: number) => {
    const step = STEPS.get(event.key);
    if (!step) return;
    event.preventDefault();
    focused.current = card.id;
    const stage = flow.stages[column + step.columns];
    if (step.columns !== 0) return stage && move(card, stage.id);
    return moveWithin(columns[column] ?? [], card, step.rows);
  };

  return (
    <div className="board">
      {flow.stages.map((stage, column) => (
        <Column key={stage.id} stage={stage} cards={columns[column] ?? []}>
          {(card) => (
            <Card
              key={card.id}
              card={card}
              isOpen={card.id === openId}
              takesFocus={card.id === focused.current}
              onOpen={onOpen}
              onKeyDown={(event) => onKeyDown(event, card, column)}
            />
          )}
        </Column>
      ))}
    </div>
  );
}

const STEPS = new Map([
  ['ArrowLeft', { columns: -1, rows: 0 }],
  ['ArrowRight', { columns: 1, rows: 0 }],
  ['ArrowUp', { columns: 0, rows: -1 }],
  ['ArrowDown', { columns: 0, rows: 1 }],
]);

function columnsOf({ id, stages }: CrmFlow, leads: Cards): readonly Cards[] {
  const byStage = new Map<string, CrmLead[]>(stages.map((stage) => [stage.id, []]));
  for (const lead of leads) if (lead.flowId === id) byStage.get(lead.stage)?.push(lead);
  return [...byStage.values()].map((cards) => cards.toSorted((a, b) => a.orderIndex - b.orderIndex));
}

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

interface ColumnProps {
  readonly stage: CrmFlowStage;
  readonly cards: Cards;
  readonly children: (card: CrmLead) => React.ReactNode;
}

function Column({ stage, cards, children }: ColumnProps) {
  const [shown, setShown] = useState(SHOWN_AT_FIRST);
  /** On a card: before it. Else the card only changes its stage. */
  const drop = (event: DragEvent) => {
    event.preventDefault();
    const dragged = useCrmStore.getState().leads.find(({ id }) => id === event.dataTransfer.getData(DRAGGED));
    const target = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-card]') : null;
    if (!dragged || target?.dataset['card'] === dragged.id) return;
    if (!target) return move(dragged, stage.id);
    const ids = cards.map(({ id }) => id).filter((id) => id !== dragged.id);
    reorder(ids.toSpliced(ids.indexOf(target.dataset['card'] ?? ''), 0, dragged.id), dragged, stage.id);
  };
  return (
    <section
      aria-label={stage.name}
      onDragOver={(event) => event.dataTransfer.types.includes(DRAGGED) && event.preventDefault()}
      onDrop={drop}
    >
      <h4>
        {stage.name} <small>{cards.length}</small>
      </h4>
      <ul aria-label={stage.name}>{cards.slice(0, shown).map(children)}</ul>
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
  readonly takesFocus: boolean;
  readonly onOpen: (cardId: string) => void;
  readonly onKeyDown: (event: KeyboardEvent) => void;
}

function Card({ card, isOpen, takesFocus, onOpen, onKeyDown }: CardProps) {
  const { id, name, company, tags } = card;
  return (
    <li>
      <button
        type="button"
        autoFocus={takesFocus}
        data-card={id}
        draggable
        aria-current={isOpen || undefined}
        onClick={() => onOpen(id)}
        onKeyDown={onKeyDown}
        onDragStart={({ dataTransfer }) => dataTransfer.setData(DRAGGED, id)}
      >
        {name}
        <small>{[company, ...tags].filter(Boolean).join(' · ')}</small>
      </button>
    </li>
  );
}
