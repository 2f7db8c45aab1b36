/** What a turn of the assistant is made of, as its loop, its record and the screen all know it. Types alone: nothing here runs. */
import type { JsonSchema } from '@quenvarlis/action-registry';

/** How a tool is described to a model. */
export interface FunctionTool {
  readonly type: 'function';
  readonly function: { readonly name: string; readonly description: string; readonly parameters: JsonSchema };
}

/** As a model asked for it, with its arguments read. */
export interface ToolCall {
  readonly name: string;
  readonly args: Readonly<Record<string, unknown>>;
}

/** How a tool of the assistant's own refuses a call. The model reads the error, so it says what to do instead. */
export interface ToolRefusal {
  readonly status: 'rejected';
  readonly code: string;
  readonly error: string;
  /** The next step. */
  readonly hint?: string;
}

export interface EntityReference {
  readonly kind: string;
  readonly id: string;
  readonly label?: string;
}

/** What a call read or changed. */
export interface TurnTarget extends EntityReference {
  /** The folder, project, flow or tag that it lies in. */
  readonly container?: EntityReference;
  /** Of its text. */
  readonly hash?: string;
  readonly version?: string;
}

/** What the result of a call tells of it. */
export interface CallFacts {
  readonly targets?: readonly TurnTarget[];
  /** How many things were found or changed. */
  readonly count?: number;
  /** How many characters were read. */
  readonly chars?: number;
}

/** Something that a tool came across, for later steps and turns to use. */
export interface FoundEntity extends EntityReference {
  /** It only stood in a list; no call has opened, read or named it. */
  readonly listed?: true;
}

export interface TurnWriteReceipt {
  /** The id of the action, or the name of a tool that runs none. */
  readonly action: string;
  /** Its label or id; empty for none. */
  readonly target: string;
  readonly status: 'verified' | 'unverified' | 'proposed' | 'failed';
}

export interface CallReceipt extends TurnWriteReceipt {
  readonly callId: string;
}
