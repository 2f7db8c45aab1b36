/** Looks in every skin, light and dark, for what would keep somebody from seeing, hearing or using a part of the page. */
import { SKIN_IDS } from '@quenvarlis/design-tokens';
import axe from 'axe-core';
import { cdp } from 'vitest/browser';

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

interface Spoken {
  readonly role: string;
  readonly name: string;
  readonly description: string;
}

/** What the browser tells a screen reader of an element. The test runs in a frame of the page that it asks. */
export async function spoken(element: Element): Promise<Spoken> {
  Object.assign(window, { spokenElement: element });
  const expression =
    '[...document.querySelectorAll("iframe")].map((frame) => frame.contentWindow.spokenElement).find(Boolean)';
  const { result } = await cdp().send('Runtime.evaluate', { expression });
  const { nodes } = await cdp().send('Accessibility.getPartialAXTree', {
    objectId: result.objectId,
    fetchRelatives: false,
  });
  const [{ role, name, description } = {}] = nodes;
  const textOf = (part: { readonly value?: unknown } | undefined) =>
    typeof part?.value === 'string' ? part.value : '';
  return { role: textOf(role), name: textOf(name), description: textOf(description) };
}
