/**
 * What the screens of flows remember, each account for itself. The open flow and the currency follow the person to other devices,
 * with their next start there.
 */
import { fieldsOf, nonEmptyTextOr, parseRecord, type UnknownRecord } from '@/domain/unknown-value';
import { accountScopedKey, getAccountLocalOwner, isAccountLocalOwner } from '@/foundation/account/account-local';
import { fireAndForgetCloudMutation, readCloudPreferences } from '@/foundation/cloud/backend/backend-functions';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { tryStorage } from '@/foundation/storage/try-storage';

const BASE_CURRENCY_KEY = 'quenvarlis-crm-base-currency';
const ACTIVE_FLOW_KEY = 'quenvarlis-crm-active-flow';
const FLOWS_HOME_KEY = 'quenvarlis-crm-flows-home';
const FLOWS_HOME_TOOLBAR_KEY = 'quenvarlis-crm-home-toolbar';

/** How the list of all flows is arranged. The screen adds what else it offers. */
export interface FlowsHomeToolbar extends UnknownRecord {
  readonly layout?: string;
}

/** Empty for none. */
export function loadCrmActiveFlowId(): string {
  return read(ACTIVE_FLOW_KEY);
}

export function saveCrmActiveFlowId(flowId: string): void {
  write(ACTIVE_FLOW_KEY, flowId);
  tellCloud();
}

export function loadCrmBaseCurrency(): string {
  return read(BASE_CURRENCY_KEY);
}

export function saveCrmBaseCurrency(code: string): void {
  write(BASE_CURRENCY_KEY, code);
  tellCloud();
}

export function loadCrmFlowsHome(): boolean {
  return read(FLOWS_HOME_KEY) === 'true';
}

export function saveCrmFlowsHome(shown: boolean): void {
  write(FLOWS_HOME_KEY, JSON.stringify(shown));
}

export function loadCrmHomeToolbar(): FlowsHomeToolbar {
  return parseRecord(read(FLOWS_HOME_TOOLBAR_KEY)) ?? {};
}

export function saveCrmHomeToolbar(toolbar: FlowsHomeToolbar): void {
  write(FLOWS_HOME_TOOLBAR_KEY, JSON.stringify(toolbar));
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
    const [baseCurrency, activeFlowId] = [textOf(crmUi['baseCurrency']), textOf(crmUi['activeFlowId'])];
    if (baseCurrency) write(BASE_CURRENCY_KEY, baseCurrency, owner);
    if (activeFlowId) write(ACTIVE_FLOW_KEY, activeFlowId, owner);
    return { baseCurrency, activeFlowId };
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

// Storage

function read(key: string): string {
  return tryStorage(() => localStorage.getItem(accountScopedKey(key))) ?? '';
}

function write(key: string, value: string, owner = getAccountLocalOwner()): void {
  tryStorage(() => localStorage.setItem(accountScopedKey(key, owner), value));
}
