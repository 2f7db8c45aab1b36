/** Which flow is shown, or all of them. Nothing here asks the backend. */
import { type FlowsHomeToolbar, saveCrmActiveFlowId, saveCrmFlowsHome, saveCrmHomeToolbar } from '../ui-prefs';
import type { CrmPorts } from './crm-state';

/**
 * The choice goes both to the saved preferences and to the store, so each action that changes one
 * also changes the other.
 */
export function navigationActions({ get, set }: CrmPorts) {
  const setActiveFlowId = (activeFlowId: string, { keepHome = false }: { readonly keepHome?: boolean } = {}): void => {
    saveCrmActiveFlowId(activeFlowId);
    // Leaves before the home flag is touched, so an open overview stays open while the active flow
    // changes beneath it.
    if (keepHome) return set({ activeFlowId });
    if (get().flowsHome) saveCrmFlowsHome(false);
    set({ activeFlowId, flowsHome: false });
  };
  const openFlowsHome = (): void => {
    saveCrmFlowsHome(true);
    // The count goes up even when the home is already open, so a repeated request is still a
    // visible change in the store.
    set({ flowsHome: true, flowsHomeRequest: get().flowsHomeRequest + 1 });
  };

  return {
    setActiveFlowId,
    openFlowsHome,
    openFlow(flowId: string): void {
      setActiveFlowId(flowId);
      set({ flowOpenRequest: get().flowOpenRequest + 1 });
    },
    /** Lets the person choose the flow of a new card. */
    requestCardDestination(): void {
      openFlowsHome();
      set({ pendingCardDestination: true });
    },
    clearCardDestination: (): void => set({ pendingCardDestination: false }),
    setFlowsHomeToolbar(value: FlowsHomeToolbar | ((toolbar: FlowsHomeToolbar) => FlowsHomeToolbar)): void {
      // A function gets the toolbar as it is now, and its result is both saved and shown.
      const flowsHomeToolbar = typeof value === 'function' ? value(get().flowsHomeToolbar) : value;
      saveCrmHomeToolbar(flowsHomeToolbar);
      set({ flowsHomeToolbar });
    },
  };
}
