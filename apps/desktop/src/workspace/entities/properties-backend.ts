/** Custom fields on the reactive backend. Whoever shows them hears of each change as a window event. */
import { createPropertiesBackend } from '@quenvarlis/api-client';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';

export const PROPERTIES_CHANGED_EVENT = 'quenvarlis:properties-changed';

export const propertiesBackend = createPropertiesBackend({
  query: (name, args) => backendQuery(name, { ...args }),
  async mutation(name, args) {
    const result = await backendMutation(name, { ...args });
    // It only brings older values into their present form.
    if (name !== 'properties:materializeEntity') window.dispatchEvent(new Event(PROPERTIES_CHANGED_EVENT));
    return result;
  },
});
