/**
 * Signing in through the browser: the web site hands the app a link with a code, the code is exchanged for tokens, and
 * the page starts anew with them. Only a link that the person asked for or pasted counts, so that nobody is signed in to
 * an account that somebody else chose.
 */
import { parseRecord } from '@/domain/unknown-value';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { abortableDelay } from '@/foundation/failures/abort';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { isNetworkFailure, personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { SIGN_IN_NOT_CONFIGURED } from '@/foundation/failures/sign-in-messages';
import { plainText } from '@/foundation/failures/technical-text';
import { translateNow } from '@/foundation/i18n/translate';
import { browserSignInRequested, forgetBrowserSignIn } from './browser-sign-in';
import { codeOfLink } from './links';
import { type AuthUser, emailOf } from './session-record';
import { announceNextAccount } from './sign-in-markers';
import { countSignedOutEvent } from './signed-out-counts';
import { hasStoredSession, storeTokens } from './stored-tokens';

export const HANDOFF_EXPIRED = 'Sign-in code expired';
export const HANDOFF_USED = 'Sign-in code already used';
export const HANDOFF_REPLACED = 'Sign-in code replaced';
export const HANDOFF_UNREQUESTED = 'Sign-in link not requested';

const PROBLEMS = { expired: HANDOFF_EXPIRED, used: HANDOFF_USED, replaced: HANDOFF_REPLACED } as const;
export type HandoffProblem = keyof typeof PROBLEMS;

export interface HandoffState {
  readonly user: AuthUser | null;
  readonly loading: boolean;
  readonly error: string | null;
  /** Kept when the network failed, for another try. */
  readonly pendingHandoffCode: string | null;
  /** Why the code was refused. */
  readonly handoffProblem: HandoffProblem | null;
}

interface LinkOptions {
  /** The person pasted the link into the sign-in screen, so it needs no request before it. */
  readonly pasted?: boolean;
}

export interface HandoffActions {
  readonly handleDesktopAuthCallback: (url: string, options?: LinkOptions) => Promise<void>;
  readonly retryDesktopHandoff: () => Promise<void>;
}

interface Handoff extends HandoffActions {
  /** Takes up the link that came while a session was still being restored. */
  takeWaitingLink(): void;
}

const CONTEXT = 'auth.desktopHandoff';

/** The sign-in store's part for the browser. */
export function desktopHandoff(set: (changes: Partial<HandoffState>) => void, get: () => HandoffState): Handoff {
  let isExchanging = false;
  let waitingLink: (() => Promise<void>) | undefined;

  const fail = (failure: unknown, kind: string, changes: Partial<HandoffState>) => {
    reportError(CONTEXT, failure, { source: kind === 'network' ? 'network' : 'renderer' });
    countSignedOutEvent(`failed_${kind}`);
    set({ loading: false, error: personFacingMessage(failure), pendingHandoffCode: null, ...changes });
  };

  const exchange = async (code: string) => {
    if (isExchanging) return;
    isExchanging = true;
    set({ loading: true, error: null, handoffProblem: null });
    try {
      await storeTokensFor(code);
      forgetBrowserSignIn();
      announceNextAccount();
      countSignedOutEvent('signed_in');
      set({ pendingHandoffCode: null });
      location.reload();
    } catch (failure) {
      const kind = handoffFailureKind(failure);
      const handoffProblem = Object.hasOwn(PROBLEMS, kind) ? (kind as HandoffProblem) : null;
      fail(failure, kind, { pendingHandoffCode: kind === 'network' ? code : null, handoffProblem });
    } finally {
      isExchanging = false;
    }
  };

  const takeLink = async (url: string, options: LinkOptions = {}) => {
    let code: string;
    try {
      code = codeOfLink(url);
    } catch (failure) {
      return fail(failure, 'invalid_link', {});
    }
    const { user, loading } = get();
    if (user) return tellLinkIgnored(user);
    if (loading && hasStoredSession()) {
      waitingLink = () => takeLink(url, options);
      return;
    }
    if (!options.pasted && !browserSignInRequested()) {
      return fail(new Error(HANDOFF_UNREQUESTED), 'not_requested', { handoffProblem: null });
    }
    await exchange(code);
  };

  return {
    handleDesktopAuthCallback: takeLink,
    async retryDesktopHandoff() {
      const code = get().pendingHandoffCode;
      if (code) await exchange(code);
    },
    takeWaitingLink() {
      const take = waitingLink;
      waitingLink = undefined;
      void take?.();
    },
  };
}

function tellLinkIgnored(user: AuthUser): void {
  const email = emailOf(user);
  const message = email
    ? translateNow('auth.linkIgnored.withEmail', { email })
    : translateNow('auth.linkIgnored.generic');
  useNotificationsStore.getState().push({ message, context: 'auth.linkIgnored' }, 'warning');
}

// The exchange

async function storeTokensFor(code: string): Promise<void> {
  const routes = import.meta.env.VITE_BACKEND_HTTP_URL;
  if (!backendDeploymentUrl() || !routes) throw new Error(SIGN_IN_NOT_CONFIGURED);
  const answer = await postCode(`${routes.replace(/\/$/, '')}/desktop-exchange`, code);
  if (!answer.ok) throw await handoffErrorFromResponse(answer);
  const { jwt, refreshToken } = parseRecord(await answer.text()) ?? {};
  if (typeof jwt !== 'string' || typeof refreshToken !== 'string' || !jwt || !refreshToken) {
    throw new Error('Desktop exchange returned no tokens');
  }
  storeTokens({ token: jwt, refreshToken });
}

const HANDOFF_RETRY_DELAYS_MS = [700, 1_800];

/** Sends the code. Only a request without any answer is repeated: an answer may have used up the code. */
async function postCode(url: string, code: string): Promise<Response> {
  const post = () =>
    fetch(url, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify({ code }) });
  for (const delay of HANDOFF_RETRY_DELAYS_MS) {
    try {
      return await post();
    } catch (failure) {
      if (!isNetworkFailure(failure)) throw failure;
      await abortableDelay(undefined, delay);
    }
  }
  return post();
}

async function handoffErrorFromResponse(answer: Response): Promise<Error> {
  const body = await answer.text().catch(() => '');
  const reason = parseRecord(body)?.['reason'];
  if (typeof reason === 'string' && Object.hasOwn(PROBLEMS, reason))
    return new Error(PROBLEMS[reason as HandoffProblem]);
  return new Error(body || `Desktop exchange failed (${answer.status})`);
}

/** The name under which a failure is counted. */
function handoffFailureKind(failure: unknown): string {
  const message = plainText(failure);
  const problem = Object.entries(PROBLEMS).find(([, text]) => text === message);
  if (problem) return problem[0];
  if (isNetworkFailure(failure)) return 'network';
  if (message.includes('Invalid or expired code')) return 'refused';
  return /Failed to issue tokens|returned no tokens|\(5\d\d\)/.test(message) ? 'server' : 'other';
}
