/** A callout's title is one while it stands in the first line. Emptied, joined with the text below or taken away, it ends. */
import type { Node } from '@milkdown/kit/prose/model';
import { PluginKey } from '@milkdown/kit/prose/state';
import { Mapping } from '@milkdown/kit/prose/transform';
import { $prose } from '@milkdown/kit/utils';
import { setAttributes } from '@/text/note-schema/note-types';
import { stepsStayInTextblocks } from '../../document/changed-ranges';
import { depthAround } from '../../document/depth-around';
import { isCallout } from '../../schema/callout-block';
import { isPersonsEdit } from '../../document/edit-origin';
import { upkeepPlugin } from '../upkeep-plugin';

const KEY = new PluginKey('qv-callout-title');

export const calloutTitlePlugin = $prose(() =>
  upkeepPlugin(KEY, ({ ranges, transactions, state: { doc, tr } }) => {
    if (!transactions.some(isPersonsEdit)) return null;
    const before = transactions[0]?.before;
    const isElsewhere = transactions.every((edit) =>
      stepsStayInTextblocks(edit, (place) => depthAround(place, isCallout) === 0),
    );
    if (!before || isElsewhere) return null;

    const back = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps)).invert();
    for (const { from, to } of ranges) {
      doc.nodesBetween(from, to, (node, position) => {
        if (isCallout(node) && node.attrs.titled === true) {
          const title = node.child(0);
          const wasText = standsInCalloutBody(before, back.map(position + title.nodeSize, -1));
          // A title has no layout: there is no place for one in the marker's line.
          if (wasText || title.content.size === 0 || !title.hasMarkup(title.type)) {
            setAttributes(tr, position, 'callout_block', { titled: false });
          }
        }
        return !node.isTextblock;
      });
    }
    return tr;
  }),
);

/** Whether this is a place in a callout's text below the first line. */
function standsInCalloutBody(doc: Node, position: number): boolean {
  const place = doc.resolve(position);
  return place.parent.isTextblock && place.depth > 1 && isCallout(place.node(-1)) && place.index(-1) > 0;
}
