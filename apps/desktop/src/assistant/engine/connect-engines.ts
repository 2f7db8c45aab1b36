/** Lets features that ask a model reach the engine that the person chose. Engines load with the first question. */
import { registerModel } from '@/foundation/cloud/ask-model';
import { registerEditorialPass } from '@/workspace/notes/cloud-documents';

registerModel(async ({ instructions, prompt }, signal) => {
  const { createAssistantCompletion, preferredAssistantEngine } = await import('./engine-completion');
  const complete = createAssistantCompletion(preferredAssistantEngine('normal'), { signal });
  const { text, finishReason } = await complete(instructions, prompt);
  if (text === '' || finishReason === 'length') throw new Error('The model gave no whole answer');
  return text;
});

registerEditorialPass(async (request) => (await import('./editorial-pass')).runEditorialPass(request));
