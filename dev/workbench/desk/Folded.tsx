/** Something that is there once a person opens it. */
import { type ReactNode, useEffect, useRef, useState } from 'react';

interface FoldedProps {
  readonly name: string;
  /** Open from the start, and in sight. */
  readonly isWanted?: boolean;
  readonly children: ReactNode;
}

export function Folded({ name, isWanted = false, children }: FoldedProps) {
  const [isOpen, setOpen] = useState(isWanted);
  const details = useRef<HTMLDetailsElement>(null);
  useEffect(() => {
    if (isWanted) details.current?.scrollIntoView();
  }, [isWanted]);
  return (
    <details ref={details} open={isWanted} onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <summary>{name}</summary>
      {isOpen && children}
    </details>
  );
}
