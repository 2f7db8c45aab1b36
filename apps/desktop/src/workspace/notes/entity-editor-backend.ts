/** What the editor of a task or a card keeps beside its text, in the form in which notes have it. */
import { fieldsOf, listOf, oneOf, type UnknownRecord } from '@/domain/unknown-value';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import type { ContentOrigin } from './rows/document-row';
import {
  toTranscriptionRecord,
  toTranscriptionRow,
  toTranscriptionUpdate,
  type TranscriptionCreate,
  type TranscriptionPatch,
  type TranscriptionRow,
} from './rows/transcription-row';
import { type DocumentVersionRow, toDocumentVersionRow } from './rows/version-row';

type Module = 'task' | 'lead';

interface VersionCreate {
  readonly title: string;
  readonly content: string;
  readonly origin?: ContentOrigin;
}

const ask = (name: string, args: UnknownRecord) => backendQuery(`entityEditor:${name}`, args);
const call = (name: string, args: UnknownRecord) => backendMutation(`entityEditor:${name}`, args);

export const entityEditorBackend = {
  getAssistantState: async (module: Module, entityId: string) =>
    toAssistantState(await ask('getAssistantState', { module, entityId })),
  upsertAssistantState: async (module: Module, entityId: string, { state_json: state }: { state_json: unknown }) =>
    toAssistantState(await call('upsertAssistantState', { module, entityId, stateJson: state ?? {} })),

  listVersions: async (module: Module, entityId: string) =>
    listOf(await ask('listVersions', { module, entityId })).map((version) => versionOf(entityId, version)),
  createVersion: async (module: Module, entityId: string, { title, content, origin = 'manual' }: VersionCreate) =>
    versionOf(entityId, await call('createVersion', { module, entityId, title, content, origin })),

  /** Those of one section, if it is named. */
  listTranscriptions: async (module: Module, entityId: string, blockId?: string | null) =>
    listOf(await ask('listTranscriptions', { module, entityId, ...(blockId && { blockId }) })).map((entry) =>
      transcriptionOf(entityId, entry),
    ),
  createTranscription: async (module: Module, entityId: string, transcription: TranscriptionCreate) => {
    const entry = await call('createTranscription', { module, entityId, ...toTranscriptionRecord(transcription) });
    return transcriptionOf(entityId, entry);
  },
  async updateTranscription(module: Module, entityId: string, entryId: string, patch: TranscriptionPatch) {
    const args = { module, entityId, entryId, ...toTranscriptionUpdate(patch) };
    return transcriptionOf(entityId, await call('updateTranscription', args));
  },
};

function versionOf(entityId: string, version: unknown): DocumentVersionRow {
  return { ...toDocumentVersionRow(version), document_id: entityId };
}

function transcriptionOf(entityId: string, entry: unknown): TranscriptionRow {
  const row = toTranscriptionRow(entry);
  const source = oneOf(['mic', 'system', 'audio', null], row.source, null);
  return { ...row, document_id: entityId, source, language: row.language || 'auto' };
}

function toAssistantState(answer: unknown): { readonly state_json: unknown; readonly persisted: boolean } {
  const { stateJson, persisted } = fieldsOf(answer);
  return { state_json: stateJson ?? {}, persisted: persisted === true };
}
