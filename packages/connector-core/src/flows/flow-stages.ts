/**
 * Keeps a model from dropping a state of a flow that still holds cards: it sends the whole list of states, and forgets one easily. To
 * remove one on purpose, it says where the cards go, after asking the person.
 */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf, LONGEST_STAGE_ID, stageIdSlug } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { recordsOf } from '../entities/entity-rows';
import { textOf } from '../record-values';
import { leaksInternalDetail } from '../results/internal-details';
import { ToolRefusal } from '../results/tool-refusal';

type FlowUpdate = ActionInput<'flows.update'>;
/**
 * One method is enough for the checks here, and they read but never write.
 */
type Crm = Pick<BackendEntities['crm'], 'stageCardCounts'>;

interface StageCount {
  readonly id: string;
  readonly name: string;
  readonly cardCount: number;
  readonly trashedCount: number;
}

/**
 * Throws a refusal or returns nothing, so it must be awaited before the update is sent; afterwards
 * the cards would have lost their state already.
 */
export async function requireStagesOfCards(crm: Crm, update: FlowUpdate): Promise<void> {
  // Comes before the return for missing stages. Otherwise moves sent without stages would be
  // passed over in silence instead of refused.
  checkStageMoves(update);
  const { id, stages, stageMoves = [] } = update;
  if (!stages) return;
  // Compares the ids that the backend will give, not just those that were sent. A state sent by
  // name alone counts as kept if its name leads to the id it has.
  const kept = new Set(stageIdsOf(stages));
  const counts = await stageCounts(crm, id);
  // Cards in the trash count too, since they still name their state. A state with 0 cards and 3 in
  // the trash, neither sent nor moved, is refused.
  const lost = counts.filter((stage) => {
    const isMoved = stageMoves.some(({ from }) => from === stage.id);
    return !kept.has(stage.id) && !isMoved && stage.cardCount + stage.trashedCount > 0;
  });
  if (lost.length === 0) return;
  const described = lost.map((stage) => `${labelOf(stage) ?? 'a state'} still has ${cardsOf(stage)}`).join('; ');
  const staying = counts.flatMap((stage) => (kept.has(stage.id) ? (labelOf(stage) ?? []) : []));
  throw new ToolRefusal(
    `This call would remove a state that still has cards: ${described}. ${HOW_TO_GO_ON}${
      staying.length > 0 ? ` The states that stay: ${staying.join(', ')}.` : ''
    } Nothing changed.`,
  );
}

const HOW_TO_GO_ON =
  'If the user did not ask to remove it, keep it by sending it in stages with its id. If they did, ask the user which state its cards should go to and call again with the same stages plus stageMoves [{ "from": "<id of the removed state>", "to": "<id of a state that stays>" }]. Do not choose for them. The corrected call has different input, so it is a new action. Use a new request_id for that call. Read the Flow for the ids of its states.';

/**
 * Brings the answer into one form: a count that is missing or not a number becomes 0. Where the
 * counts are made from the long list, trashedCount is 0 and cards in the trash do not hold a state
 * back.
 */
export async function stageCounts(crm: Crm, flowId: string): Promise<readonly StageCount[]> {
  const { stages } = fieldsOf(await crm.stageCardCounts(flowId));
  return recordsOf(stages).map(({ id, name, cardCount, trashedCount }) => ({
    id: textOf(id),
    name: textOf(name),
    cardCount: Number(cardCount) || 0,
    trashedCount: Number(trashedCount) || 0,
  }));
}

function checkStageMoves({ stages = [], stageMoves = [] }: FlowUpdate): void {
  if (stageMoves.length === 0) return;
  const kept = stageIdsOf(stages);
  // Also empty when stages were sent but none has a name.
  if (kept.length === 0) {
    throw new ToolRefusal(
      'stageMoves only works together with stages: send every state the Flow keeps, without the ones you remove. Nothing changed.',
    );
  }
  // A move must lead from a state that goes to one that stays. The first mismatch ends the check.
  for (const { from, to } of stageMoves) {
    if (kept.includes(from)) {
      throw new ToolRefusal(
        `State "${from}" is still in stages, so it is not removed and its cards stay. Leave it out of stages to remove it. Nothing changed.`,
      );
    }
    if (!kept.includes(to)) {
      throw new ToolRefusal(`State "${to}" is not in stages, so the cards cannot go there. Nothing changed.`);
    }
  }
}

/** The ids that the backend gives these states. One without a name is none, but takes its id from those behind it. */
function stageIdsOf(stages: readonly { readonly id?: string | undefined; readonly name: string }[]): string[] {
  const taken = new Set<string>();
  return stages.flatMap(({ id, name }, place) => {
    // Takes the given id, else one made from the name, else the place counted from 1: the third
    // state without either becomes stage_3.
    const base = (id?.trim() || stageIdSlug(name) || `stage_${place + 1}`).slice(0, LONGEST_STAGE_ID);
    let own = base;
    for (let number = 2; taken.has(own); number += 1) {
      const suffix = `_${number}`;
      // Two states that both come to "open" get "open" and "open_2". The base is shortened to make
      // room for the suffix, so that the id stays within the longest length allowed.
      own = `${base.slice(0, LONGEST_STAGE_ID - suffix.length)}${suffix}`;
    }
    // Done before the name is looked at, so that a state without one still uses up its id.
    taken.add(own);
    return name.trim() ? [own] : [];
  });
}

/** Undefined for a name that reads like a server's: the whole refusal would be kept back. */
function labelOf({ id, name }: StageCount): string | undefined {
  return leaksInternalDetail(`${name} ${id}`) ? undefined : `"${name}" (id ${id})`;
}

function cardsOf({ cardCount, trashedCount }: StageCount): string {
  const counted = (count: number) => `${count} ${count === 1 ? 'card' : 'cards'}`;
  // With 0 and 1 this reads "1 card in Trash", with 2 and 1 "2 cards and 1 more in Trash".
  if (cardCount === 0) return `${counted(trashedCount)} in Trash`;
  return trashedCount > 0 ? `${counted(cardCount)} and ${trashedCount} more in Trash` : counted(cardCount);
}

/** The id of the state that a model names by its id or its name. */
export function resolveStageReference(reference: string, stages: readonly Pick<StageCount, 'id' | 'name'>[]): string {
  // An exact id goes first, so a state whose name equals another one's id cannot take its place.
  if (stages.some(({ id }) => id === reference)) return reference;
  const keyOf = (name: string) => name.trim().toLocaleLowerCase();
  const named = stages.filter(({ name }) => keyOf(name) === keyOf(reference));
  const [stage] = named;
  // A name that several states share is refused like an unknown one. The list in the refusal gives
  // the ids, by which the next call can tell them apart.
  if (stage && named.length === 1) return stage.id;
  const all = stages.map(({ id, name }) => `${name} (${id})`).join(', ');
  throw new ToolRefusal(`The Flow has no state "${reference}". Its states are: ${all}.`);
}
