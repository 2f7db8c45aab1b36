/** Writes the paths of requests, so that nothing a caller hands in can change which endpoint is meant. */

/** Encodes what is put into it: path`/v1/reader/progress/${id}`. */
export function path(fixed: TemplateStringsArray, ...values: readonly (string | number)[]): string {
  return String.raw({ raw: fixed }, ...values.map(encodeURIComponent));
}

export type QueryFields = Readonly<Record<string, string | number | null | undefined>>;

/** The path with its query, and without a "?" where no field holds anything. */
export function withQuery(to: string, fields: QueryFields): string {
  const query = queryOf(fields);
  return query === '' ? to : `${to}?${query}`;
}

export function queryOf(fields: QueryFields): string {
  const given = Object.entries(fields).filter(([, value]) => value != null && value !== '');
  return new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString();
}
