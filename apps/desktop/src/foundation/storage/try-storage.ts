/**
 * Runs a step that needs local storage, for what the app can do without: storage may be missing, closed or full, and what
 * it holds may be damaged. Then there is no result.
 */
export function tryStorage<Result>(step: () => Result): Result | undefined {
  try {
    return step();
  } catch {
    return undefined;
  }
}
