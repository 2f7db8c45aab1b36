/** Keeps the end of a list in sight while it grows, until the person scrolls up. */
import { type RefObject, useEffect, useRef, useState } from 'react';

/** The end counts as reached within this distance. */
const NEAR_PX = 24;

interface FollowTail {
  readonly list: RefObject<HTMLDivElement | null>;
  /** All that the list holds, in one element. */
  readonly content: RefObject<HTMLDivElement | null>;
  /** The person has scrolled up. */
  readonly isLeft: boolean;
  readonly goToEnd: () => void;
}

export function useFollowTail(): FollowTail {
  const list = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const isFollowing = useRef(true);
  const [isLeft, setLeft] = useState(false);

  const goToEnd = () => {
    isFollowing.current = true;
    setLeft(false);
    list.current?.scrollTo({ top: list.current.scrollHeight });
  };
  useEffect(() => {
    const area = list.current;
    if (!area || !content.current) return undefined;
    const toEnd = () => area.scrollHeight - area.scrollTop - area.clientHeight;
    let lastTop = 0;
    const onScroll = () => {
      // It may have grown again since it was scrolled to its end: only who scrolls up leaves it.
      const isUp = area.scrollTop < lastTop;
      lastTop = area.scrollTop;
      if (toEnd() <= NEAR_PX) isFollowing.current = true;
      else if (isUp) isFollowing.current = false;
      setLeft(!isFollowing.current);
    };
    // It tells of a change before that is drawn.
    const sizes = new ResizeObserver(() => {
      if (isFollowing.current) area.scrollTop = area.scrollHeight;
      else setLeft(toEnd() > 0);
    });
    area.addEventListener('scroll', onScroll, { passive: true });
    sizes.observe(area);
    sizes.observe(content.current);
    return () => {
      area.removeEventListener('scroll', onScroll);
      sizes.disconnect();
    };
  }, []);
  return { list, content, isLeft, goToEnd };
}
