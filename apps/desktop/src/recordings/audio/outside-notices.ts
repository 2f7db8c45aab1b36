/** What a meeting tells as notifications of the system, for a person who isn't looking at the meeting, or not at the app at all. */
import { appendErrorLog } from '@/foundation/failures/error-log';
import { logText } from '@/foundation/failures/technical-text';
import { type DesktopBridge, getDesktopBridge } from '@/foundation/host/desktop-bridge';

type FindElement = () => Element | null | undefined;

const places = new Set<FindElement>();

/** For a view that shows the notices: where it is. Gives the function that ends it. */
export function registerNoticeVisibilityCheck(find: FindElement): () => void {
  places.add(find);
  return () => places.delete(find);
}

/** A view without an element counts: it is only just being drawn. */
function isMeetingInSight(): boolean {
  return document.hasFocus() && [...places].some((find) => !find()?.closest('[hidden], [inert]'));
}

export function isWindowInFront(): boolean {
  return typeof document === 'undefined' || document.hasFocus();
}

const open = new Set<string>();

export function openOutsideKinds(): readonly string[] {
  return [...open];
}

const tagOf = (kind: string) => `meeting.notice.${kind}`;

interface OutsideNotice {
  readonly title: string;
  readonly body: string;
  readonly urgent?: boolean;
}

export interface SystemNotice extends OutsideNotice {
  /** Closes it. Another one with the same tag takes its place. */
  readonly tag: string;
}

/** Leads to the meeting when it is pressed. */
export function showSystemNotice({ title, body, tag, urgent }: SystemNotice): void {
  const notice = { title, body, action: 'meeting', tag, ...(urgent && { urgent }) } as const;
  tellHost((host) => host.notify?.(notice));
}

export function closeSystemNotices(tags: readonly string[]): void {
  tellHost((host) => host.closeNotices?.(tags));
}

export function notifyOutside(kind: string, notice: OutsideNotice): void {
  if (isMeetingInSight()) return;
  open.add(kind);
  showSystemNotice({ ...notice, tag: tagOf(kind) });
}

export function closeOutsideNotices(kinds: readonly string[]): void {
  const closed = kinds.filter((kind) => open.delete(kind));
  if (closed.length > 0) closeSystemNotices(closed.map(tagOf));
}

function tellHost(call: (host: DesktopBridge) => unknown): void {
  const tell = async () => {
    const host = getDesktopBridge();
    if (host) await call(host);
  };
  tell().catch((failure: unknown) =>
    appendErrorLog('meeting.notice.outside', 'The notification could not be changed', logText(failure)),
  );
}
