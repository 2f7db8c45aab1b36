/** The buttons of the bar that change words and blocks: what each is called, does, and when it is pressed. */
import type { EditorCapability } from '@host-shared/document-editor-capabilities';
import type { IconName } from '@quenvarlis/design-tokens';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import type { EditorFormatState } from '../document/selected-formats';
import type { BlockKind } from '../handle/blocks';
import type { EditorHandle } from '../handle/editor-handle';

/**
 * Describes a button without drawing it. A control holds no editor: `isOn` gets the state and
 * `run` the handle as arguments, so the constants below can serve several open notes at once.
 */
export interface FormatControl {
  /** Ends its test id. */
  readonly id: string;
  readonly icon: IconName;
  /**
   * A key for the dictionary, not the text itself.
   */
  readonly title: TextKey;
  /** What the note's file must hold for it. */
  readonly needs?: EditorCapability;
  /** The bar leaves it out where it is narrower: from "narrow" on first, then from "tight" on. */
  readonly hides?: 'narrow' | 'tight';
  /** Missing for what has no state. */
  readonly isOn?: (state: EditorFormatState) => boolean;
  /**
   * The controls below take single methods off the handle, so those methods have to work without
   * `this`.
   */
  readonly run: (handle: EditorHandle) => void;
}

/**
 * Each name is used twice, as a field of the format state and as the argument of `toggle`, so a
 * new one has to exist in both.
 */
type Words = 'bold' | 'italic' | 'strike' | 'underline' | 'spoiler' | 'code';

/**
 * Gives the two parts that depend on the format, to be spread into a control. `words('bold')`
 * reads `state.bold` and calls `toggle('bold')`.
 */
const words = (format: Words): Pick<FormatControl, 'isOn' | 'run'> => ({
  isOn: (state) => state[format],
  run: ({ toggle }) => toggle(format),
});

/**
 * The same for blocks whose state is a plain yes or no. Headings are excluded because theirs is a
 * level, and a paragraph has no button here.
 */
const block = (kind: Exclude<BlockKind, 'paragraph' | 'heading'>): Pick<FormatControl, 'isOn' | 'run'> => ({
  isOn: (state) => state[kind],
  run: ({ toggleBlock }) => toggleBlock(kind),
});

/**
 * The level goes into the id, the icon and the title alike: 2 gives `h2`, `format_h2` and
 * `editor.tb.h2`.
 */
const heading = (level: 1 | 2 | 3): FormatControl => ({
  id: `h${level}`,
  icon: `format_h${level}`,
  title: `editor.tb.h${level}`,
  needs: 'heading',
  hides: 'narrow',
  // Compares levels, so in a heading of level 4 none of the three buttons is pressed.
  isOn: (state) => state.heading === level,
  run: ({ toggleBlock }) => toggleBlock('heading', { level }),
});

/**
 * Exported by itself and also listed in `WORD_CONTROLS`. Both are the same object, so a change
 * here reaches either use.
 */
export const BOLD: FormatControl = {
  id: 'bold',
  icon: 'format_bold',
  title: 'editor.tb.bold',
  needs: 'bold',
  ...words('bold'),
};
export const ITALIC: FormatControl = {
  id: 'italic',
  icon: 'format_italic',
  title: 'editor.tb.italic',
  needs: 'italic',
  ...words('italic'),
};
export const UNDERLINE: FormatControl = {
  id: 'underline',
  icon: 'format_underlined',
  title: 'editor.tb.underline',
  needs: 'underline',
  ...words('underline'),
};
export const BULLET_LIST: FormatControl = {
  id: 'bullet-list',
  icon: 'format_list_bulleted',
  title: 'editor.tb.bulletList',
  needs: 'bullet-list',
  ...block('bulletList'),
};
export const TASK_LIST: FormatControl = {
  id: 'task-list',
  icon: 'checklist',
  title: 'editor.tb.taskList',
  needs: 'task-list',
  ...block('taskList'),
};

/**
 * Bold, italic and underline have no `hides` and so stay at every width; the others go at "tight",
 * the narrowest step.
 */
export const WORD_CONTROLS: readonly FormatControl[] = [
  BOLD,
  ITALIC,
  {
    id: 'strike',
    icon: 'format_strikethrough',
    title: 'editor.tb.strike',
    needs: 'strike',
    hides: 'tight',
    ...words('strike'),
  },
  UNDERLINE,
  {
    id: 'match-case',
    icon: 'match_case',
    title: 'editor.tb.matchCase',
    needs: 'transform-case',
    hides: 'tight',
    // Without `isOn` the button gets no `aria-pressed`, since a change of case is an act and not a
    // state of the selection.
    run: ({ transformCase }) => transformCase(),
  },
  {
    id: 'spoiler',
    icon: 'visibility_off',
    title: 'editor.tb.spoiler',
    needs: 'spoiler',
    hides: 'tight',
    ...words('spoiler'),
  },
];

/**
 * The bullet and task lists stay where the bar is narrow; headings, the ordered list and the quote
 * leave at the first step.
 */
export const BLOCK_CONTROLS: readonly FormatControl[] = [
  heading(1),
  heading(2),
  heading(3),
  BULLET_LIST,
  {
    id: 'ordered-list',
    icon: 'format_list_numbered',
    title: 'editor.tb.orderedList',
    needs: 'ordered-list',
    hides: 'narrow',
    ...block('orderedList'),
  },
  TASK_LIST,
  {
    id: 'quote',
    icon: 'format_quote',
    title: 'editor.tb.quote',
    needs: 'blockquote',
    hides: 'narrow',
    ...block('blockquote'),
  },
];

/** They follow the link. */
export const INSERT_CONTROLS: readonly FormatControl[] = [
  {
    id: 'inline-code',
    icon: 'code',
    title: 'editor.tb.inlineCode',
    needs: 'inline-code',
    hides: 'tight',
    ...words('code'),
  },
  {
    id: 'code-block',
    icon: 'code_blocks',
    title: 'editor.tb.codeBlock',
    needs: 'inline-code',
    hides: 'narrow',
    ...block('codeBlock'),
  },
  {
    id: 'table',
    icon: 'table',
    title: 'editor.tb.table',
    needs: 'insert-table',
    hides: 'narrow',
    run: ({ insertTable }) => insertTable(),
  },
  {
    id: 'callout',
    icon: 'lightbulb',
    title: 'editor.tb.callout',
    needs: 'insert-callout',
    hides: 'narrow',
    // The kind is fixed here: the button inserts a `tip` and asks for no other.
    run: ({ insertCallout }) => insertCallout('tip'),
  },
  {
    id: 'divider',
    icon: 'horizontal_rule',
    title: 'editor.tb.divider',
    needs: 'insert-divider',
    hides: 'narrow',
    run: ({ setHorizontalRule }) => setHorizontalRule(),
  },
];

/**
 * No `needs`, so these don't depend on what the file format can hold: a plain text note has undo
 * but not bold. `void` drops the result, as `run` gives nothing back.
 */
export const HISTORY_CONTROLS: readonly FormatControl[] = [
  { id: 'undo', icon: 'undo', title: 'editor.tb.undo', run: ({ undo }) => void undo() },
  { id: 'redo', icon: 'redo', title: 'editor.tb.redo', run: ({ redo }) => void redo() },
];
