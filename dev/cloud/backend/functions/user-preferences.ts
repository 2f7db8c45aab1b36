/** What follows a person from device to device: one record, of which each function writes its own part. */
import { mergeSavedCrmViewsStates } from '../../../../apps/desktop/src/workspace/crm/legacy/merge-saved-views';
import { type BackendCall, type BackendModule, mutation, query } from '../backend-module';

/**
 * Keeps an account's settings in the first row of one table. Plain setters hand their arguments to
 * save as they came, and save patches that row or inserts it on the first write. Functions that
 * build on stored values (dictionary, instructions, CRM views, onboarding, favorites) read the row
 * first, work out the complete new value of their field and save that. Before the first write
 * there is no row, so the readers fall back to empty values, while get answers undefined.
 */
interface Preferences {
  readonly appSettings?: object;
  readonly assistantInstructions?: AssistantInstructions;
  readonly avatar?: string | null;
  readonly crmUi?: object;
  readonly customDictionary?: readonly string[];
  readonly customPrompts?: readonly object[];
  readonly favoriteIds?: readonly string[];
  readonly folderOrder?: object;
  readonly formatPresets?: readonly object[];
  readonly grammarCheck?: boolean;
  readonly notesView?: object;
  readonly savedCrmViews?: object;
  readonly onboarding?: { readonly discovered: readonly string[]; readonly hintsSeen: readonly string[] };
}

interface AssistantInstructions {
  readonly general: string;
  readonly places: readonly Instruction[];
  readonly chats: readonly Instruction[];
}

interface Instruction {
  readonly key: string;
  readonly text: string;
}

interface SetInstruction {
  readonly level: 'general' | 'place' | 'chat';
  readonly key?: string;
  readonly text: string;
}

/**
 * Compared with `length`, so it counts UTF-16 units: a text of 1,500 passes, one of 1,501 throws.
 */
const LONGEST_INSTRUCTION = 1_500;

/**
 * Ops name ids, not positions, so each can be applied to whatever list the op before it left.
 */
type FavoriteOp =
  | { readonly type: 'add' | 'remove'; readonly id: string }
  | { readonly type: 'move'; readonly id: string; readonly targetId: string; readonly edge: 'before' | 'after' }
  | { readonly type: 'replace'; readonly from: string; readonly to: string }
  | { readonly type: 'merge'; readonly ids: readonly string[] };

export const userPreferences: BackendModule = {
  get: query(({ db }) => {
    const preferences = tableOf(db).all()[0];
    // The favorites go out under a second name too, there as an empty list if none were ever
    // saved.
    return preferences && { ...preferences, favoriteFolderIds: preferences.favoriteIds ?? [] };
  }),
  favorites: query(({ db }) => favoritesOf(db)),

  addDictionaryWord: mutation((call, { word }: { word: string }) => {
    // A known word is taken out first, so it moves to the end instead of standing twice: a, b plus
    // a gives b, a.
    save(call, { customDictionary: [...dictionaryWithout(call.db, word), word] });
  }),
  removeDictionaryWord: mutation((call, { word }: { word: string }) => {
    save(call, { customDictionary: dictionaryWithout(call.db, word) });
  }),
  setAppSettings: mutation(save<'appSettings'>),
  /** One at a time. An empty text takes it away. */
  setAssistantInstruction: mutation((call, { level, key = '', text }: SetInstruction) => {
    if (text.length > LONGEST_INSTRUCTION) throw new Error('ASSISTANT_INSTRUCTION_TOO_LONG');
    // Only 'general' goes without a key: 'general' with a key throws, and so does 'place' or
    // 'chat' without one.
    if ((key === '') !== (level === 'general')) throw new Error('ArgumentValidationError: key');
    const before = tableOf(call.db).all()[0]?.assistantInstructions ?? { general: '', places: [], chats: [] };
    // The old entry of this key is dropped and the new one goes to the end. With an empty text
    // nothing is appended, which is how an entry is removed.
    const put = (list: readonly Instruction[]) => [
      ...list.filter((other) => other.key !== key),
      ...(text === '' ? [] : [{ key, text }]),
    ];
    const part = {
      general: { general: text },
      place: { places: put(before.places) },
      chat: { chats: put(before.chats) },
    };
    // Only the field of this level is replaced; the other two are carried over from before, as the
    // object is saved whole.
    save(call, { assistantInstructions: { ...before, ...part[level] } });
    return tableOf(call.db).all()[0];
  }),
  setAvatar: mutation(save<'avatar'>),
  setCrmUi: mutation(save<'crmUi'>),
  setCustomPrompts: mutation(save<'customPrompts'>),
  setFolderOrder: mutation(save<'folderOrder'>),
  setFormatPresets: mutation(save<'formatPresets'>),
  setGrammarCheck: mutation(save<'grammarCheck'>),
  setNotesView: mutation(save<'notesView'>),
  importSavedCrmViews: mutation((call, { savedCrmViews }: Required<Pick<Preferences, 'savedCrmViews'>>) => {
    const before = tableOf(call.db).all()[0]?.savedCrmViews;
    save(call, { savedCrmViews: mergeSavedCrmViewsStates(before, savedCrmViews, call.cloud.now()) });
  }),
  /** Devices tell only what is new on them. */
  mergeOnboardingProgress: mutation((call, { onboarding }: Required<Pick<Preferences, 'onboarding'>>) => {
    const before = tableOf(call.db).all()[0]?.onboarding;
    // Stored names come first, then new ones, each once: a, b with b, c gives a, b, c. Nothing
    // leaves a list this way.
    const union = (name: 'discovered' | 'hintsSeen') => [...new Set([...(before?.[name] ?? []), ...onboarding[name]])];
    const lists = { discovered: union('discovered'), hintsSeen: union('hintsSeen') };
    // The lists must be spread last, or the device's own shorter lists would replace the unions.
    save(call, { onboarding: { ...before, ...onboarding, ...lists } });
  }),
  applyFavoriteOps: mutation((call, { ops }: { ops: readonly FavoriteOp[] }) => {
    // Each op works on the result of the one before, beginning with the stored list; only the
    // final list is saved.
    const favoriteIds = ops.reduce(applyFavoriteOp, favoritesOf(call.db));
    save(call, { favoriteIds });
    return { favoriteIds };
  }),
};

function tableOf(db: BackendCall['db']) {
  return db.table<Preferences>('userPreferences');
}

function save<Part extends keyof Preferences>({ db }: BackendCall, part: Pick<Preferences, Part>): void {
  const preferences = tableOf(db).all()[0];
  if (preferences) tableOf(db).patch(preferences._id, part);
  else tableOf(db).insert(part);
}

function dictionaryWithout(db: BackendCall['db'], word: string): readonly string[] {
  return (tableOf(db).all()[0]?.customDictionary ?? []).filter((known) => known !== word);
}

function favoritesOf(db: BackendCall['db']): readonly string[] {
  return tableOf(db).all()[0]?.favoriteIds ?? [];
}

function applyFavoriteOp(ids: readonly string[], op: FavoriteOp): readonly string[] {
  switch (op.type) {
    case 'add':
      return [...new Set([...ids, op.id])];
    case 'merge':
      return [...new Set([...ids, ...op.ids])];
    case 'remove':
      return ids.filter((id) => id !== op.id);
    case 'replace':
      // If the new id is in the list already, the earlier place wins: a, b, c with c replaced by a
      // gives a, b.
      return [...new Set(ids.map((id) => (id === op.from ? op.to : id)))];
    case 'move': {
      const others = ids.filter((id) => id !== op.id);
      // Looked up after the moved id is taken out, so the index needs no correction: in a, b, c,
      // moving a after b finds b at 0 in b, c and inserts at 1, giving b, a, c.
      const target = others.indexOf(op.targetId);
      // Nothing changes if the target is missing, if the id was not in the list, or if an id is
      // moved next to itself.
      if (target < 0 || others.length === ids.length) return ids;
      return others.toSpliced(op.edge === 'after' ? target + 1 : target, 0, op.id);
    }
  }
}
