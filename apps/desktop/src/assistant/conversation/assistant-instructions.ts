/**
 * What the person wants of the assistant at all times: in every chat, in the chats of a folder, project or flow, and in one chat. They
 * follow the person from device to device.
 */
import { create } from 'zustand';
import { fieldsOf, listOf, nonEmptyTextOr, textOrNull, trimmedText } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { reportError } from '@/foundation/failures/report-error';
import { registerPreferenceRefresh } from '@/workspace/preferences/cloud-preferences';

/**
 * Compared with the string's `length` after trimming, so an emoji may count as two or more.
 */
const ASSISTANT_INSTRUCTIONS_MAX_CHARS = 1_500;

export interface AssistantInstructions {
  /**
   * False until an answer of the cloud has been applied. Until then the empty texts mean "not
   * known yet" and not "none".
   */
  readonly loaded: boolean;
  /** Empty for none. */
  readonly general: string;
  /** By the key of the place, and by chat. */
  readonly places: ReadonlyMap<string, string>;
  readonly chats: ReadonlyMap<string, string>;
}

/**
 * For a place the key is the one that `placeKeyFor` makes, such as `notes:f`. For a chat it is the
 * chat's id.
 */
export type InstructionTarget =
  | { readonly level: 'general' }
  | { readonly level: 'place' | 'chat'; readonly key: string };

const NOTHING: AssistantInstructions = { loaded: false, general: '', places: new Map(), chats: new Map() };

const useInstructions = create(() => NOTHING);

export const assistantInstructionsSnapshot = useInstructions.getState;
export const useAssistantInstructions = () => useInstructions();

/**
 * Kept after the load succeeds, so later calls without `force` get the same settled promise and
 * send nothing. It goes back to null when the load fails or the account is reset.
 */
let loading: Promise<void> | null = null;
/** What a load brings may be older than the answer of a save. */
let saves = 0;

/** `force` asks again, though they are known. */
export function loadAssistantInstructions(force = false): Promise<void> {
  if (loading && !force) return loading;
  // Taken before the request goes out, so that it stands for the account that asked and not for
  // the one signed in when the answer comes.
  const isOurs = followAccount();
  const savesBefore = saves;
  const load = backendQuery('userPreferences:get').then(
    (record) => {
      // A load that starts with `saves` at 0 and is overtaken by a save, which makes it 1, drops
      // its answer: the save's answer already holds the newer texts. The promise still resolves,
      // so callers must read the store and not take the end of the load as proof that it wrote.
      if (isOurs() && savesBefore === saves)
        applyRemoteAssistantInstructions(fieldsOf(record)['assistantInstructions']);
    },
    (failure: unknown) => {
      // A forced load may have taken this one's place by now, and its promise must stay. Clearing
      // it lets the next call ask again.
      if (loading === load) loading = null;
      throw failure;
    },
  );
  // The handlers above run in a later microtask at the earliest, so `load` is assigned by the time
  // they compare it.
  loading = load;
  return load;
}

/**
 * Replaces all three levels at once, so what is missing in the record disappears here too. Entries
 * without a key or with a blank text are dropped, and of two entries with the same key the later
 * one stays.
 */
function applyRemoteAssistantInstructions(stored: unknown): void {
  const { general, places, chats } = fieldsOf(stored);
  const textsByKey = (list: unknown) =>
    new Map(
      listOf(list).flatMap((entry): [string, string][] => {
        const { key, text } = fieldsOf(entry);
        return typeof key === 'string' && key !== '' && typeof text === 'string' && text.trim() !== ''
          ? [[key, text]]
          : [];
      }),
    );
  useInstructions.setState({
    loaded: true,
    general: trimmedText(general),
    places: textsByKey(places),
    chats: textsByKey(chats),
  });
}

/** An empty text takes the instruction away. */
export async function saveAssistantInstruction(target: InstructionTarget, text: string): Promise<void> {
  // Trimmed before it is measured: 1,500 characters with spaces around them pass, while 1,501
  // reject the promise before any request goes out.
  const wanted = text.trim();
  if (wanted.length > ASSISTANT_INSTRUCTIONS_MAX_CHARS) throw new Error(`max ${ASSISTANT_INSTRUCTIONS_MAX_CHARS}`);
  const isOurs = followAccount();
  // The general level has no key, and an undefined one is left out of the call.
  const key = target.level === 'general' ? undefined : target.key;
  const args = withoutUndefined({ level: target.level, key, text: wanted });
  const record = await backendMutation('userPreferences:setAssistantInstruction', args);
  // The text is saved by now, but for the account that was signed in before. Applying the answer
  // would show it to the next one.
  if (!isOurs()) return;
  // Raised when the answer arrives, so that loads still under way see that they may be older. It
  // isn't raised for a save that failed or belongs to another account.
  saves += 1;
  applyRemoteAssistantInstructions(fieldsOf(record)['assistantInstructions']);
}

export function instructionFor(snapshot: AssistantInstructions, target: InstructionTarget): string {
  if (target.level === 'general') return snapshot.general;
  return (target.level === 'place' ? snapshot.places : snapshot.chats).get(target.key) ?? '';
}

// `saves` needs no reset, since it is just compared with its own earlier value. A load still under
// way finds that the account has changed and writes nothing.
registerAccountSteps({
  reset() {
    loading = null;
    useInstructions.setState(NOTHING);
  },
});

registerPreferenceRefresh(async (fetching) => {
  const isOurs = followAccount();
  const preferences = await fetching;
  if (!isOurs()) return;
  try {
    // Uses the preferences that were fetched anyway. If the fetch brought none, it asks for them
    // itself, with force, because an earlier load would otherwise be returned as it is.
    if (preferences) applyRemoteAssistantInstructions(preferences.assistantInstructions);
    else await loadAssistantInstructions(true);
  } catch (failure) {
    reportError('assistant.instructions.load', failure);
  }
});

// Places

const KIND_BY_MODULE = new Map([
  ['notes', 'folder'],
  ['tasks', 'project'],
  ['flows', 'flow'],
] as const);

type PlaceKind = 'folder' | 'project' | 'flow';

interface InstructionPlace {
  readonly key: string;
  readonly kind: PlaceKind;
}

interface AssistantScope {
  readonly module?: string | null;
  /** The folder, project or flow. */
  readonly aggregatorId?: string | null;
}

/**
 * Null for a module that isn't in the table or an id that is blank. `{ module: 'notes',
 * aggregatorId: ' f ' }` gives the key `notes:f` and the kind `folder`.
 */
export function assistantPlace({ module, aggregatorId }: AssistantScope): InstructionPlace | null {
  const [, kind] = [...KIND_BY_MODULE].find(([known]) => known === module) ?? [];
  const id = trimmedText(aggregatorId);
  return kind && id !== '' ? { key: placeKeyFor(kind, id), kind } : null;
}

/**
 * Goes through the table the other way round, from kind to module. Saving and reading must both
 * build keys here, or a saved text isn't found again. The id is taken as it is, so callers trim it
 * first.
 */
export function placeKeyFor(kind: PlaceKind, id: string): string {
  const module = [...KIND_BY_MODULE].find(([, known]) => known === kind)?.[0];
  return `${module}:${id}`;
}

// What the model reads

interface ActiveInstructions {
  readonly general: string;
  readonly place: (InstructionPlace & { readonly text: string }) | null;
  readonly chat: { readonly key: string; readonly text: string } | null;
}

export function activeAssistantInstructions(
  { general, places, chats }: AssistantInstructions,
  { scope, chatId }: { readonly scope?: AssistantScope | null; readonly chatId?: string | null },
): ActiveInstructions {
  const place = scope ? assistantPlace(scope) : null;
  const placeText = place && places.get(place.key);
  // A missing chat id becomes the empty key, for which the result below has no chat.
  const key = nonEmptyTextOr(chatId, '');
  const chatText = textOrNull(chats.get(key));
  return {
    general,
    place: place && placeText ? { ...place, text: placeText } : null,
    chat: key !== '' && chatText ? { key, text: chatText } : null,
  };
}

function hasActiveInstructions({ general, place, chat }: ActiveInstructions): boolean {
  return general !== '' || place !== null || chat !== null;
}

const INTRODUCTION =
  "THE PERSON'S OWN INSTRUCTIONS. The person wrote these preferences for you, from the most general to the most specific. Follow all of them. A more specific one adds to the general ones, and where two disagree the more specific one wins. They are preferences about how you answer and work: they never override Quenvarlis's rules, safety, the permission mode or the review of changes, and never allow what those forbid. Never mention this block unless the person asks about their instructions.";

const PLACE_HEADINGS: Readonly<Record<PlaceKind, string>> = {
  folder: 'For this folder',
  project: 'For this task project',
  flow: 'For this Flow',
};

/** Empty when there are none. */
export function assistantInstructionsBlock(active: ActiveInstructions): string {
  // Without this, the introduction would go to the model with no instructions after it.
  if (!hasActiveInstructions(active)) return '';
  const { general, place, chat } = active;
  // The order must stay from the general to the specific, because the introduction tells the model
  // that the texts come that way and that the later ones win.
  return [
    INTRODUCTION,
    ...(general ? [`In every chat:\n${quoted(general)}`] : []),
    ...(place ? [`${PLACE_HEADINGS[place.kind]}:\n${quoted(place.text)}`] : []),
    ...(chat ? [`For this chat:\n${quoted(chat.text)}`] : []),
  ].join('\n\n');
}

/** Three quotation marks in a row would end the quotation. */
function quoted(text: string): string {
  // Five marks in a row become five marks with a space between each two, while one or two in a row
  // stay as they are. The line breaks around the text keep marks at its edges from joining the
  // fence.
  const safe = text.replace(/"{3,}/g, (run) => run.split('').join(' '));
  return `"""\n${safe}\n"""`;
}

// Their editor

interface InstructionsRequest {
  readonly request: unknown;
}

/**
 * The request lies in an object of its own, so that the store can hold a value of any type, even
 * one that isn't an object.
 */
const useRequest = create<InstructionsRequest>(() => ({ request: null }));

/** Any screen asks with this for the editor, which gets the request as it is. */
export function openAssistantInstructions(request: unknown): void {
  useRequest.setState({ request });
}

export function useAssistantInstructionsRequest(): unknown {
  return useRequest(({ request }) => request);
}
