/** What a board can start from: templates with stages and fields of their own. The first word of each key is the backend's. */
import type { PropertyFieldKind } from '@quenvarlis/api-client';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import type { FlowFieldConfig } from './field-configs';
import type { StageKind, StageSeed } from './flow-records';

/**
 * Required for templates, which have no fixed names to fall back on; the functions for presets
 * mostly take it as optional.
 */
export type Translate = (key: TextKey) => string;

/**
 * The source of the type below. The record of templates is keyed by that type, so a value added
 * here doesn't compile until it has a template.
 */
export const FLOW_TEMPLATE_VALUES = ['metas', 'proyectos', 'resolucion', 'ciclo'] as const;
export type FlowTemplateId = (typeof FLOW_TEMPLATE_VALUES)[number];

/**
 * A template stage has a key but no text. templateStages turns it into a seed with a name.
 */
interface TemplateStage {
  readonly nameKey: TextKey;
  readonly kind: StageKind;
}

/**
 * The options are keys as well, translated together with the label. There is no order here, since
 * templateFields takes it from the place in the list.
 */
interface TemplateField {
  readonly key: string;
  readonly type: PropertyFieldKind;
  readonly enabled: boolean;
  readonly labelKey: TextKey;
  readonly options?: readonly TextKey[];
}

/**
 * The id repeats the key under which the template is stored. The types don't check that the two
 * agree, so they must be kept equal by hand.
 */
interface FlowTemplate {
  readonly id: FlowTemplateId;
  readonly nameKey: TextKey;
  readonly stages: readonly TemplateStage[];
  readonly fields: readonly TemplateField[];
}

/**
 * Short forms for the two kinds of stage that templates use; none of them has a 'lost' stage.
 */
const open = (nameKey: TextKey): TemplateStage => ({ nameKey, kind: 'open' });
const won = (nameKey: TextKey): TemplateStage => ({ nameKey, kind: 'won' });
/**
 * An empty list counts as given, so a select that starts without choices keeps options: [], while
 * a date field gets no options key at all.
 */
const shown = (key: string, type: PropertyFieldKind, labelKey: TextKey, options?: readonly TextKey[]) => ({
  key,
  type,
  enabled: true,
  labelKey,
  ...(options && { options }),
});
/**
 * Takes the same arguments as shown. The spread has to come first, or its enabled: true would win.
 */
const hidden = (...field: Parameters<typeof shown>) => ({ ...shown(...field), enabled: false });

/**
 * The order of stages and fields is the order in which a new board gets them. Don't take the last
 * stage for the won one: in 'ciclo' it is the third of five, followed by two open stages. Hidden
 * fields are part of the new board too, only not enabled.
 */
export const FLOW_TEMPLATES: Readonly<Record<FlowTemplateId, FlowTemplate>> = {
  metas: {
    id: 'metas',
    nameKey: 'crm.preset.metas.name',
    stages: [
      open('crm.template.metas.stage.idea'),
      open('crm.template.metas.stage.planned'),
      open('crm.template.metas.stage.inProgress'),
      open('crm.template.metas.stage.atRisk'),
      won('crm.template.metas.stage.achieved'),
    ],
    fields: [
      shown('cf_progreso', 'percent', 'crm.preset.metas.field.progress'),
      shown('cf_fecha_objetivo', 'date', 'crm.preset.metas.field.targetDate'),
      shown('cf_hitos', 'checklist', 'crm.preset.metas.field.milestones'),
      hidden('cf_riesgo', 'select', 'crm.preset.metas.field.risk', [
        'crm.template.option.risk.low',
        'crm.template.option.risk.medium',
        'crm.template.option.risk.high',
      ]),
      hidden('cf_area', 'select', 'crm.preset.metas.field.area', []),
    ],
  },
  proyectos: {
    id: 'proyectos',
    nameKey: 'crm.preset.proyectos.name',
    stages: [
      open('crm.template.proyectos.stage.brief'),
      open('crm.template.proyectos.stage.draft'),
      open('crm.template.proyectos.stage.production'),
      open('crm.template.proyectos.stage.review'),
      won('crm.template.proyectos.stage.published'),
    ],
    fields: [
      shown('cf_cliente', 'select', 'crm.preset.proyectos.field.client', []),
      shown('cf_formato', 'select', 'crm.preset.proyectos.field.format', []),
      shown('cf_entrega', 'date', 'crm.preset.proyectos.field.delivery'),
      hidden('cf_version', 'text', 'crm.preset.proyectos.field.version'),
      hidden('cf_aprobador', 'person', 'crm.preset.proyectos.field.approver'),
    ],
  },
  resolucion: {
    id: 'resolucion',
    nameKey: 'crm.preset.resolucion.name',
    stages: [
      open('crm.template.resolucion.stage.received'),
      open('crm.template.resolucion.stage.diagnosis'),
      open('crm.template.resolucion.stage.inProgress'),
      open('crm.template.resolucion.stage.waiting'),
      won('crm.template.resolucion.stage.resolved'),
    ],
    fields: [
      shown('cf_prioridad', 'select', 'crm.preset.resolucion.field.priority', [
        'crm.template.option.priority.low',
        'crm.template.option.priority.medium',
        'crm.template.option.priority.high',
        'crm.template.option.priority.urgent',
      ]),
      shown('cf_severidad', 'select', 'crm.preset.resolucion.field.severity', [
        'crm.template.option.severity.minor',
        'crm.template.option.severity.moderate',
        'crm.template.option.severity.major',
        'crm.template.option.severity.critical',
      ]),
      shown('cf_responsable', 'person', 'crm.preset.resolucion.field.contact'),
      shown('cf_asignado', 'person', 'crm.preset.field.owner'),
      hidden('cf_fecha_limite', 'date', 'crm.preset.resolucion.field.dueDate'),
      hidden('cf_evidencia', 'file', 'crm.preset.resolucion.field.evidence'),
    ],
  },
  ciclo: {
    id: 'ciclo',
    nameKey: 'crm.preset.ciclo.name',
    stages: [
      open('crm.template.ciclo.stage.scheduled'),
      open('crm.template.ciclo.stage.dueNow'),
      won('crm.template.ciclo.stage.done'),
      open('crm.template.ciclo.stage.rescheduled'),
      open('crm.template.ciclo.stage.atRisk'),
    ],
    fields: [
      shown('cf_frecuencia', 'select', 'crm.preset.ciclo.field.frequency', [
        'crm.template.option.frequency.daily',
        'crm.template.option.frequency.weekly',
        'crm.template.option.frequency.monthly',
        'crm.template.option.frequency.semiannual',
        'crm.template.option.frequency.annual',
      ]),
      shown('cf_proxima_fecha', 'date', 'crm.preset.ciclo.field.nextDate'),
      shown('cf_racha', 'number', 'crm.preset.ciclo.field.streak'),
      hidden('cf_ultima_vez', 'date', 'crm.preset.ciclo.field.lastTime'),
      hidden('cf_contacto', 'person', 'crm.preset.ciclo.field.contact'),
    ],
  },
};

/**
 * Compares instead of casting, so it can be given any stored value. What isn't a template gives
 * null, including 'ventas', which asFlowPresetId tests for itself.
 */
export function asFlowTemplateId(value: unknown): FlowTemplateId | null {
  return FLOW_TEMPLATE_VALUES.find((id) => id === value) ?? null;
}

export function templateStages(id: FlowTemplateId, translate: Translate): StageSeed[] {
  // The names are translated once, when the seeds are made, and are plain text from then on.
  // Probability, color and limit stay unset.
  return FLOW_TEMPLATES[id].stages.map(({ nameKey, kind }) => ({ name: translate(nameKey), kind }));
}

/**
 * Turns a template's fields into a flow's configuration, in the same order and with none of them
 * required. The mark custom sets them apart from the fields that come from a preset.
 */
export function templateFields(id: FlowTemplateId, translate: Translate): FlowFieldConfig[] {
  // The order starts at 1 because 0 belongs to the name field that seedFieldsForNewFlow puts
  // first: in 'metas', 'cf_progreso' gets 1 and 'cf_area' gets 5. The options are passed straight
  // to map, which also hands over index and array, so translate must go by its first argument
  // alone.
  return FLOW_TEMPLATES[id].fields.map(({ key, type, enabled, labelKey, options }, index) => ({
    key,
    label: translate(labelKey),
    type,
    ...(options && { options: options.map(translate) }),
    enabled,
    required: false,
    order: index + 1,
    custom: true,
  }));
}
