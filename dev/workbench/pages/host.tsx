/** What the app asked of the desktop host since the page was loaded, the latest first. */
import { useEffect, useState } from 'react';
import { host } from '../host';

export default function HostPage() {
  const [, setCount] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setCount(host?.calls.length ?? 0), 500);
    return () => clearInterval(timer);
  }, []);
  return (
    <>
      <h2>Host</h2>
      <p>
        {host ? 'What the app asked of it since this page was loaded.' : 'There is none. Switch it on at the left.'}
      </p>
      <table>
        <tbody>
          {host?.calls
            // Every two seconds.
            .filter(({ member }) => member !== 'readClipboardChange')
            .map(({ member, input }, index) => (
              <tr key={index}>
                <td>{member}</td>
                <td>
                  <code>{JSON.stringify(input, shortBytes)}</code>
                </td>
              </tr>
            ))
            .toReversed()}
        </tbody>
      </table>
    </>
  );
}

/** A recording is sent in thousands of pieces. */
function shortBytes(_: string, part: unknown): unknown {
  return part instanceof Uint8Array ? `${part.length} bytes` : part;
}
