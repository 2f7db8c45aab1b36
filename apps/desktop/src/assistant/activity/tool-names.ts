/** Tools of the assistant whose names more than one module knows. Models and stored turns use them. */

/** How a model finds and runs the actions of the catalog. */
export const GATEWAY_TOOL_NAMES = {
  list: 'list_registry_actions',
  describe: 'describe_registry_action',
  run: 'run_registry_action',
} as const;

/** Asks a turn of the same kind, which only reads. */
export const SUBAGENT_TOOL_NAME = 'run_subagent';
export const READ_CLIPPED_RESULT_TOOL = 'read_clipped_result';
export const RESPOND_IN_CHAT_TOOL = 'respond_in_chat';

// These change nothing but what is shown around the answer.
export const SET_PLAN_TOOL = 'set_plan';
export const SUGGEST_FOLLOWUPS_TOOL = 'suggest_followups';
export const OFFER_APP_ACTIONS_TOOL = 'offer_app_actions';
