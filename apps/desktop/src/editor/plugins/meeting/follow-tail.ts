/**
 * Tells whether the person has left the end of a list that grows. The list is a reversed column (`meeting-block.css`), whose scroll offset
 * counts from the end: it follows by itself, and no menu closes because something has scrolled.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';

/** The end counts as reached within this distance. */
const NEAR_PX = 24;

interface FollowTail {
  readonly list: RefObject<HTMLDivElement | null>;
  readonly isLeft: boolean;
  readonly goToEnd: () => void;
}

export function useFollowTail(): FollowTail {
  const list = useRef<HTMLDivElement>(null);
  const [isLeft, setLeft] = useState(false);
  useEffect(() => {
    const area = list.current;
    const look = () => setLeft(area !== null && area.scrollTop < -NEAR_PX);
    area?.addEventListener('scroll', look, { passive: true });
    return () => area?.removeEventListener('scroll', look);
  }, []);
  return { list, isLeft, goToEnd: () => list.current?.scrollTo({ top: 0 }) };
}
