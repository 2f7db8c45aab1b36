/** Notices of a meeting as notifications of the system, for a person who isn't looking at the meeting. */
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

export function notifyOutside(kind: string, { title, body, urgent }: OutsideNotice): void {
  if (isMeetingInSight()) return;
  open.add(kind);
  const notice = { title, body, action: 'meeting', tag: tagOf(kind), ...(urgent && { urgent }) } as const;
  tellHost((host) => host.notify?.(notice));
}

export function closeOutsideNotices(kinds: readonly string[]): void {
  const closed = kinds.filter((kind) => open.delete(kind));
  if (closed.length > 0) tellHost((host) => host.closeNotices?.(closed.map(tagOf)));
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
