/** Who brings the text of a meeting that runs into the note that shows it. Without an open note nobody does, and its rescue will. */
export interface LiveDelivery {
  /** Ends the meeting and puts its text into the note. It never fails: what does is shown, and can be tried again. */
  readonly stop: () => Promise<void>;
  /** The meeting goes on, and its block takes little room. */
  readonly background: () => void;
  /** Ends the meeting without its text, which can still be brought back. */
  readonly cancel: () => Promise<void>;
}

const deliveries = new Map<string, LiveDelivery>();

/** Gives the function that ends it. The note that was opened last has the meeting. */
export function registerLiveDelivery(recordingId: string, delivery: LiveDelivery): () => void {
  deliveries.set(recordingId, delivery);
  return () => {
    if (deliveries.get(recordingId) === delivery) deliveries.delete(recordingId);
  };
}

export function liveDeliveryEntry(recordingId: string): LiveDelivery | null {
  return deliveries.get(recordingId) ?? null;
}

export function forgetLiveDeliveryEntry(recordingId: string): void {
  deliveries.delete(recordingId);
}
