/** Dates that models send as text. "next Friday" would reach the backend as no date at all. */
import { fieldsOf } from '@quenvarlis/api-client';
import { ToolRefusal } from '../results/tool-refusal';

const DATE_FIELDS = ['dueAt', 'generatedAt', 'expectedCloseDate'];

/** Gives the fields back; throws where one of them should be a date and isn't. An empty one clears it. */
export function requireIsoDates<Fields extends object>(fields: Fields): Fields {
  for (const name of DATE_FIELDS) {
    const value = fieldsOf(fields)[name];
    if (typeof value !== 'string' || !value || isIsoDate(value)) continue;
    const now = new Date().toISOString();
    throw new ToolRefusal(
      `${name} must be a date in ISO 8601, such as ${now}, which is now. Work out the date that "${value}" means and call again. Nothing was changed.`,
    );
  }
  return fields;
}

function isIsoDate(text: string): boolean {
  return /^\d{4}-\d\d-\d\d/.test(text) && !Number.isNaN(Date.parse(text));
}
