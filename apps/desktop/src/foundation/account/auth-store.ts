/**
 * Who is signed in, and how a sign-in, a sign-up or a confirmation of an address stands. The actions never reject: what
 * went wrong is in `error`, in words for the person. A successful `signIn` ends with `setSession`, which the wiring calls
 * once the backend has confirmed the person; what else follows an account registers with the account session.
 */
import { create } from 'zustand';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { EMAIL_VERIFICATION_NOT_ENABLED, SIGN_IN_NOT_CONFIGURED } from '@/foundation/failures/sign-in-messages';
import { translateNow } from '@/foundation/i18n/translate';
import { switchBackupOwner } from './backup-restore';
import { type HandoffActions, type HandoffState, desktopHandoff } from './desktop-handoff';
import { normalizeEmail, parseVerificationLink, verificationRedirectLink } from './links';
import { type AuthSession, type AuthUser, emailOf } from './session-record';
import { markSignupGuide, takeAccountAnnouncement } from './sign-in-markers';
import { flushSignedOutCounts } from './signed-out-counts';

/** What the store needs of the sign-in library. */
export interface BackendAuthActions {
  /** `signingIn` is false when the flow stopped before the person was signed in. */
  signIn(provider: string, params: Record<string, string>): Promise<{ readonly signingIn: boolean }>;
  signOut(): Promise<void>;
}

interface AuthState extends HandoffState, HandoffActions {
  readonly session: AuthSession | null;
  /** The person has to follow the link that was sent to `signUpEmail`. */
  readonly signUpSuccess: boolean;
  readonly signUpEmail: string | null;
  /** `verifiedEmail` was confirmed; the person can sign in with it. */
  readonly verificationSuccess: boolean;
  readonly verifiedEmail: string | null;

  readonly init: () => Promise<void>;
  readonly signIn: (email: string, password: string) => Promise<void>;
  readonly signUp: (email: string, password: string) => Promise<void>;
  readonly signInWithGoogle: () => Promise<void>;
  readonly signOut: () => Promise<void>;
  readonly handleEmailVerificationCallback: (url: string) => Promise<void>;
  readonly clearSignUpSuccess: () => void;
  readonly clearVerificationSuccess: () => void;
  readonly setLoading: (loading: boolean) => void;
  readonly setError: (error: string | null) => void;
  readonly setSession: (session: AuthSession | null) => void;
}

let installed: BackendAuthActions | undefined;

export function setBackendAuthActions(actions: BackendAuthActions): void {
  installed = actions;
}

const NOBODY = { user: null, session: null, signUpSuccess: false, signUpEmail: null };
const SHORTEST_PASSWORD = 8;

export const useAuthStore = create<AuthState>()((set, get) => {
  const { takeWaitingLink, ...handoffActions } = desktopHandoff(set, get);

  /** One step with the library; what it gives is how the step ended. */
  const attempt = async (step: (library: BackendAuthActions) => Promise<Partial<AuthState>>) => {
    set({ loading: true, error: null });
    try {
      if (!installed) throw new Error(SIGN_IN_NOT_CONFIGURED);
      set(await step(installed));
    } catch (failure) {
      set({ loading: false, error: authErrorText(failure) });
    }
  };
  const refuse = (error: string) => set({ loading: false, error });

  return {
    user: null,
    session: null,
    loading: true,
    error: null,
    signUpSuccess: false,
    signUpEmail: null,
    verificationSuccess: false,
    verifiedEmail: null,
    pendingHandoffCode: null,
    handoffProblem: null,
    ...handoffActions,

    async init() {
      if (!backendDeploymentUrl()) get().setLoading(false);
    },
    async signIn(address, password) {
      if (password.length < SHORTEST_PASSWORD) return refuse(PASSWORD_TOO_SHORT);
      const email = normalizeEmail(address);
      await attempt(async (library) => {
        const { signingIn } = await library.signIn('password', { email, password, flow: 'signIn' });
        if (signingIn) return {};
        return { loading: false, error: 'Email not confirmed', signUpSuccess: true, signUpEmail: email };
      });
    },
    async signUp(address, password) {
      set({ signUpSuccess: false, verificationSuccess: false });
      if (password.length < SHORTEST_PASSWORD) return refuse(PASSWORD_TOO_SHORT);
      const email = normalizeEmail(address);
      await attempt(async (library) => {
        const redirectTo = verificationRedirectLink(email);
        const { signingIn } = await library.signIn('password', { email, password, flow: 'signUp', redirectTo });
        if (!signingIn) return { loading: false, signUpSuccess: true, signUpEmail: email };
        // This deployment lets anybody in under any address.
        await library.signOut().catch(() => undefined);
        return { ...NOBODY, loading: false, error: authErrorText(new Error(EMAIL_VERIFICATION_NOT_ENABLED)) };
      });
    },
    async signInWithGoogle() {
      refuse('Google sign-in is not configured');
    },
    async signOut() {
      set({ loading: true, error: null });
      let error: string | null = null;
      try {
        await switchBackupOwner(null);
        await installed?.signOut();
      } catch (failure) {
        error = authErrorText(failure);
      }
      set({ user: null, session: null, loading: false, error });
    },
    async handleEmailVerificationCallback(url) {
      await attempt(async (library) => {
        const { code, email } = parseVerificationLink(url);
        const { signingIn } = await library.signIn('password', { email, flow: 'email-verification', code });
        if (!signingIn) throw new Error('Invalid or expired code');
        // The link proves the address, not who opened it: the person signs in with the password.
        await library.signOut();
        return { ...NOBODY, loading: false, verificationSuccess: true, verifiedEmail: email };
      });
    },
    clearSignUpSuccess: () => set({ signUpSuccess: false, signUpEmail: null, error: null }),
    clearVerificationSuccess: () => set({ verificationSuccess: false, verifiedEmail: null, error: null }),
    setLoading(loading) {
      set({ loading });
      if (!loading) takeWaitingLink();
    },
    setError: (error) => set({ error }),
    setSession(session) {
      const user = session?.user ?? null;
      set({ user, session });
      if (!user) return;
      markSignupGuide(false);
      if (takeAccountAnnouncement()) announceAccount(user);
      flushSignedOutCounts();
    },
  };
});

/** Said for a sign-in, too. */
const PASSWORD_TOO_SHORT = 'Signup requires a valid password';

function authErrorText(failure: unknown): string {
  logErrorOnly('auth.store', failure);
  return personFacingMessage(failure);
}

function announceAccount(user: AuthUser): void {
  const email = emailOf(user);
  if (!email) return;
  const message = translateNow('auth.signedInAs', { email });
  useNotificationsStore.getState().push({ message, context: 'auth.signedInAs' }, 'success');
}
