/**
 * How a callout looks and folds. Its icon switches between the two looks, which is saved; what is folded is known to the
 * page alone and never changes the note.
 */
import type { IconName } from '@quenvarlis/design-tokens';
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, Selection } from '@milkdown/kit/prose/state';
import type { EditorView, NodeView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { translateNow } from '@/foundation/i18n/translate';
import { holdsLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { setAttributes } from '@/text/note-schema/note-types';
import { showIcon } from '@/ui/Icon';
import { keepTexts } from '../../document/control-texts';
import { isTypingArea } from '../../markdown/empty-lines';
import { type CalloutAttrs, calloutAttrsOf, isCallout, shownCalloutType } from '../../schema/callout-block';
import { blockButton, isButtonEvent, showExpanded } from '../block-button';
import { editorTexts } from '../../editor-texts';
import { calloutTitlePlugin } from './callout-title';

/** Holds an object that lives as long as the editor's state: another one means that the whole state was replaced. */
const KEY = new PluginKey<object>('qv-callout-fold-generation');

const calloutFoldPlugin = $prose(() => {
  // Keyed by the element, because `nodeDOM` gives the element for a position and so leads to the
  // callout's view.
  const callouts = new Map<unknown, CalloutView>();
  const foldAsWritten = () => callouts.forEach((callout) => callout.foldAsWritten());
  const unfoldAround = (editor: EditorView, place: ResolvedPos) => {
    // Goes from the innermost node outwards, so nested callouts all open. Depth 0 is the note
    // itself, which has no position before it.
    for (let depth = place.depth; depth > 0; depth -= 1) {
      const node = place.node(depth);
      // A title stays in sight when its callout is folded, so a caret in it, at index 0, opens
      // nothing.
      if (!isCallout(node) || (calloutAttrsOf(node).titled && place.index(depth) === 0)) continue;
      callouts.get(editor.nodeDOM(place.before(depth)))?.unfold();
    }
  };

  return new Plugin<object>({
    key: KEY,
    state: { init: () => ({}), apply: (_transaction, generation) => generation },
    props: {
      nodeViews: {
        callout_block: (node, editor, getPos) => {
          const callout = calloutView(node, editor, getPos);
          callouts.set(callout.dom, callout);
          // The entry goes with the view, or `foldAsWritten` would still reach callouts that are
          // no longer drawn.
          return { ...callout, destroy: () => callouts.delete(callout.dom) };
        },
      },
    },
    view: () => {
      foldAsWritten();
      return {
        update: (editor, before: EditorState) => {
          const { state } = editor;
          // With a new state the folds are set from the note, and its selection opens nothing.
          // Otherwise only a moved selection unfolds, so a change elsewhere leaves folds alone.
          if (KEY.getState(before) !== KEY.getState(state)) {
            foldAsWritten();
          } else if (!before.selection.eq(state.selection)) {
            unfoldAround(editor, state.selection.$from);
            // A selection may begin in one callout and end in another, so both ends are opened.
            if (!state.selection.empty) unfoldAround(editor, state.selection.$to);
          }
        },
      };
    },
  });
});

export const calloutViewPlugin = [calloutTitlePlugin, calloutFoldPlugin];

interface CalloutView extends NodeView {
  foldAsWritten(): void;
  unfold(): void;
}

/**
 * `node` is replaced at each update, so the buttons have to read it when clicked. `isFolded` lives
 * only here and is lost with the view.
 */
function calloutView(callout: Node, editor: EditorView, getPos: () => number | undefined): CalloutView {
  let node = callout;
  let isFolded = false;

  const dom = document.createElement('aside');
  dom.className = 'qv-callout qv-callout--live';
  dom.dataset['quenvarlisBlock'] = 'callout';
  // An aside by itself would stand among the parts of the page.
  dom.role = 'note';
  const icon = blockButton('qv-callout-toggle', () => {
    // Asked for at the click, since text above may have moved the callout, and a view that is gone
    // has no position.
    const position = getPos();
    if (position === undefined || !editor.editable) return;
    const variant = calloutAttrsOf(node).variant === 'tip' ? 'info' : 'tip';
    editor.dispatch(setAttributes(editor.state.tr, position, 'callout_block', { variant }));
  });
  const foldButton = blockButton('qv-callout-fold', () => {
    fold(!isFolded);
    // `fold` may refuse because of a recording, so the outcome is checked and not the wish. The
    // caret leaves only a body that is really hidden.
    if (isFolded) leaveBody(editor, node, getPos());
  });
  showIcon(foldButton, 'expand_more');
  const body = document.createElement('div');
  body.className = 'qv-callout-body';
  dom.append(icon, body, foldButton);

  // Brings the element in line with `node`, at the start and after each update. It leaves the fold
  // itself alone.
  const show = () => {
    const attrs = calloutAttrsOf(node);
    const type = shownCalloutType(attrs);
    dom.dataset['variant'] = attrs.variant;
    dom.dataset['calloutTitled'] = String(attrs.titled);
    dom.dataset['hasMore'] = String(node.childCount > 1);
    body.dataset['empty'] = String(node.childCount === 1 && isTypingArea(node.firstChild));
    keepTexts(dom, () => (dom.ariaLabel = body.dataset['calloutLabel'] = calloutName(type.toLowerCase())));
    dom.dataset['foldable'] = String(attrs.fold !== '');
    foldButton.hidden = attrs.fold === '';
    if (icon.textContent !== calloutIcon(attrs)) showIcon(icon, calloutIcon(attrs));
  };
  /** A running recording is never hidden. */
  const fold = (folded: boolean) => {
    // Each change of the fold goes through here, so the rule holds for the button, the written
    // sign and updates alike.
    isFolded = folded && !holdsLiveCaptureBlock(node);
    dom.dataset['collapsed'] = String(isFolded);
    showExpanded(foldButton, !isFolded);
  };
  // Only `-` starts folded, and any other sign starts open.
  const foldAsWritten = () => fold(calloutAttrsOf(node).fold === '-');

  show();
  foldAsWritten();
  keepTexts(icon, () => (icon.ariaLabel = translateNow('editor.tb.callout')));
  keepTexts(body, () => (body.dataset['placeholder'] = translateNow('editor.callout.placeholder')));

  return {
    dom,
    contentDOM: body,
    foldAsWritten,
    unfold: () => isFolded && fold(false),
    update: (next) => {
      // False makes the editor build a new view, as this one can only show a callout.
      if (next.type !== node.type) return false;
      // Compared before `node` is replaced, or both signs would be the same.
      const isOtherSign = calloutAttrsOf(next).fold !== calloutAttrsOf(node).fold;
      node = next;
      show();
      // A fold made by hand outlasts edits until the written sign changes. Folding again checks
      // for a recording that has begun inside in the meantime, and opens the callout if there is
      // one.
      if (isOtherSign) foldAsWritten();
      else if (isFolded) fold(true);
      return true;
    },
    stopEvent: isButtonEvent,
    // The view changes its own attributes and icons, and the editor must not take that for typing.
    // Changes of the text within the body, and of the selection, still reach it.
    ignoreMutation: ({ type, target }) => type !== 'selection' && (type === 'attributes' || !body.contains(target)),
  };
}

/** Takes the caret out of what was just folded, or the next letter would unfold it again. */
function leaveBody({ state, dispatch }: EditorView, callout: Node, position: number | undefined): void {
  const { doc, selection, tr } = state;
  const end = (position ?? 0) + callout.nodeSize;
  // Only a selection that overlaps the callout is moved. For one at 10 with size 20, a selection
  // from 30 on or up to 10 stays.
  if (position === undefined || selection.from >= end || selection.to <= position) return;
  // With a title the caret goes to its end: in a callout at 10 the title `Hi` has size 4, and 14
  // is right behind its text. Without one it goes to the next text below, or else above.
  const place = calloutAttrsOf(callout).titled
    ? Selection.near(doc.resolve(position + callout.child(0).nodeSize), -1)
    : (Selection.findFrom(doc.resolve(end), 1, true) ?? Selection.findFrom(doc.resolve(position), -1, true));
  // Without any text around it the selection stays where it is.
  if (place) dispatch(tr.setSelection(place));
}

function calloutName(type: string): string {
  const key = `callout.${type}`;
  // A type without a text of its own shows its name with a capital, so `recipe` becomes `Recipe`.
  return isText(key) ? translateNow(key) : type.charAt(0).toUpperCase() + type.slice(1);
}

const isText = (key: string): key is keyof typeof editorTexts => Object.hasOwn(editorTexts, key);

function calloutIcon(attrs: CalloutAttrs): IconName {
  // An unknown type falls back to the icon of its look.
  return TYPE_ICONS.get(shownCalloutType(attrs).toLowerCase()) ?? (attrs.variant === 'info' ? 'info' : 'lightbulb');
}

/**
 * Keys are in lower case, as `calloutIcon` lowers the type before it looks, so `FAQ` finds `help`.
 */
const TYPE_ICONS: ReadonlyMap<string, IconName> = new Map([
  ['warning', 'warning'],
  ['caution', 'warning'],
  ['attention', 'warning'],
  ['danger', 'error'],
  ['error', 'error'],
  ['bug', 'bug_report'],
  ['failure', 'cancel'],
  ['fail', 'cancel'],
  ['missing', 'cancel'],
  ['question', 'help'],
  ['help', 'help'],
  ['faq', 'help'],
  ['success', 'check_circle'],
  ['check', 'check_circle'],
  ['done', 'check_circle'],
  ['todo', 'task_alt'],
  ['important', 'priority_high'],
  ['example', 'list'],
  ['quote', 'format_quote'],
  ['cite', 'format_quote'],
  ['abstract', 'summarize'],
  ['summary', 'summarize'],
  ['tldr', 'summarize'],
]);
