/** What the backend can be asked and told about custom fields, and about the views over them. */

export interface BackendCaller {
  /**
   * Both functions are taken out of their object below, so they must work without `this`. Results
   * are unknown: whoever asks has to check their shape.
   */
  query(name: string, args: object): Promise<unknown>;
  mutation(name: string, args: object): Promise<unknown>;
}

export interface PageRequest {
  readonly numItems: number;
  readonly cursor: string | null;
}

/** An aggregator is a folder, a project or a flow: what a set of fields belongs to. */
export function createPropertiesBackend({ query, mutation }: BackendCaller) {
  // The methods only put the arguments under the names the backend is asked with and return the
  // caller's promise. Nothing is checked, cached or retried here, so a rejection reaches whoever
  // called.
  return {
    listViews: (aggregator: unknown) => query('properties:listViews', { aggregator }),
    // A filter that is undefined is left out of the arguments altogether, while null is sent as a
    // value.
    saveView: (aggregator: unknown, name: string, view: unknown, clientFilter?: unknown) =>
      mutation('properties:saveView', { aggregator, name, view, ...(clientFilter !== undefined && { clientFilter }) }),
    // The changes are spread last, so a `viewId` or `aggregator` among them would replace the
    // argument of that name.
    updateView: (aggregator: unknown, viewId: string, changes: object) =>
      mutation('properties:updateView', { aggregator, viewId, ...changes }),
    deleteView: (aggregator: unknown, viewId: string) => mutation('properties:deleteView', { aggregator, viewId }),

    // The arguments go through untouched, so the caller must build them with the names the backend
    // expects. The same holds for the other methods that take `args`.
    queryEntities: (args: object) => query('properties:queryEntities', args),
    search: (text: string, paginationOpts: PageRequest) => query('properties:search', { text, paginationOpts }),
    readEntity: (entity: unknown, includeDeleted = false) => query('properties:readEntity', { entity, includeDeleted }),
    materializeEntity: (entity: unknown) => mutation('properties:materializeEntity', { entity }),

    list: (paginationOpts: PageRequest, trash = false) => query('properties:list', { paginationOpts, trash }),
    createDefinition: (definition: object) => mutation('properties:createDefinition', { definition }),
    updateDefinition: (args: object) => mutation('properties:updateDefinition', args),
    previewDefinition: (args: object) => query('properties:previewDefinition', args),

    getTemplate: (aggregator: unknown) => query('properties:getTemplate', { aggregator }),
    materializeTemplate: (aggregator: unknown) => mutation('properties:materializeTemplate', { aggregator }),
    // Leaving out the layout sends no such key, which the backend can tell from a layout of null.
    // The revision is always sent, so callers need to have read one first.
    setTemplate: (aggregator: unknown, fields: readonly object[], expectedRevision: number, layout?: unknown) => {
      const template = { aggregator, fields, expectedRevision };
      return mutation('properties:setTemplate', layout === undefined ? template : { ...template, layout });
    },

    write: (args: object) => mutation('properties:write', args),
    editReceipt: (entity: unknown, operationId: string) => query('properties:editReceipt', { entity, operationId }),
    queryValues: (args: object) => query('properties:queryValues', args),
    history: (entity: unknown, fieldId: string, paginationOpts: PageRequest) =>
      query('properties:history', { entity, fieldId, paginationOpts }),
    conflicts: (entity: unknown, paginationOpts: PageRequest) =>
      query('properties:conflicts', { entity, paginationOpts }),
  };
}
