/**
 * Flows and their cards, as an account keeps them. Each changed row gets a time of its own, because clients ask for what is newer
 * than the latest time that they know.
 */
import { stageIdSlug } from '@quenvarlis/api-client';
import { ConvexError } from 'convex/values';
import type { FlowFieldConfig } from '../../../../apps/desktop/src/workspace/crm/field-configs';
import type { CrmAutomationRule, StageSeed } from '../../../../apps/desktop/src/workspace/crm/flow-records';
import type { Database, Row, Table } from '../database';

interface Leaving {
  readonly archivedAt?: number | null;
  readonly deletedAt?: number | null;
  /** Deleted for good. The row stays, so that clients hear of it. */
  readonly isPurged?: boolean;
  readonly updatedAt?: number;
}

export interface Flow extends Leaving {
  readonly name: string;
  readonly stages: readonly (StageSeed & { readonly id: string })[];
  readonly fields?: readonly FlowFieldConfig[];
  readonly automations?: readonly CrmAutomationRule[];
  readonly flowType?: string;
  readonly presetId?: string;
  readonly timezone?: string;
  /** Where cards without a flow go; they may call it "default". */
  readonly isDefault?: boolean;
  readonly order: number;
  readonly createdAt: number;
  readonly creationRequestId?: string;
}

export interface Card extends Leaving {
  readonly userId: string;
  readonly name: string;
  readonly flowId: string;
  readonly stage: string;
  readonly company?: string;
  readonly phone?: string;
  readonly note?: string;
  readonly orderIndex?: number;
  readonly createdAt: number;
  /** The request that made it; sent again, it makes no second one. */
  readonly requestId?: string;
  readonly tags?: readonly string[];
  readonly cover?: string | null;
  readonly icon?: string | null;
  readonly customFields?: readonly { readonly key: string; readonly value: unknown }[];
  /** Notes have one, of which versions are kept. */
  readonly content?: undefined;
}

export interface Activity extends Leaving {
  readonly leadId: string;
  readonly summary: string;
  readonly status: 'planned' | 'done' | 'canceled';
  readonly createdAt: number;
  readonly dueAt?: number | null;
  readonly taskId?: string | null;
}

export interface CardEvent extends Leaving {
  readonly leadId: string;
  readonly eventType: string;
  readonly note: string;
  readonly payload?: object;
  readonly createdAt: number;
}

export const flowsOf = (db: Database) => timedTable<Flow>(db, 'crmFlows');
export const cardsOf = (db: Database) => timedTable<Card>(db, 'crmCards');
export const activitiesOf = (db: Database) => timedTable<Activity>(db, 'crmActivities');
export const eventsOf = (db: Database) => timedTable<CardEvent>(db, 'crmEvents');

/** Cards carry tags by their names. */
export interface TagChange extends Leaving {
  readonly kind: 'rename' | 'merge' | 'delete';
  readonly from: string;
  readonly to?: string;
}

export const tagChangesOf = (db: Database) => timedTable<TagChange>(db, 'tagChanges');

const latestTimes = new WeakMap<Database, number>();

function timedTable<Fields extends Leaving>(db: Database, name: string): Table<Fields> {
  const table = db.table<Fields>(name);
  const ownTime = (row: Row<Fields>) => {
    const time = Math.max(row.updatedAt, latestTimeOf(db) + 1);
    latestTimes.set(db, time);
    return time;
  };
  return {
    ...table,
    insert(fields) {
      const row = table.insert(fields);
      const time = ownTime(row);
      return table.patch(row._id, { updatedAt: time, _creationTime: time } as unknown as Partial<Fields>);
    },
    patch: (id, changes) =>
      table.patch(id, { updatedAt: ownTime(table.patch(id, changes)) } as unknown as Partial<Fields>),
  };
}

export function latestTimeOf(db: Database): number {
  return latestTimes.get(db) ?? 0;
}

export function isLive({ archivedAt, deletedAt, isPurged }: Leaving): boolean {
  return !archivedAt && !deletedAt && !isPurged;
}

/** A card of an archived flow is in no list, and back with the flow. */
export function isShownCard(db: Database, card: Row<Card>): boolean {
  const flow = flowOfCard(db, card);
  return isLive(card) && flow !== undefined && isLive(flow);
}

export function flowOfCard(db: Database, { flowId }: Pick<Card, 'flowId'>): Row<Flow> | undefined {
  return flowsOf(db).get(flowId) ?? (flowId === 'default' ? defaultFlow(db) : undefined);
}

function defaultFlow(db: Database): Row<Flow> | undefined {
  const live = flowsOf(db).all().filter(isLive);
  return live.find(({ isDefault }) => isDefault) ?? live[0];
}

export function liveFlow(db: Database, id: string): Row<Flow> {
  const flow = flowOfCard(db, { flowId: id });
  if (!flow || !isLive(flow)) throw new ConvexError({ code: 'CRM_TARGET_FLOW_MISSING' });
  return flow;
}

export function findCard(db: Database, id: string): Row<Card> | undefined {
  const card = cardsOf(db).get(id);
  return card?.isPurged ? undefined : card;
}

export function cardOf(db: Database, id: string): Row<Card> {
  const card = findCard(db, id);
  if (!card) throw new Error('Flow card not found');
  return card;
}

export function addEvent(db: Database, leadId: string, eventType: string, note = '', payload: object = {}) {
  return eventsOf(db).insert({ leadId, eventType, note, payload, createdAt: latestTimeOf(db) });
}

/** Stages without an id are called after their names. */
export function withStageIds(stages: readonly (StageSeed & { readonly id?: string })[]): Flow['stages'] {
  const used = new Set(stages.map(({ id }) => id));
  return stages.map((stage) => {
    if (stage.id) return { ...stage, id: stage.id };
    const slug = stageIdSlug(stage.name) || 'stage';
    let id = slug;
    for (let number = 2; used.has(id); number += 1) id = `${slug}_${number}`;
    used.add(id);
    return { ...stage, id };
  });
}
