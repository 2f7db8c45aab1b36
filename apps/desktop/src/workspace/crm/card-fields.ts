/** The fields that cards have without anybody adding them. */
import type { PropertyFieldKind } from '@quenvarlis/api-client';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';

export const LEAD_SOURCE_OPTIONS = [
  'Referido',
  'WhatsApp',
  'Sitio web',
  'Redes sociales',
  'Publicidad',
  'Evento',
  'Llamada',
  'Correo',
  'Odoo',
  'Otro',
];

export interface CardFieldCatalogEntry {
  readonly key: string;
  readonly labelKey: TextKey;
  readonly type: PropertyFieldKind;
  /** It can't be hidden. */
  readonly locked?: true;
  readonly salesOnly?: true;
  readonly system?: true;
  readonly options?: readonly string[];
}

export const BASE_CARD_FIELDS: readonly CardFieldCatalogEntry[] = [
  { key: 'name', labelKey: 'crm.name', type: 'text', locked: true },
  { key: 'company', labelKey: 'crm.company', type: 'text' },
  { key: 'phone', labelKey: 'crm.phone', type: 'tel' },
  { key: 'email', labelKey: 'crm.email', type: 'email' },
  {
    key: 'source',
    labelKey: 'crm.source',
    type: 'select',
    salesOnly: true,
    system: true,
    options: LEAD_SOURCE_OPTIONS,
  },
  { key: 'generatedAt', labelKey: 'crm.generatedAt', type: 'date', salesOnly: true },
  { key: 'expectedCloseDate', labelKey: 'crm.expectedClose', type: 'date', salesOnly: true },
  { key: 'tags', labelKey: 'crm.tags', type: 'tags' },
  { key: 'address', labelKey: 'crm.address', type: 'text' },
  { key: 'note', labelKey: 'crm.note', type: 'textarea' },
];

/** Of a flow that closes deals. */
export const SALES_CARD_FIELDS: readonly CardFieldCatalogEntry[] = [
  { key: 'name', labelKey: 'crm.field.name', type: 'text', locked: true },
  { key: 'expectedRevenue', labelKey: 'crm.field.value', type: 'currency' },
  { key: 'source', labelKey: 'crm.field.source', type: 'select', system: true, options: LEAD_SOURCE_OPTIONS },
  { key: 'probability', labelKey: 'crm.field.probability', type: 'number' },
];
