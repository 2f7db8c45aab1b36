/** Calls `onPress` when somebody presses anything that isn't `inside`: the layer itself, and what it belongs to. */
import { useEffect, useEffectEvent } from 'react';

export function usePressOutside(shown: boolean, inside: (pressed: Node) => boolean, onPress: () => void): void {
  const press = useEffectEvent(({ target }: Event) => {
    if (!(target instanceof Node && inside(target))) onPress();
  });
  useEffect(() => {
    if (!shown) return;
    const onMouseDown = (event: Event) => press(event);
    window.addEventListener('mousedown', onMouseDown);
    return () => window.removeEventListener('mousedown', onMouseDown);
  }, [shown]);
}
