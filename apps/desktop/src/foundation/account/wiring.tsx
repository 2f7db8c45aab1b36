/**
 * Connects the sign-in library with the rest of the app. It runs as a tree of its own, which shows nothing, because the
 * library exists for React alone. Whoever is signed in goes from there into the sign-in store, and from the store to
 * everything that follows an account.
 */
import { ConvexAuthProvider, useAuthActions, useAuthToken, useConvexAuth as useTokens } from '@convex-dev/auth/react';
import { type ConvexReactClient, useConvexAuth } from 'convex/react';
import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { pollBackoffDelay } from '@/domain/backoff';
import { setSessionRefresh } from '@/foundation/cloud/api/session-renewal';
import { backendTokenOwner } from '@/foundation/cloud/backend/backend-token';
import { getLiveBackendClient } from '@/foundation/cloud/backend/live-client';
import { watchBackendQuery } from '@/foundation/cloud/backend/watch-query';
import { abortableDelay } from '@/foundation/failures/abort';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { SIGN_IN_WITHOUT_PROFILE } from '@/foundation/failures/sign-in-messages';
import { type AccountSession, recallAccountSession, setAccountSession } from './account-session';
import { setBackendAuthActions, useAuthStore } from './auth-store';
import { isVerificationLink } from './links';
import { type AuthSession, type BackendUser, createBackendSession, readBackendUser } from './session-record';
import { afterRenewal, forgetTokens, storedToken } from './stored-tokens';

/** For the host, as it starts: restores the session that this device holds, and follows every later change. */
export function startSignIn(): void {
  useAuthStore.subscribe(({ session }, before) => {
    if (session !== before.session) void followSession(session);
  });

  const client = getLiveBackendClient();
  if (!client) {
    void followSession(null);
    void useAuthStore.getState().init();
    return;
  }
  // The token names its owner also without a network, when nobody can confirm it.
  const recalled = accountSessionOf(storedToken());
  if (recalled) recallAccountSession(recalled);
  createRoot(document.createElement('div')).render(<SignInLibrary client={client} />);
}

/** For the host: a link that opened the app, or that the person pasted. */
export function receiveAppLink(url: string, options?: { readonly pasted?: boolean }): Promise<void> {
  const { handleEmailVerificationCallback, handleDesktopAuthCallback } = useAuthStore.getState();
  return isVerificationLink(url) ? handleEmailVerificationCallback(url) : handleDesktopAuthCallback(url, options);
}

function followSession(session: AuthSession | null): Promise<void> {
  return setAccountSession(accountSessionOf(session?.backend_token ?? null));
}

function accountSessionOf(token: string | null): AccountSession | null {
  const ownerId = backendTokenOwner(token);
  return token !== null && ownerId !== null ? { ownerId, token } : null;
}

function SignInLibrary({ client }: { readonly client: ConvexReactClient }) {
  const [starts, setStarts] = useState(0);
  // At once, because the next sign-in may come right after it.
  const startAnew = () => flushSync(() => setStarts(starts + 1));
  return (
    // A "?code=" in the page's address would sign somebody in whom nobody asked.
    <ConvexAuthProvider key={starts} client={client} shouldHandleCode={false}>
      <SignIn startAnew={startAnew} />
    </ConvexAuthProvider>
  );
}

function SignIn({ startAnew }: { readonly startAnew: () => void }) {
  const { signIn, signOut } = useAuthActions();
  const token = useAuthToken();
  const { isLoading, isAuthenticated } = useConvexAuth();
  const { fetchAccessToken } = useTokens();
  useEffect(() => {
    setSessionRefresh(() => fetchAccessToken({ forceRefreshToken: true }));
  }, [fetchAccessToken]);
  /** True while the library's session counts for nothing: it only proves an address, or is about to end. */
  const [isPassing, setIsPassing] = useState(false);

  useEffect(() => {
    setBackendAuthActions({
      async signIn(provider, params) {
        setIsPassing(params['flow'] !== 'signIn');
        let signingIn = false;
        try {
          ({ signingIn } = await signIn(provider, params));
          return { signingIn };
        } finally {
          if (!signingIn) setIsPassing(false);
        }
      },
      async signOut() {
        setIsPassing(true);
        let isAnswered = false;
        const ending = afterRenewal(async () => {
          isAnswered = await endsInTime(signOut());
        });
        await endsInTime(ending);
        if (isAnswered) return setIsPassing(false);
        forgetTokens();
        startAnew();
      },
    });
  }, [signIn, signOut, startAnew]);

  const isNobody = !isLoading && !isAuthenticated && !isPassing;
  useEffect(() => {
    if (!isNobody) return;
    const { setSession, setLoading } = useAuthStore.getState();
    setSession(null);
    void followSession(null);
    setLoading(false);
  }, [isNobody]);

  if (!isAuthenticated || isPassing || token === null) return null;
  return <SignedIn key={backendTokenOwner(token)} token={token} />;
}

/** Without a network the library would keep the person signed in until there is one. */
const SIGN_OUT_WAIT_MS = 5_000;

function endsInTime(step: Promise<void>): Promise<boolean> {
  const isLate = abortableDelay(undefined, SIGN_OUT_WAIT_MS).then(() => false);
  return Promise.race([step.then(() => true), isLate]);
}

/** The backend has confirmed the token; its record of the person makes the session whole. */
function SignedIn({ token }: { readonly token: string }) {
  const [person, setPerson] = useState<BackendUser | null>(null);

  useEffect(() => {
    const fail = (failure: unknown) => {
      logErrorOnly('auth.profile', failure);
      const { setError, setLoading } = useAuthStore.getState();
      setError(personFacingMessage(failure));
      setLoading(false);
    };
    const show = (row: unknown) => {
      clearTimeout(timer);
      const found = readBackendUser(row);
      setPerson(found);
      if (!found) fail(new Error(SIGN_IN_WITHOUT_PROFILE));
    };
    // A failed answer stays until something changes, and nothing does before somebody is signed in.
    let tries = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let end = (): void => undefined;
    const ask = () => {
      end();
      end = watchBackendQuery('users:current', {}, show, (failure) => {
        fail(failure);
        tries += 1;
        clearTimeout(timer);
        timer = setTimeout(ask, pollBackoffDelay(tries));
      });
    };
    ask();
    return () => {
      clearTimeout(timer);
      end();
    };
  }, []);

  useEffect(() => {
    // Another window may have signed in somebody else, whom this one's line doesn't know yet.
    if (person?.id !== backendTokenOwner(token)) return;
    const { setSession, setLoading } = useAuthStore.getState();
    setSession(createBackendSession(person, token));
    setLoading(false);
  }, [person, token]);
  return null;
}
