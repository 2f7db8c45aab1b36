/** A task of several steps, with what the person may do next below its answer. */
import { call, type Conversation } from '../conversation';
import { garden } from './garden';

/**
 * Plays a plan that moves on by one step in each of its first three rounds, with a lookup beside
 * each step, and then a turn that only suggests. The steps are sent once; later set_plan calls
 * give just the current one, counted from one. Suggested prompts are the requests of other
 * conversations, `garden` and `party`, so that picking one leads to a part that exists, even after
 * its wording changes.
 */
export const party: Conversation = {
  request: 'Plan the garden party.',
  rounds: [
    () => ({
      calls: [
        call('set_plan', { steps: ['Find the garden', 'See who is free', 'Write it down'], current: 1 }),
        call('search_workspace', { query: 'garden' }),
      ],
    }),
    () => ({ calls: [call('set_plan', { current: 2 }), call('list_titles', { module: 'tasks' })] }),
    () => ({ calls: [call('set_plan', { current: 3 }), call('list_titles', { module: 'notes' })] }),
    () => ({
      text: 'The party is on Sunday, behind the shed.',
      calls: [
        call('suggest_followups', { items: [{ label: 'Find the notes', prompt: garden.request, icon: 'search' }] }),
        call('offer_app_actions', { items: [{ kind: 'transcribe_file' }, { kind: 'transcribe_file' }] }),
      ],
    }),
  ],
};

/** Suggests something, and forgets to answer. */
export const onlySuggests: Conversation = {
  request: 'What could I ask?',
  rounds: [
    () => ({
      text: 'Plan the garden party!',
      calls: [call('suggest_followups', { items: [{ label: 'The party', prompt: party.request }] })],
    }),
    ({ tools }) => ({ text: tools.length === 0 ? 'You could ask for a party.' : 'I have tools again.' }),
  ],
};
