/** Who is signed in. */
import { useAuthStore } from '@/foundation/account/auth-store';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { Radio } from '@/ui/Choice';
import { PEOPLE, signInAs } from './person';

export function PersonSwitch() {
  const email = useAuthStore(({ user }) => user?.email);
  return (
    <fieldset>
      <legend>Signed in</legend>
      {Object.entries(PEOPLE).map(([name, address]) => (
        <Radio
          key={name}
          name="person"
          label={name}
          checked={address === email}
          disabled={!backendDeploymentUrl()}
          onChange={() => void signInAs(address)}
        />
      ))}
    </fieldset>
  );
}
