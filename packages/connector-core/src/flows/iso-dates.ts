/** Dates that models send as text. "next Friday" would reach the backend as no date at all, and February 30 as a day in March. */
import { fieldsOf, isCalendarDate, isInstant } from '@quenvarlis/api-client';
import { ToolRefusal } from '../results/tool-refusal';

const DATE_FIELDS = ['dueAt', 'generatedAt', 'expectedCloseDate'];

/**
 * Gives the fields back, with the moment at which something is due; throws where one of them should be a date and isn't. An empty one
 * clears it.
 */
export function requireIsoDates<Fields extends object>(fields: Fields): Fields {
  for (const name of DATE_FIELDS) {
    const value = fieldsOf(fields)[name];
    if (typeof value !== 'string' || !value || isIsoDate(value)) continue;
    const now = new Date().toISOString();
    throw new ToolRefusal(
      `${name} must be a date in ISO 8601, such as ${now}, which is now. Work out the date that "${value}" means and call again. Nothing was changed.`,
    );
  }
  const { dueAt } = fieldsOf(fields);
  return typeof dueAt === 'string' && dueAt ? { ...fields, dueAt: momentOf(dueAt) } : fields;
}

function isIsoDate(text: string): boolean {
  return isCalendarDate(text.slice(0, 10)) && !Number.isNaN(Date.parse(text));
}

/** Without a time zone it is one on the clock of this device, which is the person's: the backend would take it for UTC. */
function momentOf(text: string): string {
  const written = text.length > 10 ? text : `${text}T00:00`;
  return isInstant(text) ? text : new Date(written).toISOString();
}
