/**
 * Stands in for the screen on which a person moves the cards of their flows. Two windows of one person show what the one does on the
 * other, and a private one is another device.
 */
import { useEffect, useState } from 'react';
import { PROPERTY_FIELD_KINDS } from '@quenvarlis/api-client';
import { useAuthStore } from '@/foundation/account/auth-store';
import { useT } from '@/foundation/i18n/use-t';
import { useUiStore } from '@/foundation/screens/ui-store';
import { Button } from '@/ui/Button';
import { useCrmStore } from '@/workspace/crm/crm-store';
import type { FlowFieldConfig } from '@/workspace/crm/field-configs';
import { createFlowParamsFromPreset } from '@/workspace/crm/flow-preset';
import type { CrmAutomationRule, CrmFlow } from '@/workspace/crm/flow-records';
import { FLOW_TEMPLATE_VALUES, FLOW_TEMPLATES, type Translate } from '@/workspace/crm/flow-templates';
import type { NewFlow } from '@/workspace/crm/store/flow-actions';
import { Notices } from '../Notices';
import { Board } from './flows/Board';
import { CardForm } from './flows/CardForm';
import { columnsOf } from './flows/columns';
import { createFlow, flowFromTemplate } from './flows/new-flow';
import './flows/flows.css';

const crm = useCrmStore.getState;

/** For steps whose failure the store has told already. */
const quietly = (step: Promise<unknown>) => void step.catch(() => undefined);

export default function FlowsPage() {
  const owner = useAuthStore(({ user }) => user?.email);
  useEffect(() => {
    if (owner) void crm().fetchCrm();
  }, [owner]);
  const flows = useCrmStore((state) => state.flows);
  const activeFlowId = useCrmStore((state) => state.activeFlowId);
  const flow = flows.find(({ id }) => id === activeFlowId) ?? flows[0];
  const openId = useUiStore(({ pendingOpenLeadId }) => pendingOpenLeadId);
  const { requestOpenLead, clearPendingOpenLead } = useUiStore.getState();

  return (
    <>
      <h2>Flows</h2>
      <p>
        Drag cards, or move the focused one with the arrow keys. Enter opens it. What another window does is here within
        a second.
      </p>
      <NewFlows />
      <Status />
      <Notices />
      <div className="buttons" role="tablist" aria-label="Flows">
        {flows.map(({ id, name }) => (
          <Button
            key={id}
            role="tab"
            size="sm"
            variant={id === flow?.id ? 'primary' : 'outline'}
            aria-selected={id === flow?.id}
            onClick={() => crm().setActiveFlowId(id)}
          >
            {name}
          </Button>
        ))}
      </div>
      {flow && <FlowTools flow={flow} />}
      {flow && <Board key={flow.id} flow={flow} openId={openId} onOpen={requestOpenLead} />}
      {openId !== null && <CardForm key={openId} cardId={openId} onClose={clearPendingOpenLead} />}
      <Archive />
    </>
  );
}

function Status() {
  const { error, loading, saving } = useCrmStore();
  return <p role="status">{error ?? (loading ? 'Loading…' : saving ? 'Saving…' : 'All is saved.')}</p>;
}

function NewFlows() {
  const t = useT();
  const create = (flow: NewFlow) => quietly(createFlow(flow));
  return (
    <div className="buttons">
      <Button size="sm" leftIcon="add" onClick={() => create(flowWithEveryField(t))}>
        A field of each kind
      </Button>
      <Button
        size="sm"
        leftIcon="add"
        onClick={() => create(createFlowParamsFromPreset('ventas', t('crm.preset.ventas.name'), [], t))}
      >
        {t('crm.preset.ventas.name')}
      </Button>
      {FLOW_TEMPLATE_VALUES.map((id) => (
        <Button key={id} size="sm" leftIcon="add" onClick={() => create(flowFromTemplate(id, t))}>
          {t(FLOW_TEMPLATES[id].nameKey)}
        </Button>
      ))}
    </div>
  );
}

function flowWithEveryField(t: Translate): NewFlow {
  const fields = PROPERTY_FIELD_KINDS.map((type, order): FlowFieldConfig => ({
    key: `cf_${type}`,
    label: t(`fieldKind.${type}`),
    type,
    enabled: true,
    required: false,
    order,
    custom: true,
    ...((type === 'select' || type === 'multi') && { options: ['Azul', 'Rojo', 'Verde'] }),
  }));
  return { name: 'Fields', flowType: 'estado', fields };
}

// One flow

function FlowTools({ flow }: { readonly flow: CrmFlow }) {
  const { id, name, stages, automations } = flow;
  const [written, setWritten] = useState<string | null>(null);
  const addCard = () => {
    const [column = []] = columnsOf(flow, crm().leads);
    const card = { name: `Card ${crm().leads.length + 1}`, flowId: id, requestId: crypto.randomUUID() };
    quietly(crm().createLeadAndReturn(card, { appendTo: column.map((lead) => lead.id) }));
  };
  const rename = () => {
    if (written?.trim()) quietly(crm().updateFlow(id, { name: written.trim() }));
    setWritten(null);
  };
  return (
    <div className="flow-tools">
      <input
        aria-label="Name of the flow"
        value={written ?? name}
        onChange={({ target }) => setWritten(target.value)}
        onBlur={rename}
      />
      <Button size="sm" leftIcon="add" onClick={addCard}>
        New card
      </Button>
      <Button size="sm" variant="outline" onClick={() => quietly(crm().duplicateFlow(id))}>
        Copy
      </Button>
      <Button size="sm" variant="outline" onClick={() => quietly(crm().archiveFlow(id))}>
        Archive flow
      </Button>
      {automations.length === 0 && (
        <>
          <Button
            size="sm"
            variant="outline"
            onClick={() => quietly(crm().updateFlow(id, { automations: [automation(flow, stages.at(-1)?.id ?? '')] }))}
          >
            Automate
          </Button>
          <Button
            size="sm"
            variant="outline"
            onClick={() => quietly(crm().updateFlow(id, { automations: [automation(flow, 'gone')] }))}
          >
            Automate wrongly
          </Button>
        </>
      )}
      {automations.map((rule) => (
        <Button
          key={rule.id}
          size="sm"
          variant="outline"
          aria-pressed={rule.enabled}
          onClick={() => quietly(crm().setFlowAutomationEnabled(id, rule.id, !rule.enabled))}
        >
          {rule.name}: {rule.enabled ? 'on' : 'off'}
        </Button>
      ))}
    </div>
  );
}

/** Cards that reach the second stage go on to another one. */
function automation({ stages }: CrmFlow, stageId: string): CrmAutomationRule {
  const [, second] = stages;
  return {
    id: crypto.randomUUID(),
    name: `${second?.name} → ${stages.find(({ id }) => id === stageId)?.name ?? '?'}`,
    when: 'A card reaches the second stage',
    then: 'It goes on',
    enabled: true,
    status: 'active',
    trigger: { type: 'stage_entered', stageIds: second ? [second.id] : [] },
    action: { type: 'move_stage', stageId },
    source: 'custom',
    sourcePreset: 'unknown',
    version: 1,
  };
}

// What left the board

function Archive() {
  const { archivedFlows, archivedLeads, trashedLeads } = useCrmStore();
  const look = () => {
    void crm().fetchArchivedFlows();
    void crm().fetchArchivedLeads();
    void crm().fetchTrashedLeads();
  };
  const cards = [...archivedLeads, ...trashedLeads];
  return (
    <>
      <h3>Archive and trash</h3>
      <Button size="sm" variant="outline" onClick={look}>
        Look there
      </Button>
      <ul className="left-cards" aria-label="Archive and trash">
        {archivedFlows.map(({ id, name }) => (
          <li key={id}>
            {name}
            <Button size="xs" variant="ghost" onClick={() => quietly(crm().restoreFlow(id))}>
              Restore
            </Button>
          </li>
        ))}
        {cards.map(({ id, name }) => (
          <li key={id}>
            {name}
            <Button size="xs" variant="ghost" onClick={() => quietly(crm().restoreLead(id))}>
              Restore
            </Button>
            <Button size="xs" variant="ghost" onClick={() => quietly(crm().purgeLead(id))}>
              Delete for good
            </Button>
          </li>
        ))}
      </ul>
    </>
  );
}
