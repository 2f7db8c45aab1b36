/**
 * Following and editing links. A link opens with Ctrl or Cmd and a click, and only through the host or the view's own
 * opener: the page itself never goes anywhere.
 */
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';
import { type Command, Plugin, PluginKey, TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isExternalLink, isSafeLinkHref } from '@/domain/link-schemes';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { resolveServerAudioUrlThen } from '@/recordings/playback/server-audio';
import { perView } from '../../document/per-view';

export const linkKeymapPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-link-keymap'),
      props: {
        handleDOMEvents: { click: followLink, auxclick: followLink },
      },
    }),
);

/**
 * Without a detail the event asks for the link editor, for the words that are selected. With one it is another module's
 * request and none of the editor's business.
 */
export const EDITOR_OPEN_LINK_EVENT = 'quenvarlis:editor-open-link';

/** Answers false where there is no window to tell. */
export function dispatchOpenLinkEvent(detail?: unknown): boolean {
  return typeof window !== 'undefined' && window.dispatchEvent(new CustomEvent(EDITOR_OPEN_LINK_EVENT, { detail }));
}

/** For the words that are selected. */
export const askForLinkEditor: Command = ({ selection }, _dispatch, view) => {
  return view?.editable === true && selection instanceof TextSelection && !selection.empty && dispatchOpenLinkEvent();
};

/** Opens a link in its own way and answers true, or leaves it to the host. */
export type LinkOpener = (href: string) => boolean;

const openers = perView<LinkOpener>();

/** With null the view's links go to the host again. */
export const setLinkOpener = openers.set;

/**
 * Opens a link outside the app. A recording on the server can only be read at a signed address, so the host gets one.
 */
export async function openExternalLink(href: string): Promise<void> {
  const host = getDesktopBridge();
  if (!host?.openExternal || !isExternalLink(href)) return;
  await resolveServerAudioUrlThen(href, async (address) => host.openExternal?.(address), 'editor.link.open');
}

function followLink(view: EditorView, event: MouseEvent): boolean {
  const anchor = event.target instanceof Element ? event.target.closest('a') : null;
  if (!anchor) return false;
  const href = anchor.getAttribute('href');
  if (anchor.hasAttribute('data-unsafe-link') || (href !== null && !isSafeLinkHref(href))) {
    event.preventDefault();
    return false;
  }
  if (!href) return false;
  const isOpened = event.type === 'click' && hasCommandModifier(event);
  if (isOpened || isFollowedByBrowser(anchor, event)) event.preventDefault();
  if (!isOpened) return false;
  if (openers.get(view)?.(href) !== true) void openExternalLink(href);
  return true;
}

/**
 * Whether the browser would go where it mustn't: away from the note, with a plain click while nobody can type, or with the
 * middle button to the page's own site, where an address can be a request to the host.
 */
function isFollowedByBrowser(anchor: HTMLAnchorElement, { type }: MouseEvent): boolean {
  if (type === 'click') return !anchor.getAttribute('href')?.startsWith('#');
  return anchor.host === location.host;
}
