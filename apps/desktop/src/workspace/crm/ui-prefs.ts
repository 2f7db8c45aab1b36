/**
 * What the screens of flows remember, each account for itself. The open flow and the currency follow the person to other devices,
 * with their next start there.
 */
import { fieldsOf, nonEmptyTextOr, type UnknownRecord } from '@/domain/unknown-value';
import { getAccountLocalOwner, isAccountLocalOwner } from '@/foundation/account/account-local';
import { accountRecord, accountText } from '@/foundation/account/account-record';
import { fireAndForgetCloudMutation, readCloudPreferences } from '@/foundation/cloud/backend/backend-functions';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';

const BASE_CURRENCY_KEY = 'quenvarlis-crm-base-currency';
const ACTIVE_FLOW_KEY = 'quenvarlis-crm-active-flow';
const FLOWS_HOME_KEY = 'quenvarlis-crm-flows-home';
const FLOWS_HOME_TOOLBAR_KEY = 'quenvarlis-crm-home-toolbar';

/** How the list of all flows is arranged. The screen adds what else it offers. */
export interface FlowsHomeToolbar extends UnknownRecord {
  readonly layout?: string;
}

const activeFlow = accountText({ key: ACTIVE_FLOW_KEY, read: (id) => id ?? '' });
const baseCurrency = accountText({ key: BASE_CURRENCY_KEY, read: (code) => code ?? '' });
const flowsHome = accountRecord({ key: FLOWS_HOME_KEY, read: (stored) => stored === true });
const homeToolbar = accountRecord({
  key: FLOWS_HOME_TOOLBAR_KEY,
  read: (stored): FlowsHomeToolbar => fieldsOf(stored),
});

/** Empty for none. */
export function loadCrmActiveFlowId(): string {
  return activeFlow.get();
}

export function saveCrmActiveFlowId(flowId: string): void {
  activeFlow.set(flowId);
  tellCloud();
}

export function loadCrmBaseCurrency(): string {
  return baseCurrency.get();
}

/** Takes the currency that the person chose. For the settings of flows. */
export function saveCrmBaseCurrency(code: string): void {
  baseCurrency.set(code);
  tellCloud();
}

export function loadCrmFlowsHome(): boolean {
  return flowsHome.get();
}

export function saveCrmFlowsHome(shown: boolean): void {
  flowsHome.set(shown);
}

export function loadCrmHomeToolbar(): FlowsHomeToolbar {
  return homeToolbar.get();
}

export function saveCrmHomeToolbar(toolbar: FlowsHomeToolbar): void {
  homeToolbar.set(toolbar);
}

// The cloud's copy

interface CrmUi {
  readonly baseCurrency: string | null;
  readonly activeFlowId: string | null;
}

/** Whose record was read here. Before that, an empty device would empty it. */
let knownOwner: string | null | undefined;

/** Keeps on this device what the cloud has. The screens take it over with the next start. */
export async function rehydrateCrmUi(userId?: string): Promise<CrmUi> {
  const nothing = { baseCurrency: null, activeFlowId: null };
  const owner = userId ?? getAccountLocalOwner();
  try {
    const crmUi = fieldsOf((await readCloudPreferences())['crmUi']);
    if (!isAccountLocalOwner(owner)) return nothing;
    knownOwner = owner;
    const [currency, flowId] = [textOf(crmUi['baseCurrency']), textOf(crmUi['activeFlowId'])];
    if (currency) baseCurrency.set(currency, owner);
    if (flowId) activeFlow.set(flowId, owner);
    return { baseCurrency: currency, activeFlowId: flowId };
  } catch {
    // What this device has stays in use.
    return nothing;
  }
}

const textOf = (value: unknown) => nonEmptyTextOr(value, '') || null;

function tellCloud(): void {
  if (knownOwner === undefined || !isAccountLocalOwner(knownOwner)) return;
  const crmUi = { baseCurrency: loadCrmBaseCurrency() || undefined, activeFlowId: loadCrmActiveFlowId() || undefined };
  fireAndForgetCloudMutation('userPreferences:setCrmUi', { crmUi: withoutUndefined(crmUi) });
}
