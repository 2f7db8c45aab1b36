/** Events that the page sends to the app. Nothing answers them. */
import { envelopeOf, postToApp } from './envelope';

export function sendEditorEvent(type: string, fields: Readonly<Record<string, unknown>> = {}): void {
  postToApp(envelopeOf('event', { type, ...fields }));
}

/** `durability` tells the app that an edit may not be stored. */
export function reportEditorError(error: unknown, durability = false): void {
  sendEditorEvent('error', { durability, message: error instanceof Error ? error.message : String(error) });
}

/** The code by which an event tells the app why a command failed. */
export function codeOf(failure: unknown, fallback: string): string {
  return (failure instanceof Error && failure.message) || fallback;
}
