/**
 * What tools reach beside the backend: the families of the REST API, as far as a host hands them over. The tools of a family
 * that is missing say so when they are called; all others work.
 */
import type { DocumentsAdapter } from '../notes/documents-adapter';
import type { HistoryAdapter } from '../notes/history-adapter';
import { ToolRefusal } from '../results/tool-refusal';

/** What the server answers is of unknown shape. */
type Answer = Promise<unknown>;

/**
 * Every family is present for the tools, whether the host has it or not: createApiProviders fills
 * the gaps. Answers are typed as unknown, so a tool has to check a field before it relies on it.
 */
export interface ApiProviders {
  readonly dictate: {
    send(request: { audio: Blob; language?: string | undefined; prompt?: string | undefined }): Answer;
  };
  readonly live: { sendChunk(chunk: { audio: Blob; translate_to?: string | undefined }): Answer };
  readonly transcribe: { getJob(jobId: string): Answer; getResult(jobId: string): Answer };
  /**
   * The jobs whose ids begin with "ct_"; voice-tools sends all other ids to transcribe.
   */
  readonly connectorTranscribe: {
    start(body: object): Answer;
    uploadLink(body: object): Answer;
    status(jobId: string): Answer;
    result(jobId: string): Answer;
  };
  readonly tts: { synthesize(body: Speech): Answer; voices(): Answer };
  readonly translate: { translate(body: object): Answer };
  readonly aiEdit: { edit(body: object): Answer };
  readonly grammar: { check(body: object): Answer };
  readonly documentsProvider: { suggestEditorialPass(body: object): Answer; convert(request: Conversion): Answer };
  readonly reader: { importUrl(body: object): Answer };
  readonly usage: { get(): Answer };
  readonly documents: DocumentsAdapter;
  readonly history: HistoryAdapter;
}

export interface Speech {
  readonly text: string;
  readonly voice?: string | undefined;
  readonly language?: string | undefined;
  readonly request_id?: string;
}

/**
 * The same document is sent with "estimate" first and, where OCR is needed and wanted, again with
 * "commit". The file comes either as bytes or by its storageId, and import-tools gives a requestId
 * only to the commit.
 */
export interface Conversion {
  readonly mode: 'estimate' | 'commit';
  readonly file?: Blob | undefined;
  readonly filename?: string | undefined;
  readonly storageId?: string | undefined;
  readonly contentType?: string | undefined;
  readonly forceOcr?: boolean | undefined;
  readonly languageHint?: string | undefined;
  readonly maxOcrPages?: number | undefined;
  readonly requestId?: string | undefined;
}

export function createApiProviders(
  api: Partial<ApiProviders>,
  documents: DocumentsAdapter,
  history: HistoryAdapter,
): ApiProviders {
  // Each family is filled in by itself, so a host may hand over just some. For documents and
  // history the host's own goes first, and the adapters passed in take the place of a refusal.
  return {
    dictate: api.dictate ?? missing('dictate'),
    live: api.live ?? missing('live'),
    transcribe: api.transcribe ?? missing('transcribe'),
    connectorTranscribe: api.connectorTranscribe ?? missing('connectorTranscribe'),
    tts: api.tts ?? missing('tts'),
    translate: api.translate ?? missing('translate'),
    aiEdit: api.aiEdit ?? missing('aiEdit'),
    grammar: api.grammar ?? missing('grammar'),
    documentsProvider: api.documentsProvider ?? missing('documentsProvider'),
    reader: api.reader ?? missing('reader'),
    usage: api.usage ?? missing('usage'),
    documents: api.documents ?? documents,
    history: api.history ?? history,
  };
}

/** Any method of it refuses. */
function missing<Name extends keyof ApiProviders>(name: Name): ApiProviders[Name] {
  // The refusal comes when a method is called, not when the family is taken from the services. A
  // tool that takes two families, as those for transcription jobs do, thus still works with the
  // one that is there. It is a rejected promise, as from a real method that fails.
  const refuse = () => Promise.reject(new ToolRefusal(`${name} is not available on this assistant connection.`));
  return new Proxy({}, { get: () => refuse }) as ApiProviders[Name];
}
