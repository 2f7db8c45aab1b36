/** How far the work on each meeting's speakers is, for whoever shows it. Nothing of it outlives the page or the account. */
import { create } from 'zustand';
import { getAccountLocalGeneration } from '@/foundation/account/account-local';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';

interface SpeakerSeparationState {
  /** Of the step under way, or the empty text. */
  readonly stage: TextKey | '';
  /** What kept the last attempt from its end, in words for people. */
  readonly error: string;
}

const IDLE: SpeakerSeparationState = { stage: '', error: '' };

export const useSpeakerSeparationStore = create<{ readonly jobs: ReadonlyMap<string, SpeakerSeparationState> }>(() => ({
  jobs: new Map(),
}));

registerAccountSteps({ reset: () => useSpeakerSeparationStore.setState({ jobs: new Map() }) });

/** Names the work on a section, by its block id, for the account that is signed in now. */
export function speakerSeparationKey(blockId: string): string {
  return `${getAccountLocalGeneration()}:${blockId}`;
}

export function isKeyOfNow(key: string): boolean {
  return key.startsWith(speakerSeparationKey(''));
}

export function speakerSeparationState(key: string): SpeakerSeparationState {
  return useSpeakerSeparationStore.getState().jobs.get(key) ?? IDLE;
}

/** The error of an earlier attempt goes. Nobody hears of an account that has left. */
export function setSpeakerStage(key: string, stage: SpeakerSeparationState['stage']): void {
  setState(key, { stage, error: '' });
}

export function failSpeakerSeparation(key: string, failure: unknown): void {
  if (isKeyOfNow(key)) reportError('meeting.separateSpeakers', failure);
  setState(key, { stage: '', error: personFacingMessage(failure) });
}

function setState(key: string, state: SpeakerSeparationState): void {
  if (!isKeyOfNow(key)) return;
  useSpeakerSeparationStore.setState(({ jobs }) => ({ jobs: new Map(jobs).set(key, state) }));
}
