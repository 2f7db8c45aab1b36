/**
 * Lets people type before the note can be edited: while a long one still opens, or its journal isn't ready. A hidden field
 * takes the keys, and all that it caught is written where the person had tapped as soon as the note takes edits.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { translateNow } from '@/foundation/i18n/translate';
import { keepTexts } from '../../document/control-texts';
import { type KeptTyping, keepTyping } from './kept-typing';
import type { TypedText, TypingPlace } from './typed-while-locked';

interface LockedTypingPorts {
  /** Whether the note will take edits in a moment. */
  readonly isOpening: () => boolean;
  readonly noteId: () => string | undefined;
}

interface LockedTyping {
  readonly plugin: Plugin;
  /** Whether something was typed that isn't in the note yet. */
  readonly isWaiting: () => boolean;
}

/** All that one person typed into one note before it was open. */
interface Catch {
  readonly field: HTMLTextAreaElement;
  readonly kept: KeptTyping;
  readonly noteId: string | undefined;
  /** Where the text in the field belongs. */
  place: TypingPlace | null;
  /** What was typed at other places before. */
  earlier: readonly TypedText[];
}

/** One for each editor; its state outlives the plugin's views, which are made anew with each text of the host. */
export function createLockedTyping({ isOpening, noteId }: LockedTypingPorts): LockedTyping {
  let caught: Catch | null = null;
  let isComposing = false;
  let shown: EditorView | null = null;

  const start = (editor: EditorView): Catch => {
    const field = document.createElement('textarea');
    field.className = 'qv-visually-hidden';
    field.tabIndex = -1;
    // No scrolling leads there.
    Object.assign(field.style, { position: 'fixed', insetBlockStart: '0', insetInlineStart: '0' });
    keepTexts(field, () => (field.ariaLabel = translateNow('editor.lockedTyping.field')));
    field.addEventListener('input', () =>
      caught?.kept.store(
        textsOf(caught)
          .map(({ text }) => text)
          .join('\n\n'),
      ),
    );
    field.addEventListener('paste', refuseRichPaste);
    field.addEventListener('keydown', (event) => event.key === 'Tab' && event.preventDefault());
    field.addEventListener('compositionstart', () => (isComposing = true));
    field.addEventListener('compositionend', () => {
      isComposing = false;
      writeSoon();
    });
    (editor.dom.closest('.qv-note-editor') ?? document.body).append(field);
    // While the person types there is time for it.
    void loadWriter();
    return { field, kept: keepTyping(), noteId: noteId(), place: null, earlier: [] };
  };

  const typeAt = (editor: EditorView, place: TypingPlace | null) => {
    caught ??= start(editor);
    const { field } = caught;
    if (field.value !== '') caught.earlier = textsOf(caught);
    field.value = '';
    caught.place = place;
    field.focus({ preventScroll: true });
  };

  const writeSoon = () => setTimeout(() => void write());

  const write = async () => {
    if (!caught) return;
    const { writeTypedTexts } = await loadWriter();
    if (!caught || isComposing || !shown?.editable) return;
    const { field, kept, noteId: typedFor } = caught;
    const texts = textsOf(caught);
    const hasFocus = document.activeElement === field || document.activeElement === document.body;
    caught = null;
    field.remove();
    // A note gets its id while it opens; any other id is another note's.
    const isSameNote = typedFor === undefined || typedFor === noteId();
    const left = isSameNote ? writeTypedTexts(shown, texts) : texts.map(({ text }) => text);
    if (hasFocus) shown.focus();
    void kept.settle(left.join('\n\n'));
  };

  /** The editor closed for good. */
  const giveUp = () => {
    if (!caught || shown) return;
    const { field, kept } = caught;
    const left = textsOf(caught).map(({ text }) => text);
    caught = null;
    field.remove();
    void kept.settle(left.join('\n\n'));
  };

  const plugin = new Plugin({
    key: new PluginKey('qv-locked-typing'),
    props: {
      handleDOMEvents: {
        // A finger that scrolls doesn't click.
        click: (editor, event) => {
          if (!editor.editable && isOpening() && isMeantForText(event)) typeAt(editor, placeAt(editor, event));
          return false;
        },
        blur: (editor, { relatedTarget }) => {
          if (editor.editable || relatedTarget || !isOpening()) return false;
          const { doc, selection } = editor.state;
          // The note was locked under the hands of somebody who writes.
          queueMicrotask(() => {
            if (document.activeElement === document.body) typeAt(editor, placeOf(doc, selection.head));
          });
          return false;
        },
      },
    },
    view: (editor) => {
      shown = editor;
      writeSoon();
      return {
        update: () => {
          if (caught && editor.editable) writeSoon();
        },
        destroy: () => {
          shown = null;
          setTimeout(giveUp);
        },
      };
    },
  });
  return { plugin, isWaiting: () => caught !== null };
}

const loadWriter = () => import('./typed-while-locked');

function textsOf({ earlier, place, field }: Catch): readonly TypedText[] {
  return [...earlier, { place, text: field.value }];
}

/** Whether a press is meant for writing: not on a control, and not while it has selected words. */
function isMeantForText({ target }: MouseEvent): boolean {
  const isControl = target instanceof Element && target.closest('a, button, input, label, img, [data-wikilink]');
  return !isControl && document.getSelection()?.isCollapsed !== false;
}

function placeAt(editor: EditorView, { clientX, clientY }: MouseEvent): TypingPlace | null {
  const found = editor.posAtCoords({ left: clientX, top: clientY });
  return found && placeOf(editor.state.doc, found.pos);
}

function placeOf(doc: TypingPlace['doc'], pos: number): TypingPlace | null {
  return doc.resolve(pos).parent.inlineContent ? { doc, pos } : null;
}

/** Refuses a paste with formats or files, which would be lost here; the person can paste again in a moment. */
function refuseRichPaste(event: ClipboardEvent): void {
  const types = event.clipboardData?.types ?? [];
  if (types.includes('Files') || types.includes('text/html')) event.preventDefault();
}
