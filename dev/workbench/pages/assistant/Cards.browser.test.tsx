import { actionBindingForId } from '@quenvarlis/action-registry';
import { spoken } from '@dev/testing/accessibility';
import { show } from '@dev/testing/show';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { showCard, useCards } from '@/window/conversation/card-store';
import { actionTitle, presentRegistryAction } from '@/workspace/entity-actions/action-preview';
import { Cards } from './Cards';

test.each([
  ['en', 'Delete a note · in notes · “Plans” · action: move to the trash'],
  ['es', 'Eliminar una nota · módulo notas · «Plans» · acción: mover a la papelera'],
] as const)('who agrees in "%s" hears to what', async (uiLanguage, description) => {
  onTestFinished(() => {
    useSettingsStore.setState({ uiLanguage: 'en' });
    useCards.setState({ cards: [] });
  });
  useSettingsStore.setState({ uiLanguage });
  const action = actionBindingForId('notes.archive')!.action;
  const input = { id: 'n1' };
  const { summary } = presentRegistryAction(action, input, { entity: 'Plans' });
  const title = actionTitle(action);
  const proposal = { type: 'registry_action', actionId: action.id, title, summary, previewSufficient: true } as const;
  showCard(new AbortController().signal, { ...proposal, input, names: {}, accountId: null });
  show(<Cards />);
  const accept = page.getByRole('button', { name: 'Accept', exact: true });
  await expect.element(accept).toBeVisible();
  expect(await spoken(accept.element())).toEqual({ role: 'button', name: 'Accept', description });
});
