/**
 * Puts the add-on's part around what the page calls on the engine. The page's own call always happens and always gets
 * the engine's answer; a fault of ours must never reach the page, so whatever we add runs inside `quietly`.
 */
type Around = (call: (args?: readonly unknown[]) => unknown, self: unknown, args: readonly unknown[]) => unknown;

/** A proxy and not a function of ours, so that the page still sees the engine's name, length and source text. */
export function wrapMethod(owner: object, name: string, around: Around): void {
  const original: unknown = Reflect.get(owner, name);
  if (typeof original === 'function') Reflect.set(owner, name, wrapped(original, around));
}

/** The same for the getter or setter of a property. False when the engine does not let it be replaced. */
export function wrapAccessor(owner: object, name: string, side: 'get' | 'set', around: Around): boolean {
  const descriptor = Reflect.getOwnPropertyDescriptor(owner, name);
  const original = descriptor?.[side];
  if (!original) return false;
  return Reflect.defineProperty(owner, name, { ...descriptor, [side]: wrapped(original, around) });
}

export function quietly<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}

function wrapped(original: object, around: Around): unknown {
  return new Proxy(original, {
    apply: (target, self, args: readonly unknown[]) =>
      around((changed = args) => Reflect.apply(target as () => unknown, self, changed), self, args),
  });
}
