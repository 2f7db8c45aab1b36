/** Shows a process inside the element of its block. Loaded with the first such block. */
import { createRoot } from 'react-dom/client';
import { ProcessingCard, type ProcessingCardProps } from './ProcessingCard';

/** Gives the function that takes it away. */
export function mountProcessingCard(element: HTMLElement, props: ProcessingCardProps): () => void {
  // The editor keeps the caret, and the phone its keyboard, while somebody presses a button.
  element.addEventListener('mousedown', (event) => event.preventDefault());
  const root = createRoot(element);
  root.render(<ProcessingCard {...props} />);
  // Not at once: the press that ends it is still on its way through the card.
  return () => void setTimeout(() => root.unmount());
}
