export * from './errors';
export type { CaptureRefusal } from './capture-refusal';
export type { AgentStreamEvent, AgentTurnOptions } from './agent-turn';
export * from './client';
