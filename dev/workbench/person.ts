/**
 * Signs in on the workbench without a password: the cloud's stand-in hands over anybody, as the web site does for people
 * who signed in there. Without a cloud nobody can be signed in.
 */
import { useAuthStore } from '@/foundation/account/auth-store';
import { receiveAppLink } from '@/foundation/account/wiring';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { registerNotificationActions } from '@/foundation/failures/notifications';

export const PEOPLE: Readonly<Record<string, string | undefined>> = {
  Nobody: undefined,
  Ana: 'ana@example.org',
  Ben: 'ben@example.org',
};

/** The page starts anew with the next account, as after every sign-in in the browser. */
export async function signInAs(email: string | undefined): Promise<void> {
  const { user, signOut } = useAuthStore.getState();
  if (user) await signOut();
  // The address names what was open, and nobody else can open that.
  const [page, ...place] = location.hash.split('/');
  if (user && user.email !== email && page && place.length > 0) location.replace(page);
  if (email) await receiveAppLink(await handoffLink(email), { pasted: true });
}

const GREETED_BY = 'workbench.greetedBy';

/** Once in each cloud, whoever is said to sit here. Afterwards the person may choose to be nobody. */
export async function greetPerson(): Promise<void> {
  const { VITE_PERSON: email, VITE_BACKEND_URL: cloud } = import.meta.env;
  if (!email || localStorage.getItem(GREETED_BY) === cloud) return;
  localStorage.setItem(GREETED_BY, cloud);
  await signInAs(email);
}

/** The link with which the web site would open the app. */
export async function handoffLink(email: string): Promise<string> {
  const answer = await fetch(`${backendDeploymentUrl()}/control/handoff`, { method: 'POST', body: email });
  return `quenvarlis://auth/callback?code=${await answer.text()}`;
}

registerNotificationActions((actionId) =>
  actionId === 'sign-in-again'
    ? { labelKey: 'errors.unauthorized', run: () => signInAs(useAuthStore.getState().user?.email) }
    : undefined,
);
