/** Makes callouts of quotes that were typed as such, "> [!tip] Title", when a replay brings them back as they were typed. */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { Transform } from '@milkdown/kit/prose/transform';
import { isNode } from '@/text/note-schema/note-types';
import { withoutSourceRecording } from '../markdown/source-record';
import { isCallout } from '../schema/callout-block';

const MARKER = /^\[![a-z][\w-]*\]/i;

/** `readAgain` gives a document as its own text reads. The note's text stays the same, or the document as it is. */
export function liftRecoveredCallouts(
  document: Node,
  readAgain: (document: Node) => Node,
  noteText: (document: Node) => string,
): Node {
  const lifted = new Transform(document);
  document.descendants((node, position) => {
    if (!isNode(node, 'blockquote')) return !node.isTextblock;
    if (!isNode(node.firstChild, 'paragraph') || !MARKER.test(node.firstChild.textContent)) return true;
    const quote = document.copy(Fragment.from(node));
    const read = withoutSourceRecording(() => readAgain(quote));
    if (read.childCount === 1 && read.firstChild && isCallout(read.firstChild) && noteText(read) === noteText(quote)) {
      const start = lifted.mapping.map(position);
      lifted.replaceWith(start, start + node.nodeSize, read.firstChild);
    }
    return false;
  });
  const isSame = !lifted.docChanged || noteText(lifted.doc) === noteText(document);
  return isSame ? lifted.doc : document;
}
