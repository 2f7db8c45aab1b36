/** Time zones by their names, such as "America/Bogota". Whether this browser knows one is found out once. */

const MOST_KNOWN = 32;
const known = new Map<string, boolean>();
let ofDevice: string | null | undefined;

export function isValidTimeZone(name: unknown): name is string {
  const zone = typeof name === 'string' ? name.trim() : '';
  if (zone === '') return false;
  const answer = known.get(zone) ?? formatsIn(zone);
  if (!known.has(zone)) {
    const [oldest] = known.keys();
    if (known.size >= MOST_KNOWN && oldest !== undefined) known.delete(oldest);
    known.set(zone, answer);
  }
  return answer;
}

function formatsIn(timeZone: string): boolean {
  try {
    new Intl.DateTimeFormat('en-US', { timeZone }).format(0);
    return true;
  } catch {
    return false;
  }
}

/** Null where the device names none that the browser knows. */
export function systemTimeZone(): string | null {
  if (ofDevice === undefined) {
    const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
    ofDevice = isValidTimeZone(timeZone) ? timeZone : null;
  }
  return ofDevice;
}
