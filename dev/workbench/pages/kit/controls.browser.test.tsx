import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import '@/ui/kit.css';
import { seriousFaults } from '@dev/testing/accessibility';
import '../../workbench.css';
import ControlPieces from './controls';

test('everybody can use the controls in every skin', async () => {
  const page = document.body.appendChild(document.createElement('main'));
  createRoot(page).render(<ControlPieces />);
  await expect.poll(() => page.querySelector('h3')).not.toBeNull();
  expect(await seriousFaults(page)).toEqual([]);
}, 120_000);
