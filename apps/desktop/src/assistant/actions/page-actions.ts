/**
 * What the actions need that only this page can do, such as notes in vaults, attachments and the web. The features that can do it
 * register here. Without them such an action says that it isn't there.
 */
import type { UnknownRecord } from '@/domain/unknown-value';

export interface PageActionContext {
  readonly signal?: AbortSignal;
  /** The conversation whose attachments the action may use. */
  readonly attachmentScope?: string;
  /** Under which the turn hands over files. */
  readonly deliverySessionId?: string;
  /** What the action's own preparation gave. */
  readonly prepared?: unknown;
  /** Of the text that a new one may replace. Where another one stands by now, the action must leave it. */
  readonly expectedContentHash?: string;
}

export interface PreparationContext extends Pick<PageActionContext, 'signal' | 'attachmentScope'> {
  /** Of the place in the note at which something is put. */
  readonly anchorFingerprint?: string;
}

export interface PageAction {
  /**
   * Gives what the model reads. Who hands out a note's text adds its `content_hash`, and with a part of it `charOffset` and
   * `totalChars`: without these the turn can't put a new text in its place.
   */
  readonly run: (input: UnknownRecord, context: PageActionContext) => Promise<unknown>;
  /** Under one request the write is done once, and answers the same again. What it answers is short, for it is kept. */
  readonly isDoneOnce?: true;
  /** Runs before anything is locked, and may take long. */
  readonly prepare?: (input: UnknownRecord, context: PreparationContext) => Promise<unknown>;
  /** Takes back what was prepared, when the action wasn't carried out. */
  readonly discard?: (prepared: unknown) => unknown;
}

const actions = new Map<string, PageAction>();

/** Registers actions that run in this page, by the handler keys of the catalog. */
export function registerPageActions(registered: Readonly<Record<string, PageAction>>): void {
  for (const [handlerKey, action] of Object.entries(registered)) actions.set(handlerKey, action);
}

export function pageActionFor(handlerKey: string): PageAction | undefined {
  return actions.get(handlerKey);
}
