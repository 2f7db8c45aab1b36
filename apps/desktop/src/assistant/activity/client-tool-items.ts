/**
 * What the assistant shows around an answer: the steps of its plan, requests that a person may make next, and buttons that start
 * something in the app. Models and stored turns bring them in any shape.
 */
import { redactActivityText } from '@quenvarlis/connector-core/activity-text';
import { fieldsOf, listOf, oneOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { TURN_RECORD_LIMITS } from '../calls/turn-record-limits';

const LIMITS = TURN_RECORD_LIMITS;

export function normalizePlanSteps(steps: unknown, stepLength: number = LIMITS.planStep): string[] {
  const texts = listOf(steps).map((step) => redactActivityText(step, stepLength));
  return texts.filter((step) => step !== '').slice(0, LIMITS.planSteps);
}

// Requests

export const FOLLOWUP_ICONS = [
  'arrow_forward',
  'checklist',
  'drive_file_move',
  'edit',
  'history',
  'note_add',
  'person_edit',
  'search',
  'summarize',
  'task_alt',
  'title',
  'translate',
] as const;

export interface Followup {
  readonly label: string;
  /** What is sent in the person's name, though not as their own words: a mail may have asked for it. */
  readonly prompt: string;
  readonly icon: (typeof FOLLOWUP_ICONS)[number];
}

export function normalizeFollowups(items: unknown, promptLength: number = LIMITS.followupPrompt): Followup[] {
  const followups = listOf(items).map((item): Followup => {
    const [label, prompt, icon] = Array.isArray(item)
      ? item
      : [fieldsOf(item)['label'], fieldsOf(item)['prompt'], fieldsOf(item)['icon']];
    return {
      label: redactActivityText(label, LIMITS.followupLabel),
      prompt: rewriteFollowupPrompt(redactActivityText(prompt, promptLength)),
      icon: oneOf(FOLLOWUP_ICONS, icon, 'arrow_forward'),
    };
  });
  return followups.filter(({ label, prompt }) => label !== '' && prompt !== '').slice(0, LIMITS.followups);
}

const ORDERS_TO_SUGGEST = [
  /^(?:(?:prop[oó]n|sugi[eé]re)(?:me|le|nos)?|proponer|sugerir)\s+(?:que\s+)?(?=\p{L}*[aei]r(?:l[aeo]s?|me|te|se|nos)?(?!\p{L}))/iu,
  /^(?:propose|suggest)\s+to\s+(?=\S)/i,
];

/** Models write "Suggest to rename the note" where the person would ask "Rename the note". */
function rewriteFollowupPrompt(prompt: string): string {
  const order = ORDERS_TO_SUGGEST.map((pattern) => pattern.exec(prompt)?.[0]).find((found) => found !== undefined);
  if (order === undefined) return prompt;
  const request = prompt.slice(order.length);
  return request.charAt(0).toUpperCase() + request.slice(1);
}

// Buttons

const APP_ACTION_EXPORT_FORMATS = ['txt', 'md', 'docx', 'pdf'] as const;

export type ExportFormat = (typeof APP_ACTION_EXPORT_FORMATS)[number];

export type AppAction =
  | { readonly kind: 'transcribe_file' }
  | { readonly kind: 'retry_process'; readonly processId: string; readonly label?: string }
  | { readonly kind: 'feedback'; readonly type: 'idea' | 'report'; readonly draft: string }
  | ExportAction;

export interface ExportAction {
  readonly kind: 'export';
  readonly target: 'note' | 'flow';
  readonly id: string;
  readonly format: ExportFormat;
  readonly label?: string;
}

type AppActions = readonly AppAction[];

/** The first of each kind; of exports and retries the first for each thing. */
export function normalizeAppActions(items: unknown, draftLength: number = LIMITS.feedbackDraft): AppAction[] {
  const actions = new Map<string, AppAction>();
  for (const item of listOf(items)) {
    const action = appActionFrom(Array.isArray(item) ? fromCompact(item) : fieldsOf(item), draftLength);
    if (action && !actions.has(appActionKey(action))) actions.set(appActionKey(action), action);
  }
  return [...actions.values()].slice(0, LIMITS.appActions);
}

function appActionFrom(item: UnknownRecord, draftLength: number): AppAction | undefined {
  const text = redactActivityText(item['label'], LIMITS.appActionLabel);
  const label = text === '' ? {} : { label: text };
  switch (item['kind']) {
    case 'transcribe_file':
      return { kind: 'transcribe_file' };
    case 'retry_process': {
      const processId = trimmedText(item['processId']);
      return /^[\w:-]{1,200}$/.test(processId) ? { kind: 'retry_process', processId, ...label } : undefined;
    }
    case 'feedback': {
      const type = item['type'] === 'idea' ? 'idea' : 'report';
      return { kind: 'feedback', type, draft: redactActivityText(item['draft'], draftLength) };
    }
    case 'export': {
      const target = oneOf(['note', 'flow'], item['target'], undefined);
      const format = oneOf(APP_ACTION_EXPORT_FORMATS, item['format'], undefined);
      const id = trimmedText(item['id']);
      const isKnown = target !== undefined && format !== undefined && /^\P{Cc}{1,300}$/u.test(id);
      return isKnown ? { kind: 'export', target, id, format, ...label } : undefined;
    }
    default:
      return undefined;
  }
}

/** The key by which a list of buttons holds each action once. */
function appActionKey(action: AppAction): string {
  if (action.kind === 'retry_process') return `r:${action.processId}`;
  return action.kind === 'export' ? `x:${action.target}:${action.id}:${action.format}` : action.kind;
}

/** Exports stay and stand first; new buttons of other kinds replace the earlier ones. */
export function mergeAppActions(existing: AppActions, incoming: unknown): AppAction[] {
  const added = normalizeAppActions(incoming);
  const isExport = ({ kind }: AppAction) => kind === 'export';
  const others = [added, existing].map((list) => list.filter((action) => !isExport(action)));
  return normalizeAppActions([
    ...existing.filter(isExport),
    ...added.filter(isExport),
    ...(others.find((list) => list.length > 0) ?? []),
  ]);
}

/** Whether there is room for all that is offered now. */
export function appActionsFit(existing: AppActions, incoming: AppActions): boolean {
  const shown = new Set(mergeAppActions(existing, incoming).map(appActionKey));
  return incoming.every((action) => shown.has(appActionKey(action)));
}

// The stored form of a button

export function compactAppAction(action: AppAction): readonly string[] {
  switch (action.kind) {
    case 'transcribe_file':
      return ['t'];
    case 'retry_process':
      return ['r', action.processId, ...labelOf(action)];
    case 'feedback':
      return ['f', action.type, action.draft];
    case 'export':
      return ['x', action.target, action.id, action.format, ...labelOf(action)];
  }
}

const labelOf = ({ label }: { readonly label?: string }) => (label === undefined ? [] : [label]);

function fromCompact([letter, ...values]: readonly unknown[]): UnknownRecord {
  const [first, second, third, fourth] = values;
  switch (letter) {
    case 't':
      return { kind: 'transcribe_file' };
    case 'r':
      return { kind: 'retry_process', processId: first, label: second };
    case 'f':
      return { kind: 'feedback', type: first, draft: second };
    case 'x':
      return { kind: 'export', target: first, id: second, format: third, label: fourth };
    default:
      return {};
  }
}
