/**
 * The movements of the kit, as the animation library takes them. They scale and shift with `scale`, `x` and `y`, never
 * with a `transform` text: the library leaves those out when motion is reduced, and ends them with "transform: none".
 */
import { MOTION_EASINGS, MOTION_SECONDS, MOTION_SPRINGS } from '@quenvarlis/design-tokens';

export const MOTION_TRANSITIONS = {
  feedback: { duration: MOTION_SECONDS.feedback, ease: MOTION_EASINGS.reflow },
  collectionExit: { duration: MOTION_SECONDS.collectionExit, ease: MOTION_EASINGS.out },
  exit: { duration: MOTION_SECONDS.exit, ease: MOTION_EASINGS.out },
  enter: { duration: MOTION_SECONDS.enter, ease: MOTION_EASINGS.out },
  reflow: { duration: MOTION_SECONDS.reflow, ease: MOTION_EASINGS.reflow },
  layout: { duration: MOTION_SECONDS.layout, ease: MOTION_EASINGS.reflow },
  panel: { duration: MOTION_SECONDS.panel, ease: MOTION_EASINGS.drawer },
  /** A rail keeps its content visible until it is nearly away. */
  railExit: {
    duration: MOTION_SECONDS.panel,
    ease: MOTION_EASINGS.drawer,
    opacity: {
      duration: MOTION_SECONDS.collectionExit,
      delay: MOTION_SECONDS.panel - MOTION_SECONDS.collectionExit,
      ease: MOTION_EASINGS.out,
    },
  },
  toast: { duration: MOTION_SECONDS.toast, ease: MOTION_EASINGS.out },
  instant: { duration: 0 },
} as const;

export const dialogMotion = {
  initial: { opacity: 0, scale: 0.96 },
  animate: { opacity: 1, scale: 1, transition: MOTION_TRANSITIONS.enter },
  exit: { opacity: 0, scale: 0.98, transition: MOTION_TRANSITIONS.exit },
} as const;

export const popoverMotion = dialogMotion;

export const menuMotion = {
  initial: { opacity: 0, scale: 0.85 },
  animate: {
    opacity: 1,
    scale: 1,
    transition: { scale: MOTION_SPRINGS.snappy, opacity: { duration: 0.15, ease: MOTION_EASINGS.out } },
  },
  exit: { opacity: 0, scale: 0.85, transition: { duration: 0.2, ease: MOTION_EASINGS.out } },
} as const;
