/** Chooses how many notes stand side by side. */
import { ToolbarButton } from './ToolbarButton';

interface SplitToggleProps {
  readonly count: number;
  readonly onSet: (count: number) => void;
  readonly title: string;
}

/**
 * Draws a button for each count from 1 to 4 and marks the one equal to `count`: with 3, the third
 * is pressed. A count outside that range leaves none pressed. Pressing the marked button still
 * calls `onSet`, with the same number.
 */
export function SplitToggle({ count, onSet, title }: SplitToggleProps) {
  return (
    <div role="group" className="qv-split-toggle" aria-label={title} data-testid="toolbar-split">
      {[1, 2, 3, 4].map((notes) => (
        <ToolbarButton
          key={notes}
          id={`split-${notes}`}
          title={String(notes)}
          isOn={notes === count}
          onClick={() => onSet(notes)}
        >
          <span aria-hidden="true" data-notes={notes}>
            {Array.from({ length: notes }, (_, index) => (
              <i key={index} />
            ))}
          </span>
        </ToolbarButton>
      ))}
    </div>
  );
}
