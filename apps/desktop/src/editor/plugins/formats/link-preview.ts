/** Shows the card of a web link while the mouse rests on it. A finger only touches a link, and gets none. */
import { Plugin, PluginKey, type PluginView } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { LinkHoverPreview } from './link-preview-card';
import { openExternalLink } from './link-keymap';

/** The mouse only passes a link that it leaves sooner; nobody wants its page to be read. */
const REST_MS = 250;

export function linkPreviewPlugin(): Plugin {
  return new Plugin({ key: new PluginKey('qv-link-preview'), view: watchLinks });
}

function watchLinks({ dom }: EditorView): PluginView {
  let preview: LinkHoverPreview | null = null;
  let entered: HTMLAnchorElement | null = null;
  let resting = 0;

  const show = async () => {
    const { createLinkHoverPreview } = await import('./link-preview-card');
    if (!entered?.isConnected) return;
    preview ??= createLinkHoverPreview((address) => void openExternalLink(address));
    preview.show(entered);
  };
  const leave = () => {
    clearTimeout(resting);
    entered = null;
    preview?.scheduleHide();
  };
  const onOver = ({ target, pointerType }: PointerEvent) => {
    const link = target instanceof Element && pointerType !== 'touch' ? target.closest('a') : null;
    if (link === entered) return;
    leave();
    if (!link || !/^https?:\/\//i.test(link.getAttribute('href') ?? '')) return;
    entered = link;
    resting = window.setTimeout(() => void show(), REST_MS);
  };

  // Whoever writes, clicks or scrolls wants to see the text below the link.
  const ends = ['pointerleave', 'pointerdown', 'keydown'] as const;
  dom.addEventListener('pointerover', onOver);
  for (const end of ends) dom.addEventListener(end, leave);
  window.addEventListener('scroll', leave, true);
  return {
    destroy: () => {
      dom.removeEventListener('pointerover', onOver);
      for (const end of ends) dom.removeEventListener(end, leave);
      window.removeEventListener('scroll', leave, true);
      leave();
      preview?.destroy();
    },
  };
}
