/** Flows and their cards, as all features handle them. Dates are ISO texts. */
import type {
  CrmActionType,
  CrmActivityType,
  CrmCardEventType,
  CrmCountry,
  CrmCurrency,
  CrmFlowType,
  CrmTriggerType,
} from './crm-constants';
import type { CustomFieldValue, FlowFieldConfig } from './field-configs';
import type { UnknownRecord } from '@/domain/unknown-value';

/**
 * How a stage ends a card's way, apart from its name: the sales preset has 'Cerrado' as won and
 * 'Perdido' as lost, with the stages before them open.
 */
export type StageKind = 'open' | 'won' | 'lost';
export type CrmTrackingStatus = 'active' | 'paused' | 'completed';

/** A stage that doesn't exist yet. */
export interface StageSeed {
  readonly name: string;
  /**
   * Taken as 'open' by createFlowParamsFromPreset when absent. A stored stage must have one.
   */
  readonly kind?: StageKind;
  readonly probability?: number;
  readonly color?: string;
  readonly wipLimit?: number | null;
}

/**
 * A stage as it exists in a flow. Cards point to it by id, so the name can be shown and changed
 * apart from that link.
 */
export interface CrmFlowStage {
  /** Of small letters, digits and underscores. */
  readonly id: string;
  readonly name: string;
  /** In percent. */
  readonly probability?: number;
  readonly kind: StageKind;
  /** A style, by its place in the flow. */
  readonly tone: string;
  readonly color?: string;
  /** The most cards that it should hold; null for any number. */
  readonly wipLimit?: number | null;
}

/**
 * The target is a plain number whose meaning depends on the measure, so the two must be read
 * together.
 */
export interface CrmGoal {
  readonly measure: 'percent' | 'count' | 'amount';
  readonly target: number;
  readonly deadline: string | null;
  readonly source: 'milestones';
  readonly period?: 'monthly' | 'quarterly' | 'annual';
  readonly targetAmount?: number;
  readonly showInMetrics?: boolean;
}

/**
 * Only the type is certain. The declaration doesn't tie the other properties to a type, so code
 * that needs one, such as threshold, must check that it is there.
 */
export interface CrmAutomationTrigger {
  readonly type: CrmTriggerType;
  readonly stageIds?: readonly string[];
  readonly fieldKey?: string;
  readonly threshold?: number;
  readonly offsetDays?: number;
  readonly days?: number;
}

/**
 * As with triggers, the type alone is required, and each value that an action needs must be
 * checked before use.
 */
export interface CrmAutomationAction {
  readonly type: CrmActionType;
  readonly stageId?: string;
  readonly title?: string;
  readonly dueDays?: number;
  readonly fieldKey?: string;
  readonly targetFlowId?: string;
}

/**
 * Holds each rule twice: as texts in when and then, and as data in trigger and action. Changing
 * one doesn't change the other.
 */
export interface CrmAutomationRule {
  readonly id: string;
  readonly name: string;
  /** For people. */
  readonly when: string;
  readonly then: string;
  readonly enabled: boolean;
  /**
   * Separate from enabled, and the types don't keep the two in step; code that changes one has to
   * consider the other.
   */
  readonly status: 'active' | 'disabled' | 'needs_setup';
  readonly setupReason?: string;
  readonly trigger: CrmAutomationTrigger;
  readonly action: CrmAutomationAction;
  readonly source: 'preset' | 'custom';
  readonly sourcePreset: string;
  readonly catalogVersion?: number;
  readonly version: number;
}

export interface CrmFlow {
  readonly id: string;
  readonly name: string;
  readonly stages: readonly CrmFlowStage[];
  /**
   * Names the request that made the flow. The import of old local data sends 'local-shop' for a
   * flow with the id 'shop'.
   */
  readonly creationRequestId?: string;
  readonly trackingStatus: CrmTrackingStatus;
  readonly followUpMode: 'ongoing' | 'finite' | 'recurring';
  readonly flowType: CrmFlowType;
  /**
   * Any text, or absent on old flows. Pass the flow to resolveFlowPresetId before deciding
   * anything by it.
   */
  readonly presetId?: string;
  readonly fields: readonly FlowFieldConfig[];
  readonly currency?: CrmCurrency;
  readonly currencySymbolPosition: 'before' | 'after';
  readonly defaultView: 'pipeline' | 'records' | 'agenda' | 'insights';
  readonly goalConfig?: CrmGoal;
  readonly timezone?: string;
  readonly automations: readonly CrmAutomationRule[];
  readonly automationPolicy?: 'explicit';
  /**
   * Together with the type 'cierre' and no recognised preset, this makes a flow a sales pipeline.
   */
  readonly isDefault: boolean;
  readonly order: number;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly deletedAt: string | null;
}

/** A card of a flow: a client, a deal, a case. */
export interface CrmLead {
  readonly id: string;
  readonly requestId?: string;
  readonly userId: string;
  /**
   * The flow may be an archived one, so a search in the live flows alone can fail to find it.
   */
  readonly flowId: string;
  readonly name: string;
  readonly company: string;
  readonly trackingStatus: CrmTrackingStatus;
  readonly nextStepTaskId: string | null;
  readonly cycleCount: number;
  readonly phone: string;
  readonly country: CrmCountry;
  readonly email: string;
  readonly address: string;
  readonly note: string;
  /**
   * The id of a stage in the card's flow, not its name: 'almost_done' for a stage called "Almost
   * done".
   */
  readonly stage: string;
  readonly generatedAt: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
  /**
   * Required on each card, also on plain boards, whose form input goes without it.
   */
  readonly expectedRevenue: number;
  readonly currency: CrmCurrency;
  readonly revenueKind: 'one_time' | 'recurring';
  readonly billingCadence: 'weekly' | 'biweekly' | 'monthly' | 'quarterly' | 'annual';
  /** In percent; null where the person wants none, and absent where nobody said. */
  readonly probability?: number | null;
  /** Empty for none. */
  readonly expectedCloseDate: string;
  readonly tags: readonly string[];
  readonly source: string;
  readonly origin: string;
  readonly lastActivityAt: string | null;
  readonly nextActivityId: string | null;
  readonly lostReason: string;
  readonly orderIndex: number;
  readonly customFields: readonly CustomFieldValue[];
  readonly cover: string | null;
  readonly icon: string | null;
  readonly archivedAt: string | null;
  /**
   * Cards in the live list can carry a date here. Code that lists or opens them has to filter by
   * it, as the link list does.
   */
  readonly deletedAt: string | null;
}

export interface CrmActivity {
  readonly id: string;
  readonly leadId: string;
  readonly type: CrmActivityType;
  readonly summary: string;
  readonly note: string;
  /** Empty where the task of the activity says it. */
  readonly dueAt: string;
  readonly status: 'planned' | 'done' | 'canceled';
  readonly completedAt: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
  /**
   * Null for an activity without a task, whose date can then only come from dueAt.
   */
  readonly taskId: string | null;
  readonly meetingMode: 'in_person' | 'virtual' | null;
  readonly deletedAt: string | null;
}

/** Something that happened to a card. */
export interface CrmCardEvent {
  readonly id: string;
  readonly leadId: string;
  readonly type: CrmCardEventType;
  readonly note: string;
  /**
   * Its values have unknown types and must be narrowed before use.
   */
  readonly payload: UnknownRecord;
  /**
   * Apart from createdAt, so an event can be recorded later than it happened.
   */
  readonly occurredAt: string;
  readonly createdAt: string;
  readonly deletedAt: string | null;
}
