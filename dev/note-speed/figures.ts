/** Takes the same figures of two pages in turn, so that a busy machine is as busy for both, and shows them side by side. */

const OPENINGS = 7;

/** The first opening of each doesn't count: the browser itself still starts. */
export async function inTurn<Figures>(
  addresses: readonly string[],
  open: (address: string) => Promise<Figures>,
): Promise<Figures[][]> {
  const all = addresses.map((): Figures[] => []);
  for (const address of addresses) await open(address);
  for (let opening = 0; opening < OPENINGS; opening += 1) {
    for (const [index, address] of addresses.entries()) all[index]?.push(await open(address));
  }
  return all;
}

/** On a busy machine the quickest opening says more than the median. */
export function showFigures(
  name: string,
  [ours = [], others = []]: readonly (readonly number[])[],
  otherName = 'framework',
): void {
  const [median, quickest] = [middleOf, (values: readonly number[]) => Math.min(...values)].map((figure) => {
    const [own, other] = [figure(ours), figure(others)];
    return `${own.toFixed(0)} ms, ${otherName} ${other.toFixed(0)}, ${(own / other).toFixed(2)} times`;
  });
  console.log(`${name}: ${median} (quickest: ${quickest})`);
}

function middleOf(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
