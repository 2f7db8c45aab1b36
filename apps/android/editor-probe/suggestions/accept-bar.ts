/** What a finger can do with a suggestion: take it, send it away, or ask the assistant for something else. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { acceptGhostText, dismissGhostText } from '@/editor/plugins/autocomplete/ghost-text';
import type { IconName } from '@quenvarlis/design-tokens';
import { showIcon } from '@/ui/Icon';
import { runEditorCommand } from '../commands';
import { reportEditorError } from '../bridge/events';
import { uiLanguage } from '../page/language';
import './accept-bar.css';

/**
 * Pixels between the lower edge of the suggestion and the bar.
 */
const GAP = 8;

interface Choice {
  readonly icon?: IconName;
  readonly label: string;
  /**
   * Becomes a class of the chip; a choice without it gets the plain chip.
   */
  readonly kind?: 'primary' | 'ai';
  readonly act: () => unknown;
}

export interface AcceptBar {
  /** Below the suggestion, which gets shorter while the person writes it. */
  place(): void;
  remove(): void;
}

/**
 * Adds the bar to the page and places it once. It doesn't follow the suggestion by itself: the
 * caller calls place after each change and remove at the end.
 */
export function showAcceptBar(view: EditorView): AcceptBar {
  const root = view.dom.parentElement ?? document.body;
  const bar = Object.assign(document.createElement('div'), { className: 'qv-ai-bar', role: 'toolbar' });
  bar.append(...choicesFor(view).map(aiBarButton));
  root.append(bar);
  // Looked up at each call, so a redrawn suggestion is measured as it stands now. If there is
  // none, the box of the whole editor is used.
  const suggestion = () => (view.dom.querySelector('.qv-ghost-text') ?? view.dom).getBoundingClientRect();
  const place = () => {
    // Both boxes are measured from the window's top, so scrolling cancels out. A suggestion ending
    // at 300 in a parent that begins at -100 gives 300 + 100 + 8 = 408px.
    bar.style.top = `${suggestion().bottom - root.getBoundingClientRect().top + GAP}px`;
  };
  place();
  const { top, bottom } = suggestion();
  // Whoever reads elsewhere in the note stays there.
  if (top >= 0 && bottom <= window.innerHeight) bar.scrollIntoView({ block: 'nearest' });
  return { place, remove: () => bar.remove() };
}

function choicesFor(view: EditorView): readonly Choice[] {
  const isEnglish = uiLanguage === 'en';
  // Gives the focus back to the note after the action, so that the person can go on typing.
  const thenWrite = (act: () => unknown) => () => {
    act();
    view.focus();
  };
  // The suggestion is dismissed before the command runs. This choice doesn't give the focus back
  // to the note itself.
  const askForMore = async () => {
    dismissGhostText(view);
    await runEditorCommand({ id: 'assistantContext' });
  };
  return [
    {
      icon: 'keyboard_tab',
      label: isEnglish ? 'Accept' : 'Aceptar',
      kind: 'primary',
      act: thenWrite(() => acceptGhostText(view)),
    },
    { label: isEnglish ? 'Dismiss' : 'Descartar', act: thenWrite(() => dismissGhostText(view)) },
    {
      icon: 'auto_awesome',
      label: isEnglish ? 'Ask for something else' : 'Pedir otra cosa',
      kind: 'ai',
      act: askForMore,
    },
  ];
}

function aiBarButton({ icon, label, kind, act }: Choice): HTMLButtonElement {
  // The label names the button for screen readers, whatever the icon's element contains.
  const button = Object.assign(document.createElement('button'), { type: 'button', ariaLabel: label });
  const chip = document.createElement('span');
  chip.className = `qv-ai-chip ${kind ?? ''}`.trim();
  if (icon) {
    const glyph = document.createElement('span');
    showIcon(glyph, icon);
    chip.append(glyph);
  }
  chip.append(label);
  button.append(chip);
  // The note keeps the focus, and with it the keyboard.
  button.addEventListener('pointerdown', (event) => event.preventDefault());
  // Pressing a mouse button moves the focus by default, so this is prevented as well; the click
  // still arrives.
  button.addEventListener('mousedown', (event) => event.preventDefault());
  button.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    // An action may return a plain value or a promise; wrapping it lets a rejected command be
    // reported in the same way.
    Promise.resolve(act()).catch(reportEditorError);
  });
  return button;
}
