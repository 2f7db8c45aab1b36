/** A new flow, as the person or a template wants it. */
import { useCrmStore } from '@/workspace/crm/crm-store';
import { seedFieldsForNewFlow } from '@/workspace/crm/flow-preset';
import { FLOW_TEMPLATES, type FlowTemplateId, templateStages, type Translate } from '@/workspace/crm/flow-templates';
import type { NewFlow } from '@/workspace/crm/store/flow-actions';

const crm = useCrmStore.getState;

/** It is the open one from then on. Gives its id. */
export async function createFlow(flow: NewFlow): Promise<string | undefined> {
  const made = await crm().createFlow({ ...flow, requestId: crypto.randomUUID() });
  if (made) crm().openFlow(made.id);
  return made?.id;
}

export function flowFromTemplate(template: FlowTemplateId, t: Translate): NewFlow {
  return {
    name: t(FLOW_TEMPLATES[template].nameKey),
    presetId: template,
    flowType: 'estado',
    stages: templateStages(template, t),
    fields: seedFieldsForNewFlow({ start: 'neutral', template }, t),
  };
}
