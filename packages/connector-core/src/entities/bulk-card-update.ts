/** Changes many cards one after another. Each is told by itself: what one of them lacks keeps no other from being changed. */
import { parseBulkCardUpdate } from '@quenvarlis/action-registry';
import { type BackendCaller, fieldsOf } from '@quenvarlis/api-client';
import { textOf } from '../record-values';
import { isNetworkLoss, isSignedOut, messageOf } from '../results/connector-errors';
import { ToolRefusal } from '../results/tool-refusal';
import { withoutUnset } from './backend-calls';

interface CardFailure {
  readonly id: string;
  readonly code: string;
  readonly message: string;
}

interface CardPatch {
  readonly id: string;
  readonly patch: object;
}

/**
 * Writes one card at a time and waits for each answer, so the lists keep the order of the request.
 * A card ends up in either updated or failed, which makes total equal succeeded plus failedCount.
 */
export async function bulkUpdateCards({ mutation }: BackendCaller, input: object) {
  const cards = cardsToWrite(input);
  const updated: string[] = [];
  const failed: CardFailure[] = [];
  let isSignedIn = true;
  for (const { id, patch } of cards) {
    // Once the sign-in has ended no further calls go out. The cards left over are still listed as
    // failed, so the caller knows which ones to send again.
    if (!isSignedIn) {
      failed.push({ id, ...NOT_SIGNED_IN });
      continue;
    }
    try {
      const answer = fieldsOf(await mutation('crm:updateLeadCompact', { id, patch: withoutUnset(patch) }));
      // An answer without ok set to true counts as a refusal even though nothing was thrown. The
      // id asked for steps in when the answer names none.
      if (answer['ok'] === true) updated.push(textOf(answer['id']) || id);
      else failed.push(refusedCard(id, answer));
    } catch (failure) {
      // Decided before the failure is recorded, since it settles three things: whether to throw,
      // what this card is told, and whether the loop goes on calling.
      isSignedIn = !endsSignIn(failure);
      // As a plain failure the cards that were written would be written again.
      if (!isSignedIn && updated.length === 0) throw failure;
      failed.push(isSignedIn ? cardUpdateFailure(id, failure) : { id, ...NOT_SIGNED_IN });
    }
  }
  const counts = { total: cards.length, succeeded: updated.length, failedCount: failed.length };
  return { ...counts, updated, failed, skipped: [] };
}

const NOT_SIGNED_IN = {
  code: 'not_authenticated',
  message: 'The sign-in ended before this card was changed. Tell the user to reconnect, then change only these cards.',
};

/** The cards to write, each once, as it is named first. */
function cardsToWrite(input: object): readonly CardPatch[] {
  const asked = parsed(input);
  const all = asked.modality === 'shared' ? asked.ids.map((id) => ({ id, patch: asked.patch })) : asked.items;
  // With the ids a, b, a the third finds its first match at place 0 rather than 2 and is dropped.
  // Where items carry their own patches, a later patch for the same card is dropped with it.
  return all.filter(({ id }, place) => all.findIndex((card) => card.id === id) === place);
}

function parsed(input: object) {
  try {
    return parseBulkCardUpdate({ ...input });
  } catch (failure) {
    throw new ToolRefusal(messageOf(failure), { cause: failure });
  }
}

const NOT_FOUND = 'Flow card not found';
const FAILED = 'Card update failed';

/**
 * For a card the backend answered but did not change. Its own code and message are kept where they
 * hold text.
 */
function refusedCard(asked: string, { id, code, message }: Readonly<Record<string, unknown>>): CardFailure {
  const usual = code === 'not_found' ? NOT_FOUND : FAILED;
  return { id: textOf(id) || asked, code: textOf(code) || 'error', message: textOf(message) || usual };
}

/** A card of somebody else reads like one that isn't there. */
export function cardUpdateFailure(id: string, failure: unknown): CardFailure {
  const message = messageOf(failure);
  // Comes before the message is looked at, because a lost answer leaves open whether the card was
  // written.
  if (isNetworkLoss(failure)) {
    return { id, code: 'unknown_outcome', message: 'The answer was lost. Read this card to see whether it changed.' };
  }
  if (/flow card not found|ArgumentValidationError|does not match the validator/i.test(message)) {
    return { id, code: 'not_found', message: NOT_FOUND };
  }
  if (/unknown flow card patch|must include at least one|invalid/i.test(message)) {
    // A message of up to 200 characters is passed on as it is, and a longer one is replaced whole
    // rather than cut.
    return { id, code: 'invalid_patch', message: message.length <= 200 ? message : 'Invalid patch' };
  }
  return { id, code: 'error', message: FAILED };
}

function endsSignIn(failure: unknown): boolean {
  const isToldSo = /not authenticated|bridge authentication|cannot act on behalf/i.test(messageOf(failure));
  return isSignedOut(failure) || isToldSo;
}
