/** The fixed words of flows and their cards, as the backend knows them. */

/** The flow that everybody has. */
export const DEFAULT_FLOW_ID = 'default';

/**
 * The types in these lists are derived from the values, so adding or removing a word changes both
 * the run-time list and what the compiler accepts.
 */
export const CRM_CURRENCIES = ['MXN', 'USD', 'EUR', 'DOP', 'COP', 'CLP', 'ARS', 'PEN', 'BRL', 'CAD', 'GBP'] as const;
export type CrmCurrency = (typeof CRM_CURRENCIES)[number];

/**
 * The dial code doesn't identify a country: the United States, the Dominican Republic and Canada
 * share +1. OTHER has an empty dial code, so text built from it has to allow for that.
 */
export const CRM_COUNTRIES = [
  { code: 'MX', name: 'Mexico', dialCode: '+52', defaultCurrency: 'MXN', flag: '🇲🇽' },
  { code: 'US', name: 'United States', dialCode: '+1', defaultCurrency: 'USD', flag: '🇺🇸' },
  { code: 'DO', name: 'Dominican Republic', dialCode: '+1', defaultCurrency: 'DOP', flag: '🇩🇴' },
  { code: 'CO', name: 'Colombia', dialCode: '+57', defaultCurrency: 'COP', flag: '🇨🇴' },
  { code: 'CL', name: 'Chile', dialCode: '+56', defaultCurrency: 'CLP', flag: '🇨🇱' },
  { code: 'AR', name: 'Argentina', dialCode: '+54', defaultCurrency: 'ARS', flag: '🇦🇷' },
  { code: 'PE', name: 'Peru', dialCode: '+51', defaultCurrency: 'PEN', flag: '🇵🇪' },
  { code: 'BR', name: 'Brazil', dialCode: '+55', defaultCurrency: 'BRL', flag: '🇧🇷' },
  { code: 'CA', name: 'Canada', dialCode: '+1', defaultCurrency: 'CAD', flag: '🇨🇦' },
  { code: 'ES', name: 'Spain', dialCode: '+34', defaultCurrency: 'EUR', flag: '🇪🇸' },
  { code: 'OTHER', name: 'Other', dialCode: '', defaultCurrency: 'USD', flag: '🏳️' },
] as const satisfies readonly {
  readonly code: string;
  readonly name: string;
  readonly dialCode: string;
  /**
   * Checked through satisfies, so a country can't name a currency that is missing above, while the
   * codes keep their literal types for CrmCountry.
   */
  readonly defaultCurrency: CrmCurrency;
  readonly flag: string;
}[];
export type CrmCountry = (typeof CRM_COUNTRIES)[number]['code'];

export const CRM_ACTIVITY_TYPES = ['call', 'email', 'meeting', 'todo', 'upload', 'note'] as const;
export type CrmActivityType = (typeof CRM_ACTIVITY_TYPES)[number];

/**
 * Code elsewhere compares these words as plain text. In crm-rows.ts 'lead_created' decides how the
 * time of an event is read, so a renamed word has to change there, too.
 */
export const CRM_CARD_EVENT_TYPES = [
  'lead_created',
  'lead_updated',
  'lead_deleted',
  'stage_changed',
  'activity_scheduled',
  'activity_done',
  'activity_canceled',
  'activity_linked',
  'note_added',
  'note_linked',
  'affair_linked',
  'automation_run',
] as const;
export type CrmCardEventType = (typeof CRM_CARD_EVENT_TYPES)[number];

/**
 * What starts a rule. A rule pairs one trigger with one action of the list below, such as
 * 'stage_entered' with 'move_stage'.
 */
export const CRM_TRIGGER_TYPES = [
  'entity_created',
  'next_step_completed',
  'inactivity',
  'stage_entered',
  'field_crossed_number',
  'date_offset',
  'blocked_duration',
] as const;
export type CrmTriggerType = (typeof CRM_TRIGGER_TYPES)[number];

export const CRM_ACTION_TYPES = [
  'create_task',
  'repeat_task',
  'create_related_card',
  'assign_owner',
  'record_won',
  'move_stage',
  'mark_urgent',
  'mark_critical',
  'record_duration',
  'cycle_schedule_next',
] as const;
export type CrmActionType = (typeof CRM_ACTION_TYPES)[number];

/** Closing a deal, a board of states, or progress. */
export const CRM_FLOW_TYPES = ['cierre', 'estado', 'progreso'] as const;
/**
 * These Spanish words are stored values, not labels for the screen. A flow without usable stages
 * gets those of its type.
 */
export type CrmFlowType = (typeof CRM_FLOW_TYPES)[number];

/** Of older versions, which kept flows on this device; read once, for the import. */
export const CRM_LEGACY_LEADS_KEY = 'quenvarlis-crm-leads-v1';
/**
 * The ending is part of each key. With another number the old entry wouldn't be found.
 */
export const CRM_LEGACY_STATE_KEY = 'quenvarlis-crm-state-v2';
