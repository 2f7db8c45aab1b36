/*
 * Opens ten of the floating pieces by the name of their button, with movement switched off, and
 * looks for serious accessibility faults in the layer that appears. Each layer must then go away
 * on Escape.
 */
import { seriousFaults } from '@dev/testing/accessibility';
import { show } from '@dev/testing/show';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import FloatingPieces from './floating';

const layer = () => document.querySelector('[data-modal-backdrop], [data-qv-floating]');

test.each([
  'Dialog',
  'Drawer at the right',
  'Something that can’t be undone',
  'Which browser profile',
  'Popover',
  'Searchable',
  'Tags',
  'Loading',
  'Empty',
  'More actions',
])(
  'everybody can use what “%s” opens, in every skin',
  async (name) => {
    useSettingsStore.setState({ appearanceMotion: 'off' });
    await page.viewport(1000, 800);
    show(<FloatingPieces />);
    // A name given as text matches any part of a button's name, whatever its case: “Dialog” also
    // fits “Small dialog” and “Dialog with much text”. The first match is the wanted one because
    // of the order on the page.
    await page.getByRole('button', { name }).first().click();
    const opened = await vi.waitUntil(layer, 10_000);
    expect(await seriousFaults(opened)).toEqual([]);
    await userEvent.keyboard('{Escape}');
    await expect.poll(layer).toBeNull();
  },
  120_000,
);
