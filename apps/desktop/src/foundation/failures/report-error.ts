/**
 * Where failures end that no caller handles: one line in the host's error log, and one notification for the person, in
 * words made for people. A failure that repeats joins the notification that is still unread. Reporting never throws.
 */
import { appendErrorLog } from './error-log';
import { useNotificationsStore } from './notifications';
import { type PersonFacingFailure, toPersonFacingError } from './person-facing';

export interface ReportOptions {
  /** Shown in place of the classified message. */
  readonly message?: string;
  readonly actionId?: string;
  readonly source?: string;
  readonly mustSee?: boolean;
  readonly turnId?: string;
}

interface ErrorReport {
  readonly message: string;
  readonly detail: string;
  readonly context: string;
  readonly source: string;
  readonly actionId?: string;
  readonly mustSee?: true;
  readonly error: unknown;
  readonly cancelled: boolean;
}

/** Shows a report and gives the id of the item that it made, if any. */
export type ReportSink = (report: ErrorReport) => string | undefined;

/** `context` is the dotted name of what failed: "auth.desktopHandoff". */
export function reportError(
  context: string,
  failure: unknown,
  options: ReportOptions = {},
  sink: ReportSink = currentSink,
): void {
  const classified = toPersonFacingError(failure);
  const message = options.message || classified.message;
  const actionId = options.actionId || classified.actionId;
  const detail = `[${classified.code}]${options.turnId ? ` turn=${options.turnId}` : ''}`;
  const stack = failure instanceof Error && failure.stack ? `\n${failure.stack}` : '';
  appendErrorLog(context, `${classified.code}: ${message}`, `${detail} ${classified.technical}${stack}`);

  const shown = sink === showInInbox && !classified.cancelled && shownItem(context, message, failure, classified);
  if (shown) {
    rememberItem(failure, shown);
    if (actionId) useNotificationsStore.getState().attachAction(shown, actionId);
    if (options.mustSee) useNotificationsStore.getState().markMustSee(shown);
    return;
  }
  const id = sink({
    message,
    detail,
    context,
    source: options.source || 'renderer',
    actionId,
    ...(options.mustSee && { mustSee: true }),
    error: failure,
    cancelled: classified.cancelled,
  });
  if (!id) return;
  rememberItem(failure, id);
  if (classified.code === 'NETWORK') rememberNetwork(context, message, id);
}

/** Only the line in the host's error log: for failures that the person needn't know of. */
export function logErrorOnly(context: string, failure: unknown, message?: string): void {
  const classified = toPersonFacingError(failure);
  const { code, technical } = classified;
  appendErrorLog(context, `${code}: ${message || classified.message}`, `[${code}] ${technical}`);
}

const showInInbox: ReportSink = ({ error, cancelled, ...input }) => {
  const { pushError, pushLog } = useNotificationsStore.getState();
  if (!cancelled) return pushError(input, error);
  pushLog(input, 'info');
  return undefined;
};

let currentSink = showInInbox;

/** Sends reports elsewhere, for a window without an inbox. Without a sink they go to the inbox again. */
export function setReportErrorSink(sink?: ReportSink): void {
  currentSink = sink ?? showInInbox;
}

const SAME_OUTAGE_MS = 10_000;

/** The item that each failure made, for as long as the failure itself lives. */
const itemOfFailure = new WeakMap<object, string>();
const networkItems = new Map<string, { readonly id: string; readonly time: number }>();

/** The unread item that already tells of this: the same failure, or the same loss of the network a moment ago. */
function shownItem(
  context: string,
  message: string,
  failure: unknown,
  { code }: PersonFacingFailure,
): string | undefined {
  const own = isObject(failure) ? itemOfFailure.get(failure) : undefined;
  if (own && isUnread(own)) return own;
  const outage = code === 'NETWORK' ? networkItems.get(JSON.stringify([context, message])) : undefined;
  return outage && Date.now() - outage.time < SAME_OUTAGE_MS && isUnread(outage.id) ? outage.id : undefined;
}

/** For an item that tells of the failure in words of its own: reports of it join that one. */
export function rememberItem(failure: unknown, id: string): void {
  if (isObject(failure)) itemOfFailure.set(failure, id);
}

function rememberNetwork(context: string, message: string, id: string): void {
  const now = Date.now();
  if (networkItems.size > 200) {
    for (const [key, { time }] of networkItems) if (now - time >= SAME_OUTAGE_MS) networkItems.delete(key);
  }
  networkItems.set(JSON.stringify([context, message]), { id, time: now });
}

function isUnread(id: string): boolean {
  return useNotificationsStore.getState().items.some((item) => item.id === id && !item.read);
}

function isObject(value: unknown): value is object {
  return (typeof value === 'object' && value !== null) || typeof value === 'function';
}
