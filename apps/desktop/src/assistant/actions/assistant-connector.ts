/**
 * The connector as the assistant uses it. It stays in the account in which it was made, and tells the cloud which texts a turn of
 * the assistant wrote.
 */
import type { BackendCaller } from '@quenvarlis/api-client';
import { type ConnectorDispatch, createInjectedConnectorDispatch } from '@quenvarlis/connector-core';
import { fieldsOf } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { warnEditDuringRestore } from '@/foundation/account/backup-restore';
import { api } from '@/foundation/cloud/api/api';
import {
  backendMutation,
  backendQuery,
  type BackendSession,
  captureBackendMutationSession,
} from '@/foundation/cloud/backend/backend-client';
import { translateNow } from '../translate';

/** The backend for one action, in the account in which that began. */
export interface AccountBackend extends BackendSession {
  readonly isOurs: () => boolean;
  /** Throws once another account has signed in. */
  readonly assertOurs: () => void;
}

/** To be called before the first wait of an action. */
export function captureAccountBackend(): AccountBackend {
  const isOurs = followAccount();
  const assertOurs = () => {
    if (!isOurs()) throw new Error(translateNow('entityAction.accountChanged'));
  };
  const session = captureBackendMutationSession();
  if (session) return { ...session, isOurs, assertOurs };
  // Without a session a call goes to whoever has signed in by then.
  return {
    ownerId: null,
    query: async (...call) => {
      assertOurs();
      return backendQuery(...call);
    },
    mutation: async (...call) => {
      assertOurs();
      return backendMutation(...call);
    },
    isOurs,
    assertOurs,
  };
}

/** The text that a write replaces, by its hash: the cloud refuses where another one stands by now. */
export interface ReplacedText {
  readonly id: string;
  readonly hash: string;
}

export function createAssistantConnector(
  backend: AccountBackend = captureAccountBackend(),
  aiTurnId?: string,
  replaced?: ReplacedText,
): ConnectorDispatch {
  const warned = withRestoreEditWarning(backend, backend.ownerId ?? undefined);
  const guarded = replaced ? withReplacedText(warned, replaced) : warned;
  const caller = aiTurnId ? withAssistantWriteOrigin(guarded, aiTurnId) : guarded;
  /** The REST API goes with whoever is signed in. */
  const ours = <Family extends object>(family: Family): Family =>
    new Proxy(family, {
      get(target, name, receiver) {
        backend.assertOurs();
        return Reflect.get(target, name, receiver) as unknown;
      },
    });
  return createInjectedConnectorDispatch({
    caller,
    api: {
      dictate: ours(api.dictate),
      live: ours(api.live),
      transcribe: ours(api.transcribe),
      connectorTranscribe: ours(api.connectorTranscribe),
      tts: ours(api.tts),
      translate: ours(api.translate),
      aiEdit: ours(api.aiEdit),
      grammar: ours(api.grammar),
      usage: ours(api.usage),
      documentsProvider: ours(api.documents),
      reader: ours(api.reader),
    },
  });
}

/** Says of each text that it writes into a note which turn wrote it. */
function withAssistantWriteOrigin(caller: BackendCaller, aiTurnId: string): BackendCaller {
  return withNoteTexts(caller, () => ({ contentOrigin: 'ai', aiTurnId }));
}

function withReplacedText(caller: BackendCaller, { id, hash }: ReplacedText): BackendCaller {
  // Each text that is replaced stays as a version, also when one turn writes twice.
  const expected = { expectedContentHash: hash, saveSessionId: `assistant:${hash}` };
  return withNoteTexts(caller, (edit) => (edit['id'] === id ? { ...expected, ...edit } : {}));
}

function withNoteTexts(
  { query, mutation }: BackendCaller,
  added: (edit: Readonly<Record<string, unknown>>) => object,
): BackendCaller {
  return {
    query,
    mutation(name, args) {
      const edit = fieldsOf(args);
      const isText = name === 'documents:update' && edit['content'] !== undefined;
      return mutation(name, isText ? { ...args, ...added(edit) } : args);
    },
  };
}

function withRestoreEditWarning({ query, mutation }: BackendCaller, ownerId?: string): BackendCaller {
  return {
    query,
    async mutation(name, args) {
      if (name === 'documents:update') warnEditDuringRestore(ownerId);
      return mutation(name, args);
    },
  };
}
