/**
 * Which model answers as the assistant: one of the own service, or one of a runtime that the person brings. The older
 * engine preference ("normal", "deep", a runtime's name) is always derived from the selection.
 */
import { isRecord, oneOf, trimmedText } from '@/domain/unknown-value';

const OWN_MODEL_ID = 'quenvarlis';
const RUNTIMES = ['copilot', 'codex', 'grok', 'opencode', 'custom'] as const;
const ENGINES = ['normal', 'deep', ...RUNTIMES] as const;

type Runtime = (typeof RUNTIMES)[number];
export type AssistantEngine = (typeof ENGINES)[number];

export interface ModelSelection {
  readonly origin: typeof OWN_MODEL_ID | Runtime;
  readonly modelId: string;
  readonly effortId: string;
  readonly serviceTierId?: string | null;
}

function ownModelSelection(effort = 'basic'): ModelSelection {
  return { origin: OWN_MODEL_ID, modelId: OWN_MODEL_ID, effortId: effort === 'high' ? 'high' : 'basic' };
}

export function normalizeModelSelection(value: unknown, fallback: ModelSelection | null = null): ModelSelection | null {
  if (!isRecord(value)) return fallback;
  const modelId = trimmedText(value['modelId']);
  const effortId = trimmedText(value['effortId']);
  const origin = value['origin'];

  if (origin === OWN_MODEL_ID) return { ...ownModelSelection(effortId), modelId: modelId || OWN_MODEL_ID };
  // This runtime was retired; whoever used it goes on with the own service.
  if (origin === 'hermes') return fallback ?? ownModelSelection();
  if (!isRuntime(origin)) return fallback;
  return {
    origin,
    modelId,
    effortId: effortId || (origin === 'custom' ? 'default' : ''),
    ...serviceTierOf(value['serviceTierId']),
  };
}

function serviceTierOf(value: unknown): Pick<ModelSelection, 'serviceTierId'> {
  if (value === null) return { serviceTierId: null };
  return typeof value === 'string' ? { serviceTierId: value.trim() || null } : {};
}

function isRuntime(id: unknown): id is Runtime {
  return RUNTIMES.some((runtime) => runtime === id);
}

/** True also for a retired runtime, whose conversations still exist. */
export function isAssistantRuntimeEngine(id: unknown): boolean {
  return id === 'hermes' || isRuntime(id);
}

export function isUsableModelSelection(selection: ModelSelection | null | undefined): boolean {
  if (!selection) return false;
  const { origin, modelId, effortId } = selection;
  if (origin === OWN_MODEL_ID) return modelId === OWN_MODEL_ID && (effortId === 'basic' || effortId === 'high');
  return modelId.trim() !== '' && effortId.trim() !== '';
}

export function normalizeAssistantEngine(id: unknown, fallback: AssistantEngine = 'normal'): AssistantEngine {
  return oneOf(ENGINES, id, fallback);
}

export function selectionForEngine(engine: AssistantEngine): ModelSelection {
  if (isRuntime(engine)) return { origin: engine, modelId: '', effortId: '' };
  return ownModelSelection(engine === 'deep' ? 'high' : 'basic');
}

export function enginePreferenceForSelection({ origin, effortId }: ModelSelection): AssistantEngine {
  if (origin !== OWN_MODEL_ID) return origin;
  return effortId === 'high' ? 'deep' : 'normal';
}

interface EngineAndSelection {
  readonly selection: ModelSelection | null;
  readonly enginePreference: AssistantEngine | null;
}

/** A stored selection wins over a stored preference, and a preference alone becomes its selection. */
export function normalizeEngineAndSelection(stored: {
  readonly selection: unknown;
  readonly enginePreference: unknown;
}): EngineAndSelection {
  const selection =
    normalizeModelSelection(stored.selection) ??
    (stored.enginePreference == null ? null : selectionForEngine(normalizeAssistantEngine(stored.enginePreference)));
  return { selection, enginePreference: selection && enginePreferenceForSelection(selection) };
}
