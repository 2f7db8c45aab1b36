/** How much of a turn is kept with its answer. Whoever makes a part of it cuts it to these, so that the record stays small. */

export const TURN_RECORD_LIMITS = {
  actions: 40,
  /** Of the stored form, as JSON. */
  bytes: 8_000,
  targets: 6,
  label: 80,
  why: 140,
  id: 200,
  planSteps: 12,
  planStep: 120,
  followups: 4,
  followupLabel: 60,
  followupPrompt: 500,
  appActions: 3,
  appActionLabel: 80,
  feedbackDraft: 1_200,
  approvals: 20,
} as const;

/** What a model may send. Older records hold longer prompts. */
export const FOLLOWUP_COMPACT_LIMITS = { followupLabel: 60, followupPrompt: 120 } as const;
