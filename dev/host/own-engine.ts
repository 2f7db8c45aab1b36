/** Plays an engine that the person brings: it thinks for a moment, can be cancelled, and answers with words alone, also when it calls tools. */
import { fieldsOf } from '@/domain/unknown-value';
import { plainAnswer } from '../cloud/rest/assistant/plain-answers';
import type { RecordingHost } from './recording-host';
import { textEngineReply } from './text-engine';

/** Long enough to press Stop. */
const THINKING_MS = 300;

export function answerForOwnEngine(host: RecordingHost, thinkingMs = THINKING_MS): void {
  const running = new Map<unknown, (reason: Error) => void>();
  host.answers.set('assistantRuntimes.cancel', (requestId: unknown) => {
    running.get(requestId)?.(new Error('The engine was stopped.'));
  });
  host.answers.set('assistantRuntimes.chat', async (request: unknown) => {
    const { requestId, system, userPrompt, model } = fieldsOf(request);
    host.report('assistantRuntimes.onSessionId', { requestId, sessionId: `session of ${String(model)}` });
    host.report('assistantRuntimes.onProgress', { requestId, type: 'reasoning', text: 'Let me see. ' });
    await new Promise<void>((answer, fail) => {
      running.set(requestId, fail);
      setTimeout(answer, thinkingMs);
    });
    running.delete(requestId);
    const [instructions, prompt] = [String(system), String(userPrompt)];
    return { text: textEngineReply(instructions, prompt) ?? plainAnswer(instructions, prompt) };
  });
}
