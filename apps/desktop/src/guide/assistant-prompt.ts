/** Asks the assistant's panel and the composer of tasks to open, from anywhere. They listen on the window. */
export const OPEN_ASSISTANT_EVENT = 'qv-open-assistant';
export const OPEN_TASK_COMPOSER_EVENT = 'qv-open-task-composer';

export interface PendingAssistantPrompt {
  readonly text: string;
  /** Or the person sends it. */
  readonly send: boolean;
  readonly noteId?: string;
}

let pending: PendingAssistantPrompt | null = null;

export function requestAssistantOpen(): void {
  globalThis.dispatchEvent?.(new Event(OPEN_ASSISTANT_EVENT));
}

export function requestTaskComposer(): void {
  globalThis.dispatchEvent?.(new Event(OPEN_TASK_COMPOSER_EVENT));
}

/** Keeps a request for the assistant's next start; an empty one clears it. */
export function setPendingAssistantPrompt(
  written: string,
  { send = false, noteId }: { readonly send?: boolean; readonly noteId?: string } = {},
): void {
  const text = written.trim();
  pending = text === '' ? null : { text, send, ...(noteId !== undefined && { noteId }) };
}

/** For the window's shell, which shows the page of the notes with the assistant or without it. */
export function hasPendingAssistantPrompt(): boolean {
  return pending !== null;
}

/** For the assistant's panel, when it opens. */
export function takePendingAssistantPrompt(): PendingAssistantPrompt | null {
  const taken = pending;
  pending = null;
  return taken;
}
