/**
 * Brings to the cloud the cards that an older version kept on this device alone. Each is sent under an id made of its old one, so
 * that nothing arrives twice, and what failed is tried again after the next start.
 */
import { fieldsOf, trimmedText } from '@/domain/unknown-value';
import { isAccountLocalOwner, readAccountLocal } from '@/foundation/account/account-local';
import { accountText } from '@/foundation/account/account-record';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import type { CrmSnapshot } from '../crm-answers';
import { crmBackend } from '../crm-backend';
import { CRM_LEGACY_LEADS_KEY, CRM_LEGACY_STATE_KEY } from '../crm-constants';
import { rowsFrom } from '../crm-rows';
import { resolveFlowPresetId } from '../flow-preset';
import type { CrmFlow, CrmLead } from '../flow-records';
import { normalizeCrmLead } from '../normalize-card';
import { DEFAULT_CRM_FLOW, normalizeCrmFlow } from '../normalize-flow';

/**
 * The time stands under this key for each account once its import went through, so a new name here
 * would send every account through the import again.
 */
const CRM_LOCAL_IMPORT_KEY = 'quenvarlis-crm-local-import-v1';

/** When it was done. */
const importedAt = accountText({ key: CRM_LOCAL_IMPORT_KEY, read: (time) => time });

/**
 * Accounts whose import was begun since the page loaded.
 */
const begun = new Set<string>();

/** Gives the number of cards that were made; once for each account while the page lives. */
export async function runLegacyCrmImportOnce(ownerId: string | null): Promise<number> {
  if (!ownerId || begun.has(ownerId) || typeof localStorage === 'undefined') return 0;
  // Noted before anything is awaited, so that a second call during the import gives 0 instead of
  // running beside it. The entry stays after a failure too, which is why another try has to wait
  // until the page is loaded again.
  begun.add(ownerId);
  return importLegacyLocalCrm(ownerId);
}

/**
 * Reads the old cards, sends them through importCards and notes the time only if nothing failed
 * and the same account is still signed in. The number counts the cards made in this run, even when
 * others failed. If the first listing of the cloud fails, the promise rejects, since only the
 * reading is caught here.
 */
export async function importLegacyLocalCrm(ownerId: string): Promise<number> {
  if (importedAt.get(ownerId) !== null) return 0;
  const finish = () => importedAt.set(new Date().toISOString(), ownerId);

  let legacy: LegacyCrm;
  try {
    legacy = readLegacyCrm(ownerId);
  } catch (failure) {
    // JSON.parse throws on damaged text. Without the done mark, the same text is read again after
    // the next start.
    reportError('crm.localImport.read', failure, { message: translateNow('crm.localImport.unreadable') });
    return 0;
  }
  // With no cards left the backend isn't asked at all. Old flows without cards are not brought
  // over.
  if (legacy.leads.length === 0) {
    finish();
    return 0;
  }

  const { made, failed, isOwner } = await importCards(legacy, ownerId);
  // Another account is signed in by now, so it sees no message about these cards, and the import
  // stays open for its owner.
  if (!isOwner) return made;
  const { push } = useNotificationsStore.getState();
  // The mark stays unset as soon as one card failed. The next run goes through all cards again,
  // and importCards skips those that the cloud already has.
  if (failed > 0) push(translateNow('crm.localImport.failed', { count: failed }), 'error');
  else {
    finish();
    if (made > 0) push(translateNow('crm.localImport.done', { count: made }), 'info');
  }
  return made;
}

interface LegacyCrm {
  readonly flows: readonly CrmFlow[];
  readonly leads: readonly CrmLead[];
}

/**
 * Takes flows and cards from the state if there is one, and otherwise the cards alone from the
 * other key. Deleted flows and archived or deleted cards are left out, so a card can name a flow
 * that isn't in the result.
 */
function readLegacyCrm(ownerId: string): LegacyCrm {
  // A missing entry becomes the text 'null' and so parses to null, which the next lines take as
  // "no state".
  const parsed = (key: string): unknown => JSON.parse(readAccountLocal(key, ownerId) ?? 'null');
  const state = parsed(CRM_LEGACY_STATE_KEY);
  // Only a state of null leads to the other key. A state that is there but holds no cards doesn't
  // fall back to it.
  const { flows, leads } = state === null ? { flows: [], leads: parsed(CRM_LEGACY_LEADS_KEY) } : fieldsOf(state);
  return {
    flows: rowsFrom(flows, normalizeCrmFlow).filter(({ deletedAt }) => !deletedAt),
    leads: rowsFrom(leads, (lead) => normalizeCrmLead(lead)).filter(
      ({ archivedAt, deletedAt }) => !archivedAt && !deletedAt,
    ),
  };
}

async function importCards({ flows, leads }: LegacyCrm, ownerId: string) {
  const cloud = await crmBackend.list();
  // Holds both ids of each cloud card, because a card may be there under its old id or under the
  // request id made of it.
  const known = new Set(cloud.leads.flatMap(({ id, requestId = id }) => [id, requestId]));
  const flowOf = flowFinder(cloud, ownerId);
  let [made, failed] = [0, 0];
  for (const lead of leads) {
    // Cards of an earlier, partly failed run are recognised here.
    if (known.has(lead.id) || known.has(legacyImportRequestId(lead.id))) continue;
    // Undefined if the card's flow was deleted or isn't stored; flowOf then picks one from the
    // cloud.
    const legacyFlow = flows.find(({ id }) => id === lead.flowId);
    try {
      const flow = await flowOf(lead, legacyFlow);
      // Finding the flow may have waited for the backend, and the account may have changed in that
      // time.
      requireOwner(ownerId);
      await crmBackend.createLead(legacyLeadCreateInput(lead, flow, legacyFlow));
      made += 1;
    } catch (failure) {
      // After a change of account the rest would fail as well, so the loop ends, and this card
      // isn't counted as failed. Any other failure costs only the one card.
      if (!isAccountLocalOwner(ownerId)) break;
      failed += 1;
      reportError('crm.localImport.card', failure);
    }
  }
  return { made, failed, isOwner: isAccountLocalOwner(ownerId) };
}

/** To be called before each write, which would land in the account of now. */
function requireOwner(ownerId: string): void {
  if (!isAccountLocalOwner(ownerId)) throw new Error('Another account has signed in');
}

/** Gives the function that finds the flow of the cloud for a card, or makes it as it was on this device. */
function flowFinder(first: CrmSnapshot, ownerId: string) {
  // Flows already settled, by request id, so that cards of the same flow neither search nor create
  // it again.
  const found = new Map<string, CrmFlow>();
  let cloud = first;
  // Looks in the latest listing, since cloud is replaced after a flow is made.
  const made = (requestId: string) => cloud.flows.find(({ creationRequestId }) => creationRequestId === requestId);

  return async (lead: CrmLead, legacyFlow: CrmFlow | undefined): Promise<CrmFlow> => {
    // Cards without an old flow share one request id for each account, so at most one flow has to
    // stand in for all of them.
    const requestId = legacyImportRequestId(legacyFlow?.id ?? `local-default-${ownerId}`);
    const known = found.get(requestId);
    if (known) return known;
    // Only for cards without an old flow: the default flow of the cloud, or else its first. A card
    // with an old flow skips this and takes nothing but the flow made under that flow's request
    // id.
    const usual = legacyFlow ? undefined : (cloud.flows.find(({ isDefault }) => isDefault) ?? cloud.flows[0]);
    let flow = usual ?? made(requestId);
    if (!flow) {
      requireOwner(ownerId);
      await crmBackend.createFlow(legacyFlowCreateInput(requestId, legacyFlow));
      // Listed anew because the card needs the new flow with its id and the ids of its stages, as
      // the cloud has them.
      cloud = await crmBackend.list();
      flow = made(requestId);
    }
    // Caught in importCards, where it counts this card as failed. Nothing was put into found, so
    // the next card of the flow tries again.
    if (!flow) throw new Error(translateNow('crm.localImport.flowMissing', { name: lead.name }));
    found.set(requestId, flow);
    return flow;
  };
}

/**
 * Describes the flow to be made, from the old one or from the default one. The stages go without
 * their ids, which is why legacyLeadCreateInput can also match them by name.
 */
function legacyFlowCreateInput(requestId: string, legacyFlow: CrmFlow | undefined) {
  const source = legacyFlow ?? DEFAULT_CRM_FLOW;
  const presetId = resolveFlowPresetId(source) === 'ventas' ? 'ventas' : source.presetId;
  return withoutUndefined({
    requestId,
    name: legacyFlow?.name ?? translateNow('crm.preset.ventas.name'),
    flowType: source.flowType,
    presetId,
    stages: source.stages.map(({ name, kind, probability, color, wipLimit }) =>
      withoutUndefined({ name, kind, probability, color, wipLimit }),
    ),
    fields: legacyFlow?.fields,
    currency: source.currency,
  });
}

/**
 * Translates the card's old stage into one of the cloud flow. If neither id nor name fits, stage
 * is undefined.
 */
function legacyLeadCreateInput(lead: CrmLead, flow: CrmFlow, legacyFlow: CrmFlow | undefined) {
  const formOf = (name: string | undefined) => trimmedText(name).toLowerCase();
  const stageName = formOf(legacyFlow?.stages.find(({ id }) => id === lead.stage)?.name);
  // Takes the first stage that has the same id or the same name, apart from case and outer blanks:
  // "Won " finds "won". An empty stageName is passed over, or a stage without a name would match.
  const stage = flow.stages.find(({ id, name }) => id === lead.stage || (stageName && formOf(name) === stageName));
  return withoutUndefined({
    requestId: legacyImportRequestId(lead.id),
    flowId: flow.id,
    stage: stage?.id,
    name: lead.name,
    company: lead.company,
    phone: lead.phone,
    country: lead.country,
    email: lead.email,
    address: lead.address,
    note: lead.note,
    expectedRevenue: lead.expectedRevenue,
    currency: lead.currency,
    revenueKind: lead.revenueKind,
    billingCadence: lead.billingCadence,
    generatedAt: lead.generatedAt,
    tags: lead.tags,
    source: lead.source,
    lostReason: lead.lostReason,
    probability: lead.probability ?? undefined,
    expectedCloseDate: lead.expectedCloseDate || undefined,
    customFields: lead.customFields.map(({ key, value }) => ({ key, value: String(value) })),
  });
}

/** The old id, as far as the backend takes it. */
export function legacyImportRequestId(localId: string): string {
  // Example: "crm-1700000000000" fits as it is. "a.1" becomes "a-1", which is shorter than the 8
  // characters asked for, and so ends as "local-a-1". The same old id has to give the same result
  // in every run, because importCards recognises sent cards by it.
  const id = localId.replace(/[^\w-]/g, '-');
  return /^[A-Za-z0-9][\w-]{7,127}$/.test(id) ? id : `local-${id}`.slice(0, 128);
}
