/**
 * What is copied may be pasted into another note, which knows nothing of this one's markers: a card goes along as the whole
 * block that it stands for.
 */
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import { markerOf, readRegionMarker } from '@/domain/phone-markers';
import { isNode } from '@/text/note-schema/note-types';
import type { ProtectedBlockSource } from './sources';

export function withWholeBlocks(slice: Slice, sources: readonly ProtectedBlockSource[]): Slice {
  const wholeNode = (node: Node): readonly Node[] => {
    if (!isNode(node, 'html_comment')) {
      const content = wholeContent(node.content);
      return [content.eq(node.content) ? node : node.copy(content)];
    }
    const value = String(node.attrs.value);
    if (readRegionMarker(value)) return [];
    const source = sources.find(({ id }) => value === markerOf('card', id));
    return [source ? node.type.create({ value: source.raw }) : node];
  };
  const wholeContent = ({ content }: Fragment): Fragment => Fragment.from(content.flatMap(wholeNode));
  return new Slice(wholeContent(slice.content), slice.openStart, slice.openEnd);
}
