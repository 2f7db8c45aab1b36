/**
 * The record of a process: one job in the background that a person started and may want to watch, pause, cancel or open
 * again. It is stored and exchanged in its canonical form; the store holds it with flat copies of a few fields.
 */
import { clamp } from '../numbers';
import { fieldsOf, isRecord, numberFrom, oneOf, textOrNull, trimmedText } from '../unknown-value';

export interface CanonicalProcess {
  readonly id: string;
  readonly type: ProcessType;
  readonly status: ProcessStatus;
  readonly title: string;
  /** The text key of the stage that the work is in; may be empty. */
  readonly stageLabelKey: string;
  readonly progress: ProcessProgress;
  readonly origin: ProcessOrigin;
  readonly owner: ProcessOwner;
  readonly entityOrigin: ProcessEntityOrigin | null;
  /** Times are ISO texts. */
  readonly createdAt: string;
  readonly updatedAt: string;
  /** The text of a failure or one of the sentinels; always null once completed. */
  readonly error: string | null;
  readonly events?: readonly ProcessEvent[];
}

export interface LocalProcess extends CanonicalProcess, ProcessProgress {
  readonly documentId: string | null;
}

const ORIGINS = {
  note_import: 'note-import',
  ai_edit: 'assistant',
  tts_read: 'tts',
  transcribe_file: 'transcription',
  batch_transcribe_files: 'transcription',
  note_retranscribe: 'transcription',
  live_recording: 'live',
  dictation: 'dictation',
  translation: 'translation',
} as const;

export type ProcessType = keyof typeof ORIGINS;
export type ProcessOrigin = (typeof ORIGINS)[ProcessType];

const STATUSES = ['queued', 'running', 'paused', 'failed', 'completed', 'canceled'] as const;
export type ProcessStatus = (typeof STATUSES)[number];

/** Whom a process belongs to: one note, or nobody in particular. */
export type ProcessOwner = { readonly kind: 'note'; readonly id: string } | { readonly kind: 'global' };

export interface ProcessProgress {
  readonly done: number;
  /** 0 where nobody knows how much there is to do. */
  readonly total: number;
  /** From 0 to 100. */
  readonly pct: number;
}

/** Where a process was started, so that the person can go back there. */
export interface ProcessEntityOrigin {
  readonly entityType: keyof typeof PROCESS_ENTITY_MODULES;
  readonly entityId: string;
  readonly title: string;
  /** For people: the section, the folders and the title. */
  readonly path: string;
  readonly module: (typeof PROCESS_ENTITY_MODULES)[keyof typeof PROCESS_ENTITY_MODULES];
}

export const PROCESS_ENTITY_MODULES = { note: 'notes', task: 'tasks', lead: 'flows' } as const;

/** One line of the history of a process. */
export interface ProcessEvent {
  readonly ts: string;
  readonly message: string;
  readonly detail?: string;
  readonly tone: (typeof EVENT_TONES)[number];
  readonly transcription?: TranscriptionStep;
}

const EVENT_TONES = ['info', 'warning', 'error', 'success'] as const;

interface TranscriptionStep {
  readonly stage: 'stt' | 'cleanup';
  readonly execution: 'local' | 'cloud';
  readonly audioSeconds?: number;
  readonly fallback?: boolean;
}

/** How many processes a list keeps. */
export const PROCESS_LIST_LIMIT = 200;
const EVENT_LIMIT = 500;

/** These stand in the error field in place of a text, so that people read them in their own language. */
export const PROCESS_INTERRUPTED_SENTINEL = '@@processes.interruptedOnClose';
export const PROCESS_FORCE_ENDED_SENTINEL = '@@processes.forceEndedByUser';
export const PROCESS_STALLED_SENTINEL = stalledErrorText('@@processes.stalledNoSignal');
/** Interrupted, too, and its sound is on the disk. */
export const PROCESS_DICTATION_KEPT_SENTINEL = '@@processes.dictationKept';
export const PROCESS_DICTATION_NOT_STARTED_SENTINEL = '@@processes.dictationDidNotStart';

/** Also what the interrupted sentinel was before it was one. */
const INTERRUPTED_TEXTS = [
  PROCESS_INTERRUPTED_SENTINEL,
  PROCESS_DICTATION_KEPT_SENTINEL,
  'Process interrupted (app was closed)',
  'Proceso interrumpido (la app se cerró)',
];

export function isInterruptedOnCloseError(error: string | null): boolean {
  return INTERRUPTED_TEXTS.includes(error?.trim() ?? '');
}

/** The mark at the end is how every client of the account recognises such an error. */
export function stalledErrorText(text: string): string {
  return `${text} (STALLED_SERVER)`;
}

export function isStalledProcessError(error: string | null): boolean {
  return error?.trimEnd().endsWith('(STALLED_SERVER)') ?? false;
}

export function isProcessType(value: unknown): value is ProcessType {
  return typeof value === 'string' && Object.hasOwn(ORIGINS, value);
}

export function isProcessStatus(value: unknown): value is ProcessStatus {
  return STATUSES.some((status) => status === value);
}

export function isTerminalProcessStatus(status: ProcessStatus): boolean {
  return status === 'failed' || status === 'completed' || status === 'canceled';
}

/** Whether the person's other devices list processes of this kind, too. */
export function isMirroredProcessType(type: ProcessType): boolean {
  return type === 'note_import' || type === 'ai_edit' || type === 'tts_read' || type === 'transcribe_file';
}

export function originFromType(type: unknown): ProcessOrigin {
  return isProcessType(type) ? ORIGINS[type] : 'transcription';
}

export function ownerFromDocumentId(documentId: string | null | undefined): ProcessOwner {
  return documentId ? { kind: 'note', id: documentId } : { kind: 'global' };
}

/** A percentage that is given is kept as it is; otherwise it follows from the other two. */
export function buildProcessProgress(done: unknown, total: unknown, pct?: unknown): ProcessProgress {
  const progress = { done: numberFrom(done) ?? 0, total: numberFrom(total) ?? 1 };
  const given = numberFrom(pct);
  return {
    ...progress,
    pct: given === undefined ? progressPercent(progress.done, progress.total) : clamp(given, 0, 100),
  };
}

export function progressPercent(value: number, total: number): number {
  const share = total > 0 ? (value / total) * 100 : 0;
  return Number.isFinite(share) ? clamp(Math.round(share), 0, 100) : 0;
}

export function isSameProgress(one: ProcessProgress, other: ProcessProgress): boolean {
  return one.done === other.done && one.total === other.total && one.pct === other.pct;
}

/** The time of the last change in milliseconds; 0 when it can't be read. */
export function processTime({ updatedAt, createdAt }: Pick<CanonicalProcess, 'updatedAt' | 'createdAt'>): number {
  return Date.parse(updatedAt || createdAt) || 0;
}

// Records

type Identity = Pick<
  CanonicalProcess,
  'id' | 'type' | 'status' | 'title' | 'stageLabelKey' | 'createdAt' | 'updatedAt'
>;

/** What a process is made from: either form of the record, or the part of it that a feature knows. */
export type ProcessFields = Identity & Partial<Omit<LocalProcess, 'origin'> & { readonly origin: string }>;

export function toCanonicalProcess(fields: ProcessFields): CanonicalProcess {
  const { id, type, status, title, stageLabelKey, createdAt, updatedAt, events } = fields;
  const owner = fields.owner ?? ownerFromDocumentId(fields.documentId);
  return {
    id,
    type,
    status,
    title,
    stageLabelKey,
    progress: fields.progress ?? buildProcessProgress(fields.done, fields.total, fields.pct),
    origin: oneOf(Object.values(ORIGINS), fields.origin, originFromType(type)),
    owner,
    entityOrigin:
      normalizeProcessEntityOrigin(fields.entityOrigin) ??
      (owner.kind === 'note' ? noteEntityOrigin(owner.id, title) : null),
    createdAt,
    updatedAt,
    error: status === 'completed' ? null : (fields.error ?? null),
    ...(events && { events }),
  };
}

export function materializeLocalProcess(fields: ProcessFields): LocalProcess {
  const process = toCanonicalProcess(fields);
  const { owner, progress } = process;
  return { ...process, ...progress, documentId: owner.kind === 'note' ? owner.id : null };
}

export function normalizeProcessEntityOrigin(value: unknown): ProcessEntityOrigin | null {
  const fields = fieldsOf(value);
  const { entityType } = fields;
  const entityId = trimmedText(fields['entityId']);
  if (entityId === '' || (entityType !== 'note' && entityType !== 'task' && entityType !== 'lead')) return null;
  const title = trimmedText(fields['title']) || entityId;
  const path = trimmedText(fields['path']) || title;
  const module = oneOf(Object.values(PROCESS_ENTITY_MODULES), fields['module'], PROCESS_ENTITY_MODULES[entityType]);
  return { entityType, entityId, title, path, module };
}

/** Null without a note. */
export function noteEntityOrigin(documentId: string | null, fallbackTitle: string): ProcessEntityOrigin | null {
  return normalizeProcessEntityOrigin({ entityType: 'note', entityId: documentId, title: fallbackTitle });
}

// Events

export function normalizeProcessEvent(value: unknown, fallbackTime: string): ProcessEvent | null {
  if (!isRecord(value)) return null;
  const { message, detail, transcription } = value;
  if (typeof message !== 'string') return null;
  const step = transcriptionStep(transcription);
  return {
    ts: textOrNull(value['ts']) ?? fallbackTime,
    message,
    ...(typeof detail === 'string' && { detail }),
    tone: oneOf(EVENT_TONES, value['tone'], 'info'),
    ...(step && { transcription: step }),
  };
}

function transcriptionStep(value: unknown): TranscriptionStep | undefined {
  const { stage, execution, audioSeconds, fallback } = fieldsOf(value);
  if ((stage !== 'stt' && stage !== 'cleanup') || (execution !== 'local' && execution !== 'cloud')) return undefined;
  const isDuration = typeof audioSeconds === 'number' && Number.isFinite(audioSeconds) && audioSeconds >= 0;
  return {
    stage,
    execution,
    ...(isDuration && { audioSeconds }),
    ...(typeof fallback === 'boolean' && { fallback }),
  };
}

/** The newest events; the oldest make room for them. */
export function latestEvents(events: readonly ProcessEvent[]): readonly ProcessEvent[] {
  return events.slice(-EVENT_LIMIT);
}
