/** Shows components on the test's page as a window of the app does, with the kit's styles and the person's motion level. */
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { onTestFinished } from 'vitest';
import '@/ui/kit.css';
import { MotionProvider } from '@/ui/motion/MotionProvider';

export interface Shown {
  /** Renders something else in their place. */
  readonly update: (children: ReactNode) => void;
}

/** They are taken away when the test is over. */
export function show(children: ReactNode): Shown {
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  const update = (next: ReactNode) => root.render(<MotionProvider>{next}</MotionProvider>);
  update(children);
  onTestFinished(() => {
    root.unmount();
    place.remove();
  });
  return { update };
}
