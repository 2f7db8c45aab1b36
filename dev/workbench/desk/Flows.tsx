/** The flows of the person. A new one begins with a template. */
import { useRef } from 'react';
import { useT } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { ContextMenu } from '@/ui/ContextMenu';
import { useContextMenu } from '@/ui/use-context-menu';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { FLOW_TEMPLATE_VALUES, FLOW_TEMPLATES, type FlowTemplateId } from '@/workspace/crm/flow-templates';
import { createFlow, flowFromTemplate } from '../pages/flows/new-flow';
import { goTo } from './address';
import { PlaceRow } from './Row';

/**
 * Lists the flows from the store and makes new ones from templates. The button opens a menu with
 * one item for each template, and the chosen one is turned into a flow with texts in the person's
 * language. The new flow is then opened as a place, just as a click on its row would do.
 */
export function Flows() {
  const t = useT();
  const flows = useCrmStore((state) => state.flows);
  // Holds the position of the menu. The button's ref gives the anchor from which that position is
  // worked out.
  const menu = useContextMenu();
  const button = useRef<HTMLButtonElement>(null);
  const create = async (template: FlowTemplateId) => {
    const id = await createFlow(flowFromTemplate(template, t));
    // Without an id there is no flow to go to, so the person stays where they are.
    if (id !== undefined) goTo({ kind: 'flow', id });
  };
  return (
    <>
      {flows.length === 0 && (
        <p className="desk-hint">
          A flow is a board on which cards move from stage to stage: customers, orders, ideas.
        </p>
      )}
      <ul>
        {flows.map(({ id, name }) => (
          <li key={id}>
            <PlaceRow place={{ kind: 'flow', id }} icon="view_kanban" title={name} />
          </li>
        ))}
      </ul>
      <Button
        ref={button}
        variant="ghost"
        size="sm"
        leftIcon="add"
        aria-haspopup="menu"
        onClick={() => menu.openAtAnchor(button, 208, 'right')}
      >
        New flow
      </Button>
      <ContextMenu
        label="New flow"
        position={menu.position}
        onClose={menu.close}
        items={FLOW_TEMPLATE_VALUES.map((id) => ({
          id,
          label: t(FLOW_TEMPLATES[id].nameKey),
          // What fails is told by the store.
          onSelect: () => void create(id).catch(() => undefined),
        }))}
      />
    </>
  );
}
