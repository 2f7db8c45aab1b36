/** An id that nothing else has. Pages of a plain-HTTP origin are offered no UUIDs. */
export function randomId(): string {
  if ('randomUUID' in crypto) return crypto.randomUUID();
  return `${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`;
}
