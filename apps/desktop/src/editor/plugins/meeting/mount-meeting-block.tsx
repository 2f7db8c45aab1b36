/** Shows a meeting inside the element of its block. Loaded with the first such block. */
import { createRoot } from 'react-dom/client';
import { MeetingBlock, type MeetingBlockProps } from './MeetingBlock';
import './meeting-block.css';

/** Gives the function that takes it away. */
export function mountMeetingBlock(element: HTMLElement, props: MeetingBlockProps): () => void {
  const isText = ({ target }: Event) => target instanceof Element && target.closest('.qv-meeting-turns') !== null;
  // The editor keeps the caret while somebody presses a button. What was said can be selected; a mere click there is none.
  element.addEventListener('mousedown', (event) => isText(event) || event.preventDefault());
  element.addEventListener('click', (event) => {
    if (isText(event) && getSelection()?.isCollapsed !== false) props.view.focus();
  });
  element.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    event.preventDefault();
    props.view.focus();
  });
  const root = createRoot(element);
  root.render(<MeetingBlock {...props} />);
  // Not at once: the press that ends it is still on its way through the block.
  return () => void setTimeout(() => root.unmount());
}
