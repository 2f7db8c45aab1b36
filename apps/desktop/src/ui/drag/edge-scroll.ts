/**
 * How many pixels a list scrolls in one step while something is dragged near its start or end: more the closer the
 * pointer is to the edge, negative towards the start. All positions are along the list's scroll axis.
 */
export function edgeAutoScrollStep(pointer: number, start: number, end: number, edge = 96, maxStep = 22): number {
  if (end <= start || edge <= 0 || maxStep <= 0) return 0;
  const zone = Math.min(edge, (end - start) / 2);
  const nearStart = pointer - start <= end - pointer;
  const depth = zone - (nearStart ? pointer - start : end - pointer);
  if (depth <= 0) return 0;
  const step = Math.max(1, Math.round(maxStep * Math.min(1, depth / zone)));
  return nearStart ? -step : step;
}
