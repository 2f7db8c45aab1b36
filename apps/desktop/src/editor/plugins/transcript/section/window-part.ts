/** What only windows show at a section, below its notices. The phone's page registers nothing here, and doesn't load it. */
import type { SectionPart, ShownSection } from './shown-section';

type MakePart = (section: ShownSection) => SectionPart;

let makePart: MakePart | undefined;

export function registerWindowPart(make: MakePart): void {
  makePart = make;
}

export function windowPart(section: ShownSection): SectionPart {
  return makePart?.(section) ?? {};
}
