/** What a review draws into the note for one change, or for changes that are decided on together. */
import type { Node as DocumentNode } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { wholeCharacters } from '@/domain/whole-characters';
import { markChangedBlocks } from '../changed-blocks';
import { drawnElement } from '../../drawn-element';
import { reviewColumn } from './review-column';
import { textOfPassage } from '../passage';
import { plainTextOf, renderContent, renderInLine, renderMarkdown } from './rendered-text';
import { decisionKey, type ReviewHunk, type ReviewInnerChange } from '../review-model';
import { actionBar, type Decision } from './review-controls';

const LONGEST_INSERTION = 320;

/** The new words of a change, behind the old ones. A long text shows its beginning until it is pressed. */
export function inlineInsertion(
  view: EditorView,
  { hunk, doc, labels }: Pick<Decision, 'hunk' | 'doc' | 'labels'>,
  { to, newText }: ReviewInnerChange,
): HTMLElement {
  // Its signs are no Markdown.
  const isCode = doc.resolve(to).parent.type.spec.code === true;
  const rich = isCode ? null : renderInLine(view, newText);
  const words = drawnElement('span', 'qv-diff-ins', rich ?? (isCode ? newText : plainTextOf(view, newText)));
  words.role = 'insertion';
  if (rich) words.classList.add('qv-diff-ins--formatted');
  if ((words.textContent ?? '').length > LONGEST_INSERTION) collapseText(words, labels.expandProposed);
  const widget = drawnElement('span', 'qv-diff-widget', words);
  widget.dataset['hunkId'] = hunk.id;
  return widget;
}

/** A block that comes in between others. */
export function insertedBlock(view: EditorView, decision: Decision, isLeading: boolean): HTMLElement {
  const { hunk } = decision;
  const text = hunk.newText.trim();
  const block = drawnElement('div', 'qv-diff-block-ins', renderMarkdown(view, text) ?? text);
  block.role = 'insertion';
  if (isLeading) block.append(actionBar(view, decision, { withGroupTitle: false }));
  return markedAs(block, hunk);
}

/** For a change whose words are shown in their place: what it is about, and the texts to read it again. */
export function decisionCard(view: EditorView, decision: Decision): HTMLElement {
  const { hunk, hunks, doc, labels } = decision;
  const { kind = 'editorial', title = labels.editorialChange, preserved = [], removed = [] } = hunk.reviewGroup ?? {};
  const heading = drawnElement('div', 'qv-diff-decision-heading', title);
  heading.append(actionBar(view, decision, { withGroupTitle: false }));

  const details = drawnElement('details', 'qv-diff-decision-details', drawnElement('summary', '', labels.details));
  const fill = () => {
    const [before, after] = [joined(currentTexts(doc, hunks)), joined(hunks.map(({ newText }) => newText))];
    const columns = drawnElement(
      'div',
      'qv-diff-decision-columns',
      reviewColumn('before', labels.before, before),
      reviewColumn('after', labels.after, after),
    );
    details.append(columns);
    if (after.length < before.length) {
      const said = labels.reducedText
        .replace('{before}', String(before.length))
        .replace('{after}', String(after.length));
      details.append(drawnElement('p', 'qv-diff-reduction-warning', said));
    }
    details.append(...textList('preserved', labels.preserved, preserved));
    details.append(...textList('removed', labels.removed, removed));
  };
  // Few are opened, and a note can have hundreds.
  details.addEventListener('toggle', fill, { once: true });
  const card = drawnElement('section', `qv-diff-decision-card qv-diff-decision-card--${kind}`, heading, details);
  return markedAs(card, hunk);
}

/** The present and the proposed text beside each other. */
export function comparePanel(view: EditorView, decision: Decision): HTMLElement {
  const { hunk, labels } = decision;
  const original = drawnElement('div', 'qv-diff-compare-original');
  original.dataset['label'] = hunk.conflict ? labels.currentText : labels.before;
  const proposed = drawnElement('div', 'qv-diff-compare-proposed');
  proposed.dataset['label'] = labels.after;
  const versions = hunk.replacement ? contentVersions(view, decision) : textVersions(view, decision);
  original.append(versions.original);
  proposed.append(versions.proposed);
  if (!hunk.conflict) markChangedBlocks(original, proposed);

  const panel = drawnElement(
    'section',
    'qv-diff-compare-panel',
    drawnElement('div', 'qv-diff-compare-title', titleOf(decision)),
    drawnElement('div', 'qv-diff-compare-columns', original, proposed),
    actionBar(view, decision, { withGroupTitle: true }),
  );
  return markedAs(panel, hunk);
}

function markedAs<Shown extends HTMLElement>(element: Shown, hunk: ReviewHunk): Shown {
  Object.assign(element.dataset, { hunkId: hunk.id, reviewGroupId: decisionKey(hunk) });
  // While its text is selected, keys don't change the note.
  element.tabIndex = -1;
  return element;
}

function titleOf({ hunk, labels }: Decision): string {
  if (hunk.applyBlocked) return labels.mergeBlocked;
  return hunk.conflict ? labels.conflict : (hunk.reviewGroup?.title ?? labels.editorialChange);
}

interface Versions {
  readonly original: Node | string;
  readonly proposed: Node | string;
}

function textVersions(view: EditorView, { hunks, doc, labels }: Decision): Versions {
  const original = document.createDocumentFragment();
  hunks.forEach(({ from, to }, index) => {
    if (index > 0) original.append(drawnElement('p', 'qv-diff-gap', '…'));
    original.append(renderContent(view, doc.slice(from, to).content));
  });
  const proposed = joined(hunks.map(({ newText }) => newText)) || '∅';
  return {
    original: joined(currentTexts(doc, hunks)).trim() === '' ? labels.noText : original,
    proposed: renderMarkdown(view, proposed) ?? proposed,
  };
}

/** Words out of a line are shown with the whole line: they say little by themselves. */
function contentVersions(view: EditorView, { hunk, doc }: Decision): Versions {
  const { from, to, replacement } = hunk;
  const $from = doc.resolve(from);
  const line = $from.parent;
  const isInLine = line.isTextblock && $from.sameParent(doc.resolve(to));
  if (!replacement || !isInLine || replacement.openStart > 0 || !replacement.content.firstChild?.isInline) {
    return {
      original: renderContent(view, doc.slice(from, to).content),
      proposed: replacement ? renderContent(view, replacement.content) : '',
    };
  }
  const [start, end] = [$from.parentOffset, $from.parentOffset + to - from];
  const spliced = line.content.cut(0, start).append(replacement.content).append(line.content.cut(end));
  return { original: renderContent(view, line.content), proposed: renderContent(view, spliced) };
}

function currentTexts(doc: DocumentNode, hunks: readonly ReviewHunk[]): string[] {
  return hunks.map((hunk) => textOfPassage(doc, hunk) ?? '');
}

function joined(texts: readonly string[]): string {
  return texts.join('\n…\n');
}

function textList(kind: 'preserved' | 'removed', heading: string, texts: readonly string[]): HTMLElement[] {
  if (texts.length === 0) return [];
  const items = texts.map((text) => drawnElement('li', '', text));
  return [drawnElement('p', 'qv-diff-list-heading', heading), drawnElement('ul', `qv-diff-${kind}-list`, ...items)];
}

const COLLAPSED = 'qv-diff-ins--collapsed';

function collapseText(words: HTMLElement, label: string): void {
  const whole = [...words.childNodes];
  const beginning = beginningOf(words);
  const show = (isCollapsed: boolean) => {
    words.replaceChildren(...(isCollapsed ? beginning : whole));
    words.classList.toggle(COLLAPSED, isCollapsed);
    words.title = isCollapsed ? label : '';
    words.ariaExpanded = String(!isCollapsed);
  };
  const toggle = () => show(!words.classList.contains(COLLAPSED));
  show(true);
  words.role = 'button';
  words.tabIndex = 0;
  words.addEventListener('click', toggle);
  words.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    toggle();
  });
}

function beginningOf(words: HTMLElement): ChildNode[] {
  const range = document.createRange();
  range.selectNodeContents(words);
  const texts = document.createTreeWalker(words, NodeFilter.SHOW_TEXT);
  let left = LONGEST_INSERTION - 1;
  for (let text = texts.nextNode(); text instanceof Text; text = texts.nextNode()) {
    const shown = wholeCharacters(text.data.slice(0, left));
    if (text.data.length >= left) {
      range.setEnd(text, shown.trimEnd().length);
      break;
    }
    left -= text.data.length;
  }
  return [...range.cloneContents().childNodes, new Text('…')];
}
