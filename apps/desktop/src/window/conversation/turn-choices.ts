/** What the person lets the assistant do in the turns to come. */
import { create } from 'zustand';
import type { ApprovalMode } from '@/assistant/calls/agent-types';

export const useTurnChoices = create(() => ({
  mode: 'ask' as ApprovalMode,
  /** Before notes change that aren't open. */
  asksForOthers: false,
  /** The assistant works on a copy of the open note, whose changes the person reviews. */
  editsNote: false,
}));
