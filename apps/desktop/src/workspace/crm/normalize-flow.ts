/** Makes a whole flow out of whatever is stored of one: it always has stages and fields, and its rules are complete. */
import { stageIdSlug } from '@quenvarlis/api-client';
import { fieldsOf, finiteNumber, isRecord, oneOf, trimmedText } from '@/domain/unknown-value';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { CRM_ACTION_TYPES, CRM_CURRENCIES, CRM_FLOW_TYPES, CRM_TRIGGER_TYPES, DEFAULT_FLOW_ID } from './crm-constants';
import { type FlowFieldConfig, normalizeFieldConfigs } from './field-configs';
import { asFlowPresetId, defaultFieldsForPreset, flowPresetMeta, resolveFlowPresetId } from './flow-preset';
import type {
  CrmAutomationAction,
  CrmAutomationRule,
  CrmAutomationTrigger,
  CrmFlow,
  CrmFlowStage,
  CrmGoal,
  StageKind,
  StageSeed,
} from './flow-records';
import { trackingStatusOf } from './normalize-card';
import { isoDateOrNull, nonBlankText, percentFrom, positiveNumber, textOrUndefined } from './primitives';
import { isValidTimeZone } from './time-zone';

export function normalizeCrmFlow(raw: unknown): CrmFlow | null {
  const flow = fieldsOf(raw);
  const [id, name] = [trimmedText(flow['id']), trimmedText(flow['name'])];
  if (!isRecord(raw) || id === '' || name === '') return null;

  const isDefault = flow['isDefault'] === true || id === DEFAULT_FLOW_ID;
  const flowType = oneOf(CRM_FLOW_TYPES, flow['flowType'], 'cierre');
  const presetId = asFlowPresetId(trimmedText(flow['presetId'])) ?? undefined;
  const preset = flowPresetMeta(resolveFlowPresetId({ id, isDefault, flowType, ...(presetId && { presetId }) }));
  const createdAt = trimmedText(flow['createdAt']) || new Date().toISOString();
  const { creationRequestId, automationPolicy, timezone, goalConfig, stages } = flow;
  return {
    id,
    name,
    stages: stagesOf(stages, isDefault, preset.stages),
    ...(typeof creationRequestId === 'string' && { creationRequestId }),
    trackingStatus: trackingStatusOf(flow['trackingStatus']),
    followUpMode: oneOf(['ongoing', 'finite', 'recurring'], flow['followUpMode'], 'ongoing'),
    flowType,
    ...(presetId && { presetId }),
    fields: fieldsOfFlow(flow['fields'], preset.id),
    ...withoutUndefined({ currency: CRM_CURRENCIES.find((code) => code === flow['currency']) }),
    currencySymbolPosition: oneOf(['before', 'after'], flow['currencySymbolPosition'], 'before'),
    defaultView: oneOf(['pipeline', 'records', 'agenda', 'insights'], flow['defaultView'], 'pipeline'),
    ...withoutUndefined({ goalConfig: normalizeCrmGoal(goalConfig) }),
    ...(isValidTimeZone(timezone) && { timezone }),
    automations: normalizeCrmAutomationRules(flow['automations']),
    ...(automationPolicy === 'explicit' && { automationPolicy }),
    isDefault,
    // Flows that nobody has put in order come last.
    order: finiteNumber(flow['order']) ?? (isDefault ? 0 : Number.MAX_SAFE_INTEGER),
    createdAt,
    updatedAt: trimmedText(flow['updatedAt']) || createdAt,
    deletedAt: isoDateOrNull(flow['deletedAt']),
  };
}

/** A field that the preset brings belongs to it, whoever stored it. */
function fieldsOfFlow(value: unknown, presetId: string): FlowFieldConfig[] {
  const preset = new Map(defaultFieldsForPreset(presetId).map((field) => [field.key, field]));
  const fields = normalizeFieldConfigs(value).map((field): FlowFieldConfig => {
    const known = preset.get(field.key);
    if (!known || field.system) return field;
    const { custom: _, ...own } = field;
    const options = own.options?.length ? own.options : known.options;
    return {
      ...own,
      system: true,
      ...withoutUndefined({ label: own.label ?? known.label, type: own.type ?? known.type }),
      ...(options?.length && { options }),
    };
  });
  return fields.length > 0 ? fields : [...preset.values()];
}

export function compareFlowsByOrder(a: CrmFlow, b: CrmFlow): number {
  return a.order - b.order || (a.createdAt < b.createdAt ? -1 : a.createdAt > b.createdAt ? 1 : 0);
}

// Stages

const TONES = [
  'border-t-primary/70',
  'border-t-primary/60',
  'border-t-primary/50',
  'border-t-muted/70',
  'border-t-muted/60',
  'border-t-edge',
] as const;

export function stageTone(index: number): string {
  return TONES[index % TONES.length] ?? TONES[0];
}

const DEFAULT_STAGES: readonly Omit<CrmFlowStage, 'tone'>[] = [
  { id: 'lead', name: 'Lead', kind: 'open' },
  { id: 'contacted', name: 'Contactado', kind: 'open' },
  { id: 'proposal', name: 'Propuesta', kind: 'open' },
  { id: 'won', name: 'Ganado', kind: 'won' },
  { id: 'contracted', name: 'Contratado', kind: 'won' },
  { id: 'lost', name: 'Perdido', kind: 'lost' },
];

/** The flow of cards that an older version kept on this device without one. */
export const DEFAULT_CRM_FLOW: CrmFlow = {
  id: DEFAULT_FLOW_ID,
  name: 'Default flow',
  stages: DEFAULT_STAGES.map((stage, index) => ({ ...stage, tone: stageTone(index) })),
  trackingStatus: 'active',
  followUpMode: 'ongoing',
  flowType: 'cierre',
  fields: [],
  currency: 'MXN',
  currencySymbolPosition: 'before',
  defaultView: 'pipeline',
  automations: [],
  isDefault: true,
  order: 0,
  createdAt: '2026-05-31T00:00:00.000Z',
  updatedAt: '2026-05-31T00:00:00.000Z',
  deletedAt: null,
};

function stagesOf(value: unknown, isDefault: boolean, preset: readonly StageSeed[]): readonly CrmFlowStage[] {
  const stored = Array.isArray(value) ? value : [];
  const stages = stored.flatMap((stage: unknown, index) => normalizeCrmFlowStage(stage, index) ?? []);
  if (stages.length > 0) return stages;
  return isDefault ? DEFAULT_CRM_FLOW.stages : preset.map(presetStageToFlowStage);
}

export function normalizeCrmFlowStage(raw: unknown, index: number): CrmFlowStage | null {
  if (!isRecord(raw)) return null;
  const { id: storedId, kind, probability, tone, color, wipLimit } = raw;
  const name = trimmedText(raw['name']);
  const id = stageIdSlug(storedId || name || `stage-${index + 1}`);
  if (id === '') return null;
  const limit = positiveNumber(wipLimit);
  return {
    id,
    name: name || id,
    ...withoutUndefined({ probability: percentFrom(probability) }),
    kind: inferStageKind(kind, name),
    tone: textOrUndefined(tone) ?? stageTone(index),
    ...withoutUndefined({ color: textOrUndefined(color) }),
    ...(wipLimit === null ? { wipLimit } : limit !== undefined && { wipLimit: Math.floor(limit) }),
  };
}

export function presetStageToFlowStage(stage: StageSeed, index: number): CrmFlowStage {
  const { name, kind, probability, color, wipLimit } = stage;
  return {
    id: stageIdSlug(name) || `stage-${index + 1}`,
    name,
    ...withoutUndefined({ probability: percentFrom(probability) }),
    kind: kind ?? inferStageKind(undefined, name),
    tone: stageTone(index),
    ...withoutUndefined({ color: textOrUndefined(color), wipLimit }),
  };
}

const LOST_WORDS = /lost|perdid|rechaz|(?<!\p{L})no /u;
const WON_WORDS = /won|ganad|contrat|cerrad/;

/** How a card ends in a stage; older ones tell by their name alone. */
export function inferStageKind(kind: unknown, name: string): StageKind {
  if (kind === 'won' || kind === 'lost') return kind;
  const words = name.toLowerCase();
  if (LOST_WORDS.test(words)) return 'lost';
  return WON_WORDS.test(words) ? 'won' : 'open';
}

// Goals and rules

export function normalizeCrmGoal(raw: unknown): CrmGoal | undefined {
  if (!isRecord(raw)) return undefined;
  const { measure, target, deadline, period, targetAmount, showInMetrics } = raw;
  return {
    measure: oneOf(['percent', 'count', 'amount'], measure, 'percent'),
    target: positiveNumber(target) ?? 100,
    deadline: nonBlankText(deadline) ?? null,
    source: 'milestones',
    ...withoutUndefined({
      period: (['monthly', 'quarterly', 'annual'] as const).find((one) => one === period),
      targetAmount: positiveNumber(targetAmount),
    }),
    ...(typeof showInMetrics === 'boolean' && { showInMetrics }),
  };
}

/** Rules that lack anything are left out. */
export function normalizeCrmAutomationRules(raw: unknown): CrmAutomationRule[] {
  return Array.isArray(raw) ? raw.flatMap((rule: unknown) => normalizeRule(rule) ?? []) : [];
}

function normalizeRule(raw: unknown): CrmAutomationRule | null {
  const rule = fieldsOf(raw);
  const [id, name, when, then] = ['id', 'name', 'when', 'then'].map((field) => trimmedText(rule[field]));
  const trigger = normalizeCrmAutomationTrigger(rule['trigger']);
  const action = normalizeCrmAutomationAction(rule['action']);
  const version = finiteNumber(rule['version']);
  if (!id || !name || !when || !then || !trigger || !action || version === undefined) return null;
  const status = oneOf(['active', 'disabled', 'needs_setup'], rule['status'], 'needs_setup');
  return {
    id,
    name,
    when,
    then,
    enabled: rule['enabled'] === true && status === 'active',
    status,
    ...withoutUndefined({ setupReason: textOrUndefined(rule['setupReason']) }),
    trigger,
    action,
    source: oneOf(['preset', 'custom'], rule['source'], 'preset'),
    sourcePreset: trimmedText(rule['sourcePreset']) || 'unknown',
    ...withoutUndefined({ catalogVersion: finiteNumber(rule['catalogVersion']) }),
    version,
  };
}

export function normalizeCrmAutomationTrigger(raw: unknown): CrmAutomationTrigger | null {
  const { type: storedType, stageIds, fieldKey, threshold, offsetDays, days } = fieldsOf(raw);
  const type = CRM_TRIGGER_TYPES.find((one) => one === storedType);
  if (!type) return null;
  return {
    type,
    ...(Array.isArray(stageIds) && { stageIds: stageIds.filter((id) => typeof id === 'string') }),
    ...withoutUndefined({
      fieldKey: textOrUndefined(fieldKey),
      threshold: finiteNumber(threshold),
      offsetDays: finiteNumber(offsetDays),
      days: finiteNumber(days),
    }),
  };
}

export function normalizeCrmAutomationAction(raw: unknown): CrmAutomationAction | null {
  const { type: storedType, stageId, title, dueDays, fieldKey, targetFlowId } = fieldsOf(raw);
  const type = CRM_ACTION_TYPES.find((one) => one === storedType);
  if (!type) return null;
  return {
    type,
    ...withoutUndefined({
      stageId: textOrUndefined(stageId),
      title: textOrUndefined(title),
      dueDays: finiteNumber(dueDays),
      fieldKey: textOrUndefined(fieldKey),
      targetFlowId: textOrUndefined(targetFlowId),
    }),
  };
}
