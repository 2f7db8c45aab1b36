/**
 * Calls `onMove` when a shown layer no longer stands beside what it belongs to, because the page scrolled or the window
 * changed its size. Lists inside floating layers, which carry `data-qv-floating`, may scroll. On a phone the keyboard
 * changes the window's height alone; the layer stays then, and the number that this gives tells it to find its place anew.
 */
import { useEffect, useEffectEvent, useState } from 'react';

export function usePageMoves(shown: boolean, onMove: () => void, graceMs = 0): number {
  const [keyboardMoves, setKeyboardMoves] = useState(0);
  const move = useEffectEvent(onMove);
  useEffect(() => {
    if (!shown) return;
    const start = performance.now();
    const width = window.innerWidth;
    const onScroll = ({ target }: Event) => {
      const inLayer = target instanceof Element && target.closest('[data-qv-floating]');
      if (!inLayer && performance.now() - start >= graceMs) move();
    };
    const onResize = () => {
      const isKeyboard = matchMedia('(pointer: coarse)').matches && window.innerWidth === width;
      if (isKeyboard) setKeyboardMoves((count) => count + 1);
      else move();
    };
    window.addEventListener('scroll', onScroll, true);
    window.addEventListener('resize', onResize);
    return () => {
      window.removeEventListener('scroll', onScroll, true);
      window.removeEventListener('resize', onResize);
    };
  }, [shown, graceMs]);
  return keyboardMoves;
}
