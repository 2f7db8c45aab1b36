import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { useUiStore } from '@/foundation/screens/ui-store';
import CallsPage from './calls';

test('an answer comes in without its call, which then moves the screen', async () => {
  const element = document.body.appendChild(document.createElement('main'));
  createRoot(element).render(<CallsPage />);
  const call = {
    name: 'run_registry_action',
    arguments: { actionId: 'ui.open_settings', input: { section: 'voice' } },
  };
  const answer = `Listo.\n<tool_call>${JSON.stringify(call)}</tool_call>`;
  await userEvent.fill(page.getByRole('textbox', { name: 'Answer' }), answer);

  const seen = new Set<string>();
  const shown = () => element.querySelector('[aria-label=Shown]')?.textContent ?? '';
  const watch = new MutationObserver(() => seen.add(shown()));
  watch.observe(element, { subtree: true, childList: true, characterData: true });
  await userEvent.click(page.getByRole('button', { name: 'Let it come in' }));
  const calls = page.getByRole('table', { name: 'Calls' });
  await expect.element(calls).toHaveTextContent('Opened the settings');
  expect([...seen].filter((text) => !'Listo.\n'.startsWith(text))).toEqual([]);
  expect(shown()).toBe('Listo.');

  await userEvent.click(page.getByRole('button', { name: 'Run' }));
  await expect.element(calls).toHaveTextContent('Settings › Voice');
  expect(useUiStore.getState().settingsSection).toBe('voice');
});
