/** The fields of a store that say something: those that aren't as in a quiet one. */
export function whatDiffers(state: object, quiet: object): object {
  return Object.fromEntries(Object.entries(state).filter(([name, value]) => value !== Reflect.get(quiet, name)));
}
