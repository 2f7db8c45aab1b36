/** What kind of flow somebody has: a sales pipeline or a plain board, and what follows from that for its cards. */
import type { PropertyFieldKind } from '@quenvarlis/api-client';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { BASE_CARD_FIELDS, type CardFieldCatalogEntry, LEAD_SOURCE_OPTIONS, SALES_CARD_FIELDS } from './card-fields';
import { type CrmFlowType, DEFAULT_FLOW_ID } from './crm-constants';
import { type FlowFieldConfig, mergeFlowFieldConfigs } from './field-configs';
import type { CrmFlow, StageSeed } from './flow-records';
import { asFlowTemplateId, type FlowTemplateId, templateFields, type Translate } from './flow-templates';

/**
 * The two ways to start a flow. Templates aren't among them: a board made from one has the
 * template's id as its presetId, yet resolves to 'neutral' here.
 */
export const FLOW_START_VALUES = ['neutral', 'ventas'] as const;
export type FlowPresetId = (typeof FLOW_START_VALUES)[number];

/**
 * A preset field says nothing about being required, as defaultFieldsForPreset sets that to false
 * for each. The label may be missing too, as with 'name' and 'probability', and is then left out
 * of the result.
 */
interface PresetField extends Omit<FlowFieldConfig, 'label' | 'required'> {
  readonly label?: string;
  readonly labelKey?: TextKey;
}

/**
 * A fixed text together with its key. The text is the fallback for callers that have no translate
 * function.
 */
interface NamedByKey {
  readonly label: string;
  readonly labelKey: TextKey;
}

/**
 * All that screens and new flows derive from a preset. Both presets fill the same shape, so
 * callers read a property, such as hasCurrency, and needn't compare ids.
 */
interface FlowPresetMeta {
  readonly id: FlowPresetId;
  readonly nameKey: TextKey;
  readonly descKey: TextKey;
  readonly icon: string;
  readonly flowType: CrmFlowType;
  readonly entityLabel: string;
  readonly entityLabelKey: TextKey;
  readonly entityPlural: string;
  readonly entityPluralKey: TextKey;
  readonly addKey: TextKey;
  readonly tasksKey: TextKey;
  readonly funnelTitleKey: TextKey;
  readonly terminalLabel: string;
  readonly terminalLabelKey: TextKey;
  /**
   * Also decides whether cardInputForFlow keeps the sales values of a card, so turning it off
   * makes forms drop them.
   */
  readonly hasCurrency: boolean;
  readonly hasProbability: boolean;
  readonly fields: readonly PresetField[];
  readonly configTabs: readonly { readonly id: string; readonly label: string }[];
  readonly automations: readonly { readonly name: string; readonly when: string; readonly then: string }[];
  readonly composer: {
    readonly title: string;
    readonly titleKey: TextKey;
    readonly fields: readonly (NamedByKey & { readonly key: string; readonly type: PropertyFieldKind })[];
  };
  readonly table: {
    readonly valueLabel: string;
    readonly valueLabelKey: TextKey;
    readonly valueField: string;
    readonly stageLabel: string;
    readonly stageLabelKey: TextKey;
  };
  readonly card: { readonly primaryField: string; readonly secondaryField: string; readonly metaField: string };
  readonly stages: readonly (StageSeed & { readonly nameKey: TextKey })[];
}

/**
 * Shared by both presets. defaultFieldsForPreset copies it into a new object, so a flow never
 * holds this one itself.
 */
const NAME_FIELD: PresetField = { key: 'name', enabled: true, order: 0 };
/**
 * The const assertion keeps the key a literal type. Widened to string, it would no longer fit
 * TextKey where it is spread into a table.
 */
const STAGE_COLUMN = { stageLabel: 'Etapa', stageLabelKey: 'crm.table.column.stage' } as const;

/**
 * Holds the sales preset alone, with the neutral one kept apart. createFlowParamsFromPreset takes
 * its id type from these keys, so a key added here is at once allowed there.
 */
export const FLOW_PRESET_META: Readonly<Record<'ventas', FlowPresetMeta>> = {
  ventas: {
    id: 'ventas',
    nameKey: 'crm.preset.ventas.name',
    descKey: 'crm.preset.ventas.desc',
    icon: 'paid',
    flowType: 'cierre',
    entityLabel: 'Lead',
    entityLabelKey: 'crm.preset.ventas.entity',
    entityPlural: 'leads',
    entityPluralKey: 'crm.preset.ventas.entities',
    addKey: 'crm.preset.ventas.add',
    tasksKey: 'crm.preset.ventas.tasks',
    funnelTitleKey: 'crm.preset.ventas.funnel',
    terminalLabel: 'Ganado',
    terminalLabelKey: 'crm.preset.ventas.terminal',
    hasCurrency: true,
    hasProbability: true,
    fields: [
      NAME_FIELD,
      { key: 'expectedRevenue', enabled: true, order: 1 },
      { key: 'source', type: 'select', system: true, options: LEAD_SOURCE_OPTIONS, enabled: true, order: 2 },
      { key: 'probability', enabled: true, order: 3 },
      {
        key: 'cf_responsable',
        label: 'Contacto',
        labelKey: 'crm.preset.resolucion.field.contact',
        type: 'person',
        system: true,
        enabled: true,
        order: 4,
      },
      {
        key: 'cf_asignado',
        label: 'Responsable',
        labelKey: 'crm.preset.field.owner',
        type: 'person',
        system: true,
        enabled: true,
        order: 5,
      },
    ],
    configTabs: [
      { id: 'stages', label: 'Etapas' },
      { id: 'currency', label: 'Moneda' },
      { id: 'fields', label: 'Campos' },
      { id: 'automations', label: 'Automatizaciones' },
      { id: 'goals', label: 'Metas' },
      { id: 'general', label: 'General' },
    ],
    automations: [{ name: 'Mover a Ganado', when: 'etapa = Cerrado', then: 'marcar oportunidad ganada' }],
    composer: {
      title: 'Nuevo lead',
      titleKey: 'crm.newLead',
      fields: [
        { key: 'expectedRevenue', label: 'Valor', labelKey: 'crm.field.value', type: 'currency' },
        { key: 'source', label: 'Fuente', labelKey: 'crm.field.source', type: 'select' },
      ],
    },
    table: { valueLabel: 'Valor', valueLabelKey: 'crm.table.value', valueField: 'expectedRevenue', ...STAGE_COLUMN },
    card: { primaryField: 'expectedRevenue', secondaryField: 'source', metaField: 'billingCadence' },
    stages: [
      { name: 'Lead', nameKey: 'crm.stage.lead', kind: 'open' },
      { name: 'Contactado', nameKey: 'crm.stage.contacted', kind: 'open' },
      { name: 'Cotizado', nameKey: 'crm.stage.quoted', kind: 'open' },
      { name: 'Negociación', nameKey: 'crm.stage.negotiation', kind: 'open' },
      { name: 'Cerrado', nameKey: 'crm.stage.closed', kind: 'won' },
      { name: 'Perdido', nameKey: 'crm.stage.lost', kind: 'lost' },
    ],
  },
};

/**
 * The fallback for each id other than 'ventas', and so also what boards made from templates use.
 * Its empty field names mean that table and card name no field for a value.
 */
export const NEUTRAL_FLOW_PRESET_META: FlowPresetMeta = {
  id: 'neutral',
  nameKey: 'crm.preset.neutral.name',
  descKey: 'crm.preset.neutral.desc',
  icon: 'view_kanban',
  flowType: 'estado',
  entityLabel: 'Tarjeta',
  entityLabelKey: 'crm.preset.neutral.entity',
  entityPlural: 'tarjetas',
  entityPluralKey: 'crm.preset.neutral.entities',
  addKey: 'crm.preset.neutral.add',
  tasksKey: 'crm.preset.neutral.tasks',
  funnelTitleKey: 'crm.preset.neutral.funnel',
  terminalLabel: 'Hecho',
  terminalLabelKey: 'crm.preset.neutral.terminal',
  hasCurrency: false,
  hasProbability: false,
  fields: [NAME_FIELD],
  configTabs: [
    { id: 'stages', label: 'Etapas' },
    { id: 'fields', label: 'Campos' },
    { id: 'automations', label: 'Automatizaciones' },
    { id: 'general', label: 'General' },
  ],
  automations: [],
  composer: { title: 'Nueva tarjeta', titleKey: 'crm.newCard', fields: [] },
  table: { valueLabel: 'Propiedad', valueLabelKey: 'crm.table.property', valueField: '', ...STAGE_COLUMN },
  card: { primaryField: '', secondaryField: '', metaField: '' },
  stages: [
    { name: 'Por hacer', nameKey: 'flujos.nuevoFlujo.stage.todo', kind: 'open' },
    { name: 'En curso', nameKey: 'flujos.nuevoFlujo.stage.doing', kind: 'open' },
    { name: 'Hecho', nameKey: 'flujos.nuevoFlujo.stage.done', kind: 'won' },
  ],
};

// The preset of a flow

type FlowKind = Partial<Pick<CrmFlow, 'id' | 'isDefault' | 'flowType'>> & { readonly presetId?: string | null };

/**
 * Narrows a stored value to a preset that can be recognised. Anything else gives null, which
 * resolveFlowPresetId treats like a flow that names no preset.
 */
export function asFlowPresetId(value: unknown): 'ventas' | FlowTemplateId | null {
  return value === 'ventas' ? value : asFlowTemplateId(value);
}

/** The preset of a flow. Old default flows name none, and are pipelines. */
export function resolveFlowPresetId({ id = '', isDefault, presetId, flowType = 'cierre' }: FlowKind): FlowPresetId {
  if (presetId === 'ventas') return 'ventas';
  // Three signs of a default flow, any one of which is enough: the flag, the current id or a fixed
  // older id.
  const isDefaultFlow = isDefault || id === DEFAULT_FLOW_ID || id === 'crm-flow-default';
  // A flow counts as a pipeline without saying so only if it names no recognised preset, is a
  // default flow and has the type 'cierre', which is also assumed when the type is undefined. A
  // default flow with neither preset nor type gives 'ventas'; with presetId 'metas' or flowType
  // 'estado' it gives 'neutral'.
  return asFlowPresetId(presetId) === null && isDefaultFlow && flowType === 'cierre' ? 'ventas' : 'neutral';
}

/**
 * Takes any string and always finds a preset, so callers needn't handle an unknown id.
 */
export function flowPresetMeta(id: string): FlowPresetMeta {
  return id === 'ventas' ? FLOW_PRESET_META.ventas : NEUTRAL_FLOW_PRESET_META;
}

function metaOf(flow: FlowKind): FlowPresetMeta {
  return flowPresetMeta(resolveFlowPresetId(flow));
}

/**
 * Besides its use on screens this is the test in cardInputForFlow, so both agree on which flows
 * deal in money.
 */
export function flowHasCurrency(flow: FlowKind): boolean {
  return metaOf(flow).hasCurrency;
}

/** Whether a card says how likely the sale is. For its form. */
export function flowHasProbability(flow: FlowKind): boolean {
  return metaOf(flow).hasProbability;
}

/** The name for a card of this flow on screens, such as "Lead". */
export function flowEntityLabel(flow: FlowKind, translate?: Translate): string {
  const { entityLabel, entityLabelKey } = metaOf(flow);
  // An empty translation falls back to the fixed word too, unlike in presetStages, where only a
  // missing translate function does so.
  return translate?.(entityLabelKey) || entityLabel;
}

/** The fields of a new card. For the form that makes it. */
export function composerFieldKeys(flow: FlowKind): string[] {
  return metaOf(flow).composer.fields.map(({ key }) => key);
}

/**
 * Names of CrmLead properties that cardInputForFlow removes on a plain board. A key added here is
 * silently lost from the input of such boards, so it must be one that they never need.
 */
export const SALES_CARD_KEYS = [
  'company',
  'phone',
  'country',
  'email',
  'address',
  'expectedRevenue',
  'currency',
  'revenueKind',
  'billingCadence',
  'probability',
  'expectedCloseDate',
  'source',
  'lostReason',
] as const;

/** Drops what only sales need from the cards of a plain board. For the form of a card. */
export function cardInputForFlow<Input extends object>(flow: FlowKind, input: Input): Partial<Input> {
  // A sales flow gets the very object that was passed in, not a copy, so changing the result
  // changes the input.
  if (flowHasCurrency(flow)) return input;
  const isSales = (name: string) => SALES_CARD_KEYS.some((key) => key === name);
  // Builds a new object and looks at top-level names only. For a plain board { name: 'A', phone:
  // '1', note: 'n' } becomes { name: 'A', note: 'n' }.
  return Object.fromEntries(Object.entries(input).filter(([name]) => !isSales(name))) as Partial<Input>;
}

/**
 * Which fields can be offered for a flow. Pipelines get the whole sales catalogue; a board gets
 * the name and those base fields that it already uses.
 */
export function fieldCatalogForFlow(
  flow: FlowKind & { readonly fields?: readonly Pick<FlowFieldConfig, 'key'>[] },
): readonly CardFieldCatalogEntry[] {
  if (resolveFlowPresetId(flow) === 'ventas') return SALES_CARD_FIELDS;
  // A flow without fields gives an empty set, which leaves 'name' as the only entry.
  const used = new Set(flow.fields?.map(({ key }) => key));
  return BASE_CARD_FIELDS.filter(({ key }) => key === 'name' || used.has(key));
}

// New flows

export function presetStages({ stages }: Pick<FlowPresetMeta, 'stages'>, translate?: Translate): StageSeed[] {
  // Copies name and kind alone. The names become plain text in the language of the moment, with
  // the fixed ones used when there is no translate function.
  return stages.map(({ name, nameKey, kind }) => ({ name: translate?.(nameKey) ?? name, ...(kind && { kind }) }));
}

export function defaultFieldsForPreset(id: string, translate?: Translate): FlowFieldConfig[] {
  // Takes labelKey out so that it doesn't end up in the flow's own configuration, which holds
  // finished labels.
  return flowPresetMeta(id).fields.map(({ labelKey, label: own, ...field }) => {
    const label = labelKey && translate ? translate(labelKey) : own;
    // The label is added only where there is one, so no key with an undefined value is left
    // behind.
    return { ...field, required: false, ...(label !== undefined && { label }) };
  });
}

/**
 * What is needed to create a sales flow. Stages given by the caller replace the preset's as a
 * whole; the two lists are never mixed, and an empty list brings the preset's six.
 */
export function createFlowParamsFromPreset(
  id: keyof typeof FLOW_PRESET_META,
  name: string,
  stages: readonly StageSeed[] = [],
  translate?: Translate,
) {
  const meta = FLOW_PRESET_META[id];
  // Optional values are tested in two ways. A probability of 0 and a wipLimit of null mean
  // something and are kept, while an empty color is dropped like a missing one. A stage without a
  // kind becomes 'open'.
  const given = stages.map(({ name: stage, kind = 'open', probability, color, wipLimit }) => ({
    name: stage,
    kind,
    ...(probability !== undefined && { probability }),
    ...(color && { color }),
    ...(wipLimit !== undefined && { wipLimit }),
  }));
  return {
    name,
    flowType: meta.flowType,
    presetId: meta.id,
    currency: 'MXN' as const,
    fields: defaultFieldsForPreset(id, translate),
    stages: given.length > 0 ? given : presetStages(meta, translate),
  };
}

/**
 * A template counts only with the start 'neutral'; seedFieldsForNewFlow ignores it for sales.
 */
interface FlowStart {
  readonly start: FlowPresetId;
  readonly template?: FlowTemplateId | null;
}

export function seedFieldsForNewFlow({ start, template }: FlowStart, translate: Translate): FlowFieldConfig[] {
  // The preset and the type must fit together: with null and 'estado', resolveFlowPresetId gives
  // 'neutral', and with 'ventas' the sales catalogue is chosen.
  const presetId = start === 'ventas' ? start : null;
  const flowType = presetId ? 'cierre' : 'estado';
  const own = presetId || !template ? [] : templateFields(template, translate);
  // The preset's name field has order 0 and template fields count from 1, so the two lists don't
  // collide. For 'metas' that makes 1 + 5 = 6 fields before the merge.
  const fields = [...defaultFieldsForPreset(start, translate), ...own];
  // The catalogue is given the new fields as well, because for a board it offers only those base
  // fields that are in use.
  return mergeFlowFieldConfigs(fields, flowType, fieldCatalogForFlow({ presetId, flowType, fields }));
}
