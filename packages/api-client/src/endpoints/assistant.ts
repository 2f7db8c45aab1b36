/** The assistant: its tasks, chats and turns. A step of a task waits for the one before it. */
import { AGENT_TURN_PATH, type AgentTurnOptions } from '../agent-turn';
import type { ApiClient, JsonOptions, RequestOptions } from '../client';
import { fieldsOf } from '../json';
import { randomId } from '../random-id';
import { path } from './path';
import { withTaskWaitRetry } from './task-request';

/** For answers that somebody waits for before anything begins. */
const SHORT_WAIT_MS = 20_000;

export function createAssistantApi(client: ApiClient) {
  // Only the caller's signal is taken over from the options, so the limit of 20 seconds holds for
  // both starting a task and estimating.
  const postSoon = (to: string, body: object, signal?: AbortSignal) =>
    client.postJson(to, body, { signal, timeoutMs: SHORT_WAIT_MS });

  return {
    startTask: (body: object, options?: RequestOptions) => postSoon('/v1/assistant/tasks', body, options?.signal),
    taskStatus: (id: string) => client.get(path`/v1/assistant/tasks/${id}`),
    finishTask: (id: string) => client.postJson(path`/v1/assistant/tasks/${id}/finish`, {}),
    estimate: (body: object, options?: RequestOptions) => postSoon('/v1/assistant/estimate', body, options?.signal),
    telemetry: (body: object) => client.postJson('/v1/assistant/autocomplete-events', body),
    chat: (body: object, options?: JsonOptions) => {
      // The id is settled before the retry wrapper gets its function, so however often that runs,
      // the server sees the same request_id. An id from the caller is kept; null counts as none.
      const known = { ...body, request_id: fieldsOf(body)['request_id'] ?? randomId() };
      return withTaskWaitRetry(() => client.postJson('/v1/assistant/chat', known, options), options);
    },
    /** One round of an agent. Only a streamed one tells events. */
    agentTurn: (body: object, options?: AgentTurnOptions & JsonOptions) => {
      const { profile, stream } = fieldsOf(body);
      // The editorial profile is streamed whatever the body says of stream; for others it must be
      // exactly true, so 1 or "true" goes by plain JSON. The method is taken off the client and
      // called without it, so neither of the two may rely on "this".
      const send = profile === 'editorial' || stream === true ? client.postAgentTurnSse : client.postJson;
      return withTaskWaitRetry(() => send(AGENT_TURN_PATH, body, options), options);
    },
    reportTurn: (body: object) => client.postJson('/v1/assistant/turn-report', body),
    finishEditorialTrace: (body: object, options?: JsonOptions) =>
      client.postJson('/v1/assistant/editorial-trace/terminal', body, options),
    webSearch: (body: object, options?: JsonOptions) => {
      const search = () => client.postJson('/v1/assistant/web-search', body, options);
      // Only a search that belongs to a task goes through the retry wrapper. With a missing or
      // empty task id it is sent once, directly.
      return fieldsOf(body)['assistant_task_id'] ? withTaskWaitRetry(search, options) : search();
    },
    models: (options?: RequestOptions) => client.get('/v1/assistant/models', options),
  };
}
