/** Looks in every skin, light and dark, for what would keep somebody from seeing, hearing or using a part of the page. */
import { SKIN_IDS } from '@quenvarlis/design-tokens';
import axe from 'axe-core';

interface Fault {
  readonly look: string;
  readonly rule: string;
  readonly elements: readonly string[];
}

/** Only faults that are serious. The page needs the sheets of the kit. */
export async function seriousFaults(part: Element = document.body): Promise<Fault[]> {
  const { classList, dataset } = document.documentElement;
  const faults: Fault[] = [];
  // Colours on their way to others would be measured too, and so would the names of icons without their font.
  dataset['motionLevel'] = 'off';
  await document.fonts.load("20px 'Material Symbols Outlined'");
  for (const skin of SKIN_IDS) {
    for (const mode of ['light', 'dark']) {
      dataset['skin'] = skin;
      classList.remove('light', 'dark');
      classList.add(mode);
      const { violations } = await axe.run(part, { resultTypes: ['violations'] });
      const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
      const describe = ({ html, failureSummary }: axe.NodeResult) => `${html}: ${failureSummary}`;
      faults.push(
        ...serious.map(({ id, nodes }) => ({ look: `${skin}, ${mode}`, rule: id, elements: nodes.map(describe) })),
      );
    }
  }
  return faults;
}
