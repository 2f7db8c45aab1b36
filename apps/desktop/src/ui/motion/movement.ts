/**
 * A preset as the person wants it. With reduced motion only its fading is left: the animation library by itself would
 * leave out the way, but still jump to where a leaving element ends.
 */
import { type TargetAndTransition, useReducedMotionConfig } from 'motion/react';

export interface Movement {
  readonly initial: TargetAndTransition | false;
  readonly animate: TargetAndTransition;
  readonly exit: TargetAndTransition;
}

export function useMovement({ initial, animate, exit }: Movement): Movement {
  if (!useReducedMotionConfig()) return { initial, animate, exit };
  return { initial: initial && fading(initial), animate: fading(animate), exit: fading(exit) };
}

function fading({ opacity, transition }: TargetAndTransition): TargetAndTransition {
  return { opacity, transition };
}
