/** What is played on the desk: nobody hears, thinks or answers here but stand-ins. */
import { editing, lookups, openNote, plans } from '@dev/cloud/rest/assistant/conversations/list';

export const PLAYED = 'Played here: the microphone counts aloud, and the assistant knows the requests that it offers.';

/** To which the played model has an answer that makes sense in anybody's notes. */
export const DESK_REQUESTS: readonly string[] = [
  openNote.makesTasks,
  editing.rereads,
  lookups.garden,
  plans.party,
  openNote.changesLook,
].map(({ request }) => request);
