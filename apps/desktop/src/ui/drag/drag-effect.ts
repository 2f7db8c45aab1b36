/** Tells the browser what a drag may do where it is dropped. */
export function setDragEffect(
  transfer: DataTransfer | null | undefined,
  effect: DataTransfer['effectAllowed'] = 'move',
): void {
  if (transfer) transfer.effectAllowed = effect;
}
