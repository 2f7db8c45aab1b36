/** Shows the player of a recording inside an element of the editor. Loaded with the first recording that is played. */
import { createRoot } from 'react-dom/client';
import { MotionProvider } from '@/ui/motion/MotionProvider';
import { AudioPlayer, type AudioPlayerProps, type InlinePlayerOptions } from './AudioPlayer';

export interface InlinePlayer {
  /** Plays from there. */
  seekTo(seconds: number): void;
  /** Calls back once the player is gone. */
  unmount(onDone?: () => void): void;
}

export function mountInlinePlayer(container: Element, options: InlinePlayerOptions): InlinePlayer {
  const place = document.createElement('div');
  place.style.display = 'contents';
  container.append(place);
  const root = createRoot(place);
  const render = (jump?: AudioPlayerProps['jump']) =>
    root.render(
      <MotionProvider>
        <AudioPlayer {...options} jump={jump} />
      </MotionProvider>,
    );
  render();
  return {
    seekTo: (seconds) => render({ seconds }),
    unmount: (onDone) => {
      // Not at once: the click that closes it is still on its way through the player.
      setTimeout(() => {
        root.unmount();
        place.remove();
        onDone?.();
      });
    },
  };
}
