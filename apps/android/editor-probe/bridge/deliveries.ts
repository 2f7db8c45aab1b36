/**
 * Which of the texts that the app inserted the note holds. The app learns of a change with the next request that it
 * confirms; what changes while a request is on its way waits for the one after.
 */
interface DeliveryReports {
  readonly deliveries?: readonly string[];
  readonly undeliveries?: readonly string[];
}

export const deliveries = {
  /** Ids of all inserted texts in the note. */
  delivered: new Set<string>(),
  /** Those that the app hasn't heard of. */
  pending: new Set<string>(),
  /** Taken out again, and the app hasn't heard of it. */
  undelivered: new Set<string>(),
};

/** The next request tells the app that the note holds these texts. */
export function markDelivered(ids: readonly string[]): void {
  for (const id of ids) {
    deliveries.undelivered.delete(id);
    deliveries.delivered.add(id);
    deliveries.pending.add(id);
  }
}

/** The next request tells the app that the note holds these texts no more. */
export function markRetracted(ids: readonly string[]): void {
  for (const id of ids) {
    deliveries.undelivered.add(id);
    forgetDelivery(id);
  }
}

/** Forgets a text that came, so that the app can send it again. */
export function forgetDelivery(id: string): void {
  deliveries.delivered.delete(id);
  deliveries.pending.delete(id);
}

/** Whether the app is still to hear of a text that came or went. */
export function hasDeliveryReports(): boolean {
  return deliveries.pending.size > 0 || deliveries.undelivered.size > 0;
}

export function withDeliveryReports<Payload extends object>(payload: Payload): Payload & DeliveryReports {
  const { pending, undelivered } = deliveries;
  return {
    ...payload,
    ...(pending.size > 0 && { deliveries: [...pending] }),
    ...(undelivered.size > 0 && { undeliveries: [...undelivered] }),
  };
}

/** For what a confirmed request carried. */
export function clearDeliveryReports(sent: DeliveryReports): void {
  for (const id of sent.deliveries ?? []) deliveries.pending.delete(id);
  for (const id of sent.undeliveries ?? []) deliveries.undelivered.delete(id);
}
