import { expect, test } from 'vitest';
import { connectToVault } from '@dev/testing/vault-page';
import { fieldsOf } from '@/domain/unknown-value';

const vault = await connectToVault({ 'Trips/Plan (old).md': '---\ntags: [a]\n---\n\nBeans\n\nPeas\n' });
const { startVaults } = await import('@/workspace/vault/start-vaults');
const { useVaultStore } = await import('@/workspace/vault/vault-store');
const { saveAssistantAttachment } = await import('../../../../attachments/chat-attachments');
const { runAssistantRegistryAction } = await import('../../../registry-runtime');

test('a picture for a note in a vault lies beside it', async () => {
  startVaults();
  await useVaultStore.getState().mount();
  const picture = { name: 'A bean (1).gif', mime: '', bytes: new TextEncoder().encode('GIF89a and more') };
  const { id: attachment } = await saveAssistantAttachment('note:1', picture);
  const id = 'vault:Trips/Plan (old).md';
  const input = { id, source: { kind: 'attachment', id: attachment }, alt: 'A bean', anchor: { afterText: 'Beans' } };
  const { structuredContent } = await runAssistantRegistryAction('notes.insert_image', input, {
    attachmentScope: 'note:1',
  });
  expect(fieldsOf(structuredContent?.['data'])).toMatchObject({ applied: true, verified: true });
  const text = await vault.read('Trips/Plan (old).md');
  const [, link = ''] = /!\[A bean\]\((\S+)\)/.exec(text) ?? [];
  expect(text).toBe(`---\ntags: [a]\n---\n\nBeans\n\n![A bean](${link})\n\nPeas\n`);
  expect(await vault.read(`Trips/${decodeURIComponent(link)}`)).toBe('GIF89a and more');
});
