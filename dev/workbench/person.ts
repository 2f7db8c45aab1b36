/** Who is signed in on the workbench. No server is asked; everything that follows an account hears of the change. */
import { setAccountSession } from '@/foundation/account/account-session';
import { registerNotificationActions } from '@/foundation/failures/notifications';

const CHOICE = 'workbench.person';

export const PEOPLE = ['Nobody', 'Ana', 'Ben'] as const;

export function chosenPerson(): string {
  return localStorage.getItem(CHOICE) ?? 'Nobody';
}

export async function signInAs(person: string): Promise<void> {
  localStorage.setItem(CHOICE, person);
  const ownerId = person.toLowerCase();
  await setAccountSession(person === 'Nobody' ? null : { ownerId, token: `workbench token of ${ownerId}` });
}

registerNotificationActions((actionId) =>
  actionId === 'sign-in-again' ? { labelKey: 'errors.unauthorized', run: signInAgain } : undefined,
);

async function signInAgain(): Promise<void> {
  const person = chosenPerson();
  await signInAs('Nobody');
  await signInAs(person);
}
