/** Lists by the values of custom fields. The backend looks through all entities; no page that is at hand is filtered here. */
import { fieldsOf } from '@quenvarlis/api-client';
import { ToolRefusal } from '../results/tool-refusal';

interface PropertyTransport {
  list(page: { readonly numItems: number; readonly cursor: string | null }): Promise<unknown>;
  queryEntities(args: object): Promise<unknown>;
}

export function usesPropertyQuery(input: object): boolean {
  const { propertyFilters, propertySort, propertyCatalog } = fieldsOf(input);
  return propertyFilters !== undefined || propertySort !== undefined || propertyCatalog === true;
}

/** The catalog of fields when that is asked for. The aggregator is the folder, project or flow to look in. */
export function runPropertyQuery(
  transport: PropertyTransport | undefined,
  entityType: 'note' | 'task' | 'lead',
  input: object,
  aggregatorId?: string,
): Promise<unknown> {
  if (!transport) throw new ToolRefusal('El transporte de propiedades no está disponible');
  const { limit, propertyCursor, propertyCatalog, propertyFilters, propertySort, status } = fieldsOf(input);
  const cursor = typeof propertyCursor === 'string' ? propertyCursor : null;
  const paginationOpts = { numItems: Math.min(100, Number(limit) || 40), cursor };
  if (propertyCatalog === true) return transport.list(paginationOpts);
  return transport.queryEntities({
    entityType,
    ...(aggregatorId !== undefined && { aggregatorId }),
    ...(typeof status === 'string' && { status }),
    filters: propertyFilters ?? [],
    ...(propertySort !== undefined && { sort: propertySort }),
    paginationOpts,
  });
}
