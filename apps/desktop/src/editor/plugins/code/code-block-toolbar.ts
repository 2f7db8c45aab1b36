/** What stands above the code of a block: a choice of its language, and a button that copies it. */
import { logErrorOnly } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { showIcon } from '@/ui/Icon';
import { keepTexts } from '../../document/control-texts';

/** "plain" is stored as no language. */
const CODE_BLOCK_LANGUAGES = [
  'plain',
  'bash',
  'c',
  'cpp',
  'csharp',
  'css',
  'diff',
  'go',
  'html',
  'java',
  'javascript',
  'json',
  'kotlin',
  'markdown',
  'php',
  'python',
  'ruby',
  'rust',
  'scss',
  'shell',
  'sql',
  'swift',
  'typescript',
  'xml',
  'yaml',
];

export interface CodeBlockToolbar {
  readonly element: HTMLElement;
  /**
   * Changes the display alone: a value set by script fires no `change`, so `chooseLanguage` isn't
   * called in return.
   */
  showLanguage(language: string): void;
}

interface CodeBlockActions {
  /** With the arrow keys each language on the way is a choice. */
  readonly chooseLanguage: (language: string, isByKey: boolean) => void;
  /**
   * A function and not a text, because the code goes on changing while the toolbar stays. It is
   * called at the click.
   */
  readonly code: () => string;
}

export function createCodeBlockToolbar({ chooseLanguage, code }: CodeBlockActions): CodeBlockToolbar {
  const element = document.createElement('div');
  element.className = 'qv-code-block-toolbar';
  // The toolbar stands inside the editable note, and without this the caret could get into it.
  element.contentEditable = 'false';

  const languages = document.createElement('select');
  languages.className = 'qv-code-block-lang';
  languages.append(...CODE_BLOCK_LANGUAGES.map((name) => new Option(name, name === 'plain' ? '' : name)));
  // What came last before a `change` decides. After a key the caller leaves the focus in the list,
  // so that the next arrow key still arrives there; after a pointer it goes back to the note.
  let isByKey = false;
  languages.addEventListener('pointerdown', () => (isByKey = false));
  languages.addEventListener('keydown', () => (isByKey = true));
  languages.addEventListener('change', () => chooseLanguage(languages.value, isByKey));
  keepTexts(languages, () => languages.setAttribute('aria-label', translateNow('editor.codeLanguage')));

  element.append(languages, createCopyButton(code));
  return {
    element,
    showLanguage: (language) => {
      // A note may name any language: "mermaid".
      const isListed = [...languages.options].some(({ value }) => value === language);
      // A select that is given a value without an option shows nothing at all. The added option
      // stays in this block's list, and a second call finds it there.
      if (!isListed) languages.add(new Option(language));
      languages.value = language;
    },
  };
}

const COPIED_MS = 1_400;

function createCopyButton(code: () => string): HTMLElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'qv-code-block-copy';
  showIcon(button, 'content_copy');
  keepTexts(button, () => {
    button.title = translateNow('editor.codeCopy');
    button.setAttribute('aria-label', button.title);
  });

  let shown: ReturnType<typeof setTimeout> | undefined;
  const showCopied = () => {
    // Clicks at 0 and 1,000 ms keep the tick until 2,400 ms; without this the first timer would
    // take it away at 1,400.
    clearTimeout(shown);
    button.classList.add('qv-code-block-copy--done');
    showIcon(button, 'check');
    shown = setTimeout(() => {
      button.classList.remove('qv-code-block-copy--done');
      showIcon(button, 'content_copy');
    }, COPIED_MS);
  };

  // The caret stays in the note, and a phone's keyboard on the screen.
  button.addEventListener('mousedown', (event) => event.preventDefault());
  button.addEventListener('click', () => {
    // The tick waits for the clipboard's answer. If it refuses, the failure is logged and the icon
    // stays as it was.
    navigator.clipboard
      .writeText(code())
      .then(showCopied, (failure: unknown) => logErrorOnly('editor.code.copy', failure));
  });
  return button;
}
