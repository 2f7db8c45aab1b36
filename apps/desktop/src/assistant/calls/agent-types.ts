/**
 * What the loop of a turn, its tools, the gateway to the catalog's actions and the approval of changes hand each other. Types alone:
 * the loop imports the others, and these know it only from here.
 */
import type { AppAction } from '../activity/client-tool-items';
import type { ClientToolStep } from '../tools/client-tools';
import type { TurnReads } from './turn-reads';
import type { CallFacts, FoundEntity, FunctionTool } from './turn-types';

/** How much the assistant may change by itself. "ask" proposes what changes something. */
export type ApprovalMode = 'ask' | 'readonly' | 'full';

type AgentMessagePart =
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'image_url'; readonly image_url: { readonly url: string } };

/** A call as the service sends it: the arguments are the text that the model wrote. */
export interface AgentToolCall {
  readonly id: string;
  readonly type: 'function';
  readonly function: { readonly name: string; readonly arguments: string };
}

export type AgentMessage =
  | { readonly role: 'user'; readonly content: string | readonly AgentMessagePart[] }
  | { readonly role: 'assistant'; readonly content: string; readonly tool_calls?: readonly AgentToolCall[] }
  | { readonly role: 'tool'; readonly content: string; readonly tool_call_id: string; readonly name: string };

export interface AttachedImage {
  readonly id: string;
  readonly dataUrl: string;
}

export interface AgentToolContext {
  /** From 1. */
  readonly round: number;
  /** From 0, among the calls of its round. */
  readonly callIndex: number;
  readonly callCount: number;
  readonly signal?: AbortSignal;
  /** Who hands out a note's text tells it here. */
  readonly reads: TurnReads;
  /** Shows images to the model after this round. Missing once the service has refused images in this turn. */
  readonly attachImages?: (images: readonly AttachedImage[]) => void;
}

export interface AgentTool {
  readonly schema: FunctionTool;
  readonly execute: (args: Readonly<Record<string, unknown>>, context: AgentToolContext) => string | Promise<string>;
  /** Whether the turn ends with this result. */
  readonly completesTurn?: (result: string) => boolean;
}

/** A change that waits for the person. */
export interface ProposedAction {
  readonly type: 'registry_action';
  readonly actionId: string;
  readonly title: string;
  /** The line on its card. */
  readonly summary: string;
  /** False when the card can't say enough: then nobody can accept it. */
  readonly previewSufficient: boolean;
  /** Runs as it stands here, under the request id in it. */
  readonly input: Readonly<Record<string, unknown>>;
  /** What the things in the input are called. */
  readonly names: Readonly<Record<string, unknown>>;
  readonly notice?: string;
  /** Not accepted together with others, nor by a rule. */
  readonly requiresExplicitAccept?: true;
  /** The conversation whose attachments it may use. */
  readonly attachmentScope?: string;
  /** Of the place in the note at which something is put. */
  readonly anchorFingerprint?: string;
  /** Of the text that the turn had read when it wrote the new one. */
  readonly baseContentFingerprint?: string;
  /** The call that proposed it. */
  readonly turnCallId?: string;
  /** The account for which it was proposed. Nobody else can accept it. */
  readonly accountId: string | null;
}

/** What a call read or wrote, as the record of the turn keeps it. */
export interface TurnFacts extends CallFacts {
  readonly receipt?: WriteReceipt | null;
  /** What takes it back. */
  readonly undo?: WriteInverse;
}

export interface WriteReceipt {
  readonly applied: boolean;
  readonly persisted: boolean;
  readonly verified: boolean;
  /** Everything was as it should be already. */
  readonly unchanged?: true;
}

export type ScalarValue = string | number | boolean | null;

/** The action `a` on the thing `id` takes a write back, as long as that thing still is as the write left it. */
export type WriteInverse =
  | {
      readonly kind: 'fields';
      readonly a: string;
      readonly id: string;
      readonly set: Readonly<Record<string, ScalarValue>>;
      /** What the write left. */
      readonly exp: Readonly<Record<string, ScalarValue>>;
    }
  /** `h` is the hash of its title. */
  | { readonly kind: 'trash'; readonly a: string; readonly id: string; readonly h: string }
  | { readonly kind: 'inverse'; readonly a: string; readonly id: string; readonly archived: boolean };

/** What becomes of an action that a model asked for. `text` is what the model reads. */
export type GatewayRunOutcome =
  | {
      readonly kind: 'executed';
      readonly text: string;
      readonly structuredContent?: unknown;
      readonly requestId?: string;
      readonly refreshWarning?: string;
      readonly facts?: TurnFacts;
      /** Buttons that an action of the screen offers. */
      readonly appActions?: readonly AppAction[];
    }
  | {
      readonly kind: 'failed';
      readonly text: string;
      /** A model is expected to meet it, so the person isn't told. */
      readonly quiet?: boolean;
      /** It may have happened all the same. */
      readonly unverified?: true;
      readonly structuredContent?: unknown;
      readonly requestId?: string;
    }
  | { readonly kind: 'proposed'; readonly text: string; readonly action: ProposedAction; readonly facts?: TurnFacts };

export interface GatewayRunOptions {
  /** "ask" without it. */
  readonly approvalMode?: ApprovalMode;
  /** False forbids actions of the screen: nobody at it started the turn. */
  readonly screen?: boolean;
  /** The model wrote the call into its answer, perhaps out of a text that it read. Then the person is asked in any mode. */
  readonly isReadOut?: boolean;
  /** The conversation whose attachments may be used. */
  readonly attachmentScope?: string;
  /** Under which the turn hands over files. */
  readonly deliverySessionId?: string;
  /** The note whose text this turn edits for the person's review. */
  readonly editorialSubjectId?: string;
  /** For a write without one of its own. */
  readonly requestId?: string;
  /** What the turn has read so far. Without it no text of a note can be replaced. */
  readonly reads?: TurnReads;
}

/** What a turn tells the screen while it works. */
export type AgentStep =
  | { readonly type: 'reasoning_delta' | 'content_delta'; readonly text: string }
  | { readonly type: 'round_started'; readonly round: number }
  | { readonly type: 'tool_name'; readonly name: string }
  | { readonly type: 'tool_args_bytes'; readonly name: string; readonly bytes: number }
  /** "activity": the service is still working. "continuing": it goes on with an answer that was cut. "reply_reset": it writes anew. */
  | { readonly type: 'activity' | 'continuing' | 'reply_reset' }
  | { readonly type: 'status' | 'thinking' | 'tool_commentary'; readonly text: string }
  /** Of an engine of the person's own. */
  | { readonly type: 'runtime_status'; readonly code: string }
  | { readonly type: 'tool'; readonly name: string; readonly args: Readonly<Record<string, unknown>> }
  | { readonly type: 'tool_done'; readonly name: string; readonly failed: boolean }
  | {
      readonly type: 'action_started';
      readonly callId: string;
      readonly tool: string;
      readonly actionId?: string;
      readonly input: Readonly<Record<string, unknown>>;
      readonly why?: string;
    }
  | ({ readonly type: 'action_finished'; readonly callId: string; readonly tool: string } & CallEnd)
  | {
      readonly type: 'action_decided';
      readonly callId: string;
      readonly phase: 'ok' | 'failed' | 'denied';
      readonly facts?: TurnFacts;
      readonly code?: string;
      /** Why it failed, for people. */
      readonly message?: string;
    }
  | { readonly type: 'found'; readonly refs: readonly FoundEntity[] }
  | ClientToolStep;

/** "awaiting" waits for the person. */
export interface CallEnd {
  readonly phase: 'ok' | 'awaiting' | 'failed';
  readonly facts?: TurnFacts;
  readonly code?: string;
}

/** Asks the person about changes. Undefined when nobody can be asked; otherwise one answer for each, in their order. */
export type ApprovalPrompt = (
  signal: AbortSignal,
  proposals: readonly ProposedAction[],
) => Promise<readonly ('approve' | 'decline')[]> | undefined;

/** How accepted changes went. */
export interface AcceptedOutcome<Action = ProposedAction> {
  readonly applied: number;
  readonly failures: readonly AcceptedFailure<Action>[];
  /** Of those that have something to tell. */
  readonly results: readonly ({ readonly action: Action } & AcceptedResult)[];
}

export interface AcceptedFailure<Action = ProposedAction> {
  readonly action: Action;
  /** For people. */
  readonly message: string;
  /** For the model, which can go on from more than people want to read. */
  readonly reason: string;
  readonly code?: string;
  /** Set when it may have happened all the same. */
  readonly unverified?: UnverifiedWrite;
}

/** A write whose answer was lost. Only a repeat under the same request id is sure not to do it twice. */
export interface UnverifiedWrite {
  readonly error: string;
  readonly structuredContent?: unknown;
  readonly requestId?: string | undefined;
}

export interface AcceptedResult {
  readonly text?: string;
  readonly structuredContent?: unknown;
  readonly refreshWarning?: string;
  readonly undoBefore?: unknown;
}

// What a turn is asked, and what comes of it

export interface AgentTurnOptions {
  /** Instructions. The date is added to them. */
  readonly system: string;
  /** The person's request. */
  readonly instruction: string;
  /** Stand before the history, and stay the same from turn to turn. */
  readonly leading?: readonly AgentMessage[];
  /** Earlier turns of the conversation. */
  readonly history?: readonly AgentMessage[];
  /** The pictures among them go along with the request. */
  readonly attachments?: readonly { readonly dataUrl: string }[];
  readonly engine?: 'normal' | 'deep';
  /** Answers in place of the service, which hears nothing of the turn. */
  readonly ownEngine?: OwnEngine;
  /** "editorial" works on one note. */
  readonly profile?: string;
  readonly approvalMode?: ApprovalMode;
  /** Offered before the tools that every turn has, or in their place. */
  readonly tools?: readonly AgentTool[];
  /** With tools of its own: offers the others, too, or those that are named. */
  readonly includeDefaultTools?: boolean | readonly string[];
  /** Without it the turn goes on until it has an answer. */
  readonly maxRounds?: number;
  /** Of one answer. */
  readonly maxTokens?: number;
  /** The same, asked before each request. */
  readonly resolveMaxTokens?: () => number | undefined;
  /** Ends the turn. What the person adds, and what the turn changed, is known by it, too. */
  readonly signal?: AbortSignal;
  readonly onStep?: (step: AgentStep) => void;
  /** Gets the messages of the turn whenever there are more, short enough to keep. Another turn can go on from them. */
  readonly onTrace?: (messages: readonly AgentMessage[]) => void;
  /** Turns the pictures into text where the model can't see them. */
  readonly onVisionFallback?: VisionFallback;
  /** Of this run. */
  readonly diagnosticRunId?: string;
  readonly diagnosticPhase?: string;
  readonly cacheKey?: string;
  readonly practice?: boolean;
  /** The conversation whose attachments may be used. */
  readonly attachmentScope?: string;
  readonly deliverySessionId?: string;
  /** The note whose text the turn edits for the person's review. */
  readonly editorialSubjectId?: string;
  /** 1 for a turn that another one started. Nobody sees it, so it moves no screen and asks for nothing. */
  readonly subagentDepth?: number;
}

export type VisionFallback = () => Promise<string | null>;

/** An engine that the person brings. */
export type OwnEngine = (question: EngineQuestion) => Promise<EngineAnswer>;

export interface EngineQuestion {
  readonly system: string;
  readonly messages: readonly AgentMessage[];
  /** Without any only an answer may come. */
  readonly tools: readonly FunctionTool[];
  readonly maxTokens: number | undefined;
  /** By call: what it answered, without the turn's advice that stands behind it in its message. */
  readonly results: ReadonlyMap<string, string>;
  /** To be told when the engine gets only a part of what a call answered. */
  readonly onClipped: (callId: string) => void;
}

export interface EngineAnswer {
  readonly content: string;
  readonly calls: readonly AgentToolCall[];
  readonly provider: string;
  readonly model: string;
}

export interface AgentTurnResult {
  readonly text: string;
  readonly finishReason: string | null;
  readonly messages: readonly AgentMessage[];
  readonly provider: string;
  readonly model?: string;
  /** Answers of the service. */
  readonly rounds: number;
  readonly promptTokens: number;
  readonly completionTokens: number;
  readonly providerResponses: readonly AgentRoundRecord[];
  /** Still wait for the person. */
  readonly proposedActions: readonly ProposedAction[];
  readonly found?: readonly FoundEntity[];
  /** Another model answered because the chosen one failed. */
  readonly fallback?: true;
}

/** What is known of one answer of the service, for the report and for whoever looks for what is slow. */
export interface AgentRoundRecord {
  readonly round: number;
  readonly finish_reason: string | null;
  readonly usage: TokenUsage | null;
  readonly tool_calls?: readonly AgentToolCall[];
  readonly latency?: unknown;
  /** Grows while the calls run. */
  readonly local_tools: AgentToolCallStat[];
  next_round_before_ms?: number;
  /** Of a turn that this one started. */
  readonly subagent?: true;
}

export interface TokenUsage {
  readonly prompt_tokens: number;
  readonly completion_tokens: number;
  readonly reasoning_tokens: number;
  readonly output_tokens: number;
  /** Of the prompt, what the service had read before. */
  readonly cached_tokens: number;
  readonly effective_provider?: string;
}

/** Times are those of the clock, in milliseconds. */
export interface AgentToolCallStat {
  readonly id: string;
  readonly name: string;
  readonly arguments_bytes: number;
  readonly arguments_parse_before_ms: number;
  readonly arguments_parse_after_ms: number;
  readonly execution_before_ms?: number;
  readonly execution_after_ms?: number;
  readonly result_bytes: number;
  readonly status: 'ok' | 'failed' | 'rejected';
  readonly code?: string;
  readonly completed_ms: number;
}
