/** An address that is pasted over selected words links them. Over another address it takes its place, as any text does. */
import { TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isExternalLink } from '@/domain/link-schemes';
import { noteMarks } from '@/text/note-schema/note-types';
import { applyAsOwnStep } from '../../document/changes';
import { isInCode } from '../../document/selected-blocks';

/** False when it isn't such a paste. */
export function linkSelection(view: EditorView, text: string): boolean {
  const href = text.trim();
  const { selection, doc } = view.state;
  const { $from, $to, from, to, empty } = selection;
  if (empty || !(selection instanceof TextSelection) || !$from.sameParent($to) || isInCode(selection)) return false;
  if (!isAddress(href) || isAddress(doc.textBetween(from, to).trim())) return false;
  return applyAsOwnStep(view, ({ tr, schema }) => {
    const { link } = noteMarks({ schema });
    const linked = tr.addMark(from, to, link.create({ href }));
    return linked.setSelection(TextSelection.create(linked.doc, to)).removeStoredMark(link).scrollIntoView();
  });
}

function isAddress(text: string): boolean {
  return isExternalLink(text) && !/\s/.test(text);
}
