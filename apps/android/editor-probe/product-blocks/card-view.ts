/** How the editor shows a block that only the desktop can edit: its text in a card. Other comments show nothing. */
import { NodeSelection } from '@milkdown/kit/prose/state';
import type { EditorView, NodeViewConstructor } from '@milkdown/kit/prose/view';
import { markerOf } from '@/domain/phone-markers';
import { currentUiLocale } from '@/foundation/i18n/translate';
import { attributesOf } from '@/text/note-schema/note-types';
import { parseHtml } from '@/text/note-text/parse-html';
import { findDesktopBlocks } from './find-blocks';
import type { ProtectedBlockSource } from './sources';

const TEXTS = {
  title: ['Desktop block', 'Bloque del escritorio'],
  note: ['Preserved. Edit this block on your computer.', 'Conservado. Edita este bloque en tu computadora.'],
} as const;

export function blockCardView(sources: readonly ProtectedBlockSource[]): NodeViewConstructor {
  return (comment, view, getPos) => {
    const value = String(attributesOf(comment, 'html_comment').value);
    // A pasted one isn't marked: its whole text stands in the note.
    const block = sources.find(({ id }) => value === markerOf('card', id)) ?? findDesktopBlocks(value)[0];
    const dom = block ? cardOf(block) : hiddenElement();
    if (block) selectWhenTapped(dom, view, getPos);
    return { dom, ignoreMutation: () => true };
  };
}

/**
 * For the app's block menu. The keyboard goes, because the next letter would take the place of a block that can't be
 * written here.
 */
function selectWhenTapped(card: HTMLElement, view: EditorView, getPos: () => number | undefined): void {
  card.addEventListener('mousedown', (event) => event.preventDefault());
  card.addEventListener('click', () => {
    const pos = getPos();
    if (!view.editable || pos === undefined) return;
    const { doc, tr } = view.state;
    view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)));
    view.dom.blur();
    document.getSelection()?.removeAllRanges();
  });
}

function cardOf({ raw, kind }: Pick<ProtectedBlockSource, 'raw' | 'kind'>): HTMLElement {
  const language = currentUiLocale() === 'en' ? 0 : 1;
  const card = document.createElement('div');
  card.className = 'editor-protected-block';
  card.setAttribute('role', 'note');
  card.append(
    elementWith('strong', TEXTS.title[language]),
    elementWith('p', textInside(raw) || kind),
    elementWith('small', TEXTS.note[language]),
  );
  return card;
}

function elementWith(name: string, text: string): HTMLElement {
  const element = document.createElement(name);
  element.textContent = text;
  return element;
}

function textInside(html: string): string {
  const body = parseHtml(html);
  for (const element of body.querySelectorAll('script, style, iframe, object, embed')) element.remove();
  return body.textContent.trim();
}

function hiddenElement(): HTMLElement {
  const element = document.createElement('div');
  element.hidden = true;
  return element;
}
