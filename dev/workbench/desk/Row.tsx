/** A line of a list that opens what it names. */
import type { IconName } from '@quenvarlis/design-tokens';
import { Icon } from '@/ui/Icon';
import { goTo, type Place, usePlace } from './address';
import { useDesk } from './desk-state';

/**
 * Draws a line of a list as a button. Row only shows and reports the click, so search hits can use
 * it with an opening of their own. PlaceRow adds a place to it, marks the line if that place is
 * open, and goes there.
 */
interface LineOfRow {
  readonly icon?: IconName | undefined;
  readonly title: string;
  /** Where it lies, for one. */
  readonly detail?: string | undefined;
}

interface RowProps extends LineOfRow {
  readonly isOpen?: boolean;
  readonly onOpen: () => void;
}

export function Row({ icon, title, detail, isOpen = false, onOpen }: RowProps) {
  return (
    <button type="button" className="desk-row" aria-current={isOpen || undefined} onClick={onOpen}>
      {icon && <Icon name={icon} />}
      <span dir="auto">{title}</span>
      {detail && <small dir="auto">{detail}</small>}
    </button>
  );
}

export function PlaceRow({ place, ...line }: LineOfRow & { readonly place: Place }) {
  const open = usePlace();
  const isOpen = open?.kind === place.kind && open.id === place.id;
  const go = () => {
    // Drops a title still waiting for a new note, which would otherwise be typed into the next
    // untitled note that opens.
    useDesk.setState({ newTitle: null, taken: null });
    goTo(place);
  };
  return <Row {...line} isOpen={isOpen} onOpen={go} />;
}
