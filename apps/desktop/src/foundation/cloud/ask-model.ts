/**
 * One question to the model that the person has chosen, for features that want an answer and no conversation. The cloud answers as
 * long as nobody who knows more engines has registered; which language the person reads goes with each call.
 */
import { fieldsOf } from '@/domain/unknown-value';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { isAssistantRuntimeEngine } from '@/foundation/settings/values/assistant-model';
import { api } from './api/api';

export interface ModelRequest {
  /** The model's task, which stays the same from question to question. */
  readonly instructions: string;
  readonly prompt: string;
}

/** Gives the whole text of the answer, or fails. */
type AskModel = (request: ModelRequest, signal?: AbortSignal) => Promise<string>;

let ask: AskModel = askCloud;

export const askModel: AskModel = (request, signal) => ask(request, signal);

/** For the assistant, which reaches every engine. */
export function registerModel(answer: AskModel): void {
  ask = answer;
}

async function askCloud({ instructions, prompt }: ModelRequest, signal?: AbortSignal): Promise<string> {
  const engine = useSettingsStore.getState().assistantEnginePreference ?? 'normal';
  // Whoever chose a model of their own may not want the cloud to read this.
  if (isAssistantRuntimeEngine(engine)) throw new Error(`The engine "${engine}" can't be asked from here`);
  const messages = [{ role: 'user', content: prompt }];
  const answer = await api.assistant.chat({ system: instructions, messages, engine, strip_ends: false }, { signal });
  const { text, finish_reason: end } = fieldsOf(answer);
  if (typeof text !== 'string' || end === 'length') throw new Error('The model gave no whole answer');
  return text;
}
