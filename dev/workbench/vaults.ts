/** Puts vaults in use on the workbench. The shell would ask for passwords in a window of its own. */
import { mountDocumentPasswordPrompt } from '@/workspace/notes/document-password';
import { startVaults } from '@/workspace/vault/start-vaults';

startVaults();

mountDocumentPasswordPrompt(async ({ reason, formatLabel }) => {
  const question = reason === 'required' ? `The password of this ${formatLabel}` : 'That was another one. The password';
  const password = prompt(question);
  return password === null ? null : { password, remember: false, replaceStored: false };
});
