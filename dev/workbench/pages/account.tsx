/** Stands in for the sign-in screen, the mail box and the web site: everything by which somebody gets in, and out. */
import { useState } from 'react';
import { useAuthStore } from '@/foundation/account/auth-store';
import { markBrowserSignIn } from '@/foundation/account/browser-sign-in';
import { receiveAppLink } from '@/foundation/account/wiring';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { Button } from '@/ui/Button';
import { handoffLink } from '../person';
import { StateTable } from '../StateTable';

/**
 * The sections pass nothing to each other. What they share is the auth store, so a sign-in by
 * password, mail or link shows up in the buttons and in the table at the end alike.
 */
export default function AccountPage() {
  return (
    <>
      <h2>Account</h2>
      <p>
        {backendDeploymentUrl()
          ? 'Signs in at the cloud that was started with this workbench. It forgets everybody when it stops.'
          : 'No address of a cloud is set, so nobody can sign in. “npm run dev” starts one.'}
      </p>
      <PasswordSignIn />
      <h3>Mails</h3>
      <Mails />
      <h3>In the browser</h3>
      <p>A link counts once, and for two hours after it was asked for. A pasted one needs no request.</p>
      <BrowserSignIn />
      <h3>What the store says</h3>
      <StoreState />
    </>
  );
}

/**
 * The results of the calls are not read here; the outcome comes back through the store. A user, or
 * a call that is loading, turns off signing in and up, and signing out needs a user. The typed
 * fields are local and go when the page is left.
 */
function PasswordSignIn() {
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const { user, loading, signIn, signUp, signOut } = useAuthStore();
  return (
    <>
      <div className="fields">
        <label>
          E-mail
          <input type="email" value={email} onChange={({ target }) => setEmail(target.value)} />
        </label>
        <label>
          Password
          <input type="password" value={password} onChange={({ target }) => setPassword(target.value)} />
        </label>
      </div>
      <div className="buttons" style={{ marginBlockStart: 16 }}>
        <Button size="sm" disabled={!!user || loading} onClick={() => void signIn(email, password)}>
          Sign in
        </Button>
        <Button variant="outline" size="sm" disabled={!!user || loading} onClick={() => void signUp(email, password)}>
          Sign up
        </Button>
        <Button variant="outline" size="sm" disabled={!user} onClick={() => void signOut()}>
          Sign out
        </Button>
      </div>
    </>
  );
}

/**
 * One entry of the answer to /control/mails. The link doubles as the key of its table row, so it
 * has to differ from mail to mail.
 */
interface Mail {
  readonly to: string;
  readonly link: string;
}

/**
 * Nothing is fetched until the button is pressed. Each look replaces the whole list, and following
 * a link leaves its row in place, so the same link can be followed a second time.
 */
function Mails() {
  const [mails, setMails] = useState<readonly Mail[]>([]);
  const look = async () => {
    const answer = await fetch(`${backendDeploymentUrl()}/control/mails`);
    // The cast checks nothing at run time, so a change to the shape of the answer has to be made
    // in Mail as well.
    setMails((await answer.json()) as Mail[]);
  };
  return (
    <>
      <Button variant="outline" size="sm" disabled={!backendDeploymentUrl()} onClick={() => void look()}>
        Look for mails
      </Button>
      <table>
        <tbody>
          {mails.map(({ to, link }) => (
            <tr key={link}>
              <td>{to}</td>
              <td>
                <code>{link}</code>
              </td>
              <td>
                <Button variant="outline" size="sm" onClick={() => void receiveAppLink(link)}>
                  Follow
                </Button>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}

/**
 * Opening and pasting hand over the same link and differ in the pasted flag alone, which lets both
 * ways be tried with one link. "Ask for a sign-in" marks the request that an opened link counts
 * on. "Try again" ignores the field and depends on the code that the store still holds.
 */
function BrowserSignIn() {
  const [link, setLink] = useState('');
  const { pendingHandoffCode, retryDesktopHandoff } = useAuthStore();
  // Puts the link into the field and goes no further, so that it can be opened, pasted or changed
  // by hand first.
  const signInAtWebSite = async () => setLink(await handoffLink('ana@example.org'));
  return (
    <>
      <div className="fields" style={{ gridTemplateColumns: '1fr' }}>
        <label>
          Link
          <input value={link} onChange={({ target }) => setLink(target.value)} />
        </label>
      </div>
      <div className="buttons" style={{ marginBlockStart: 16 }}>
        <Button variant="outline" size="sm" onClick={() => markBrowserSignIn()}>
          Ask for a sign-in
        </Button>
        <Button variant="outline" size="sm" disabled={!backendDeploymentUrl()} onClick={() => void signInAtWebSite()}>
          Get Ana’s link
        </Button>
        <Button variant="outline" size="sm" disabled={!link} onClick={() => void receiveAppLink(link)}>
          Open the link
        </Button>
        <Button
          variant="outline"
          size="sm"
          disabled={!link}
          onClick={() => void receiveAppLink(link, { pasted: true })}
        >
          Paste the link
        </Button>
        <Button variant="outline" size="sm" disabled={!pendingHandoffCode} onClick={() => void retryDesktopHandoff()}>
          Try again
        </Button>
      </div>
    </>
  );
}

/** Without the session, because it holds the tokens. */
function StoreState() {
  // Everything but the session goes to the table, including whatever the store gains later.
  // Another member that holds a token must therefore be taken out here by name too.
  const { session: _, ...state } = useAuthStore();
  return <StateTable state={state} />;
}
