/** Lets things fail, and shows what the person is told and what goes to the log. */
import { ApiError, ApiNetworkError, abortError } from '@quenvarlis/api-client';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { Button } from '@/ui/Button';
import { ActionButton } from '../ActionButton';

const FAILURES: Readonly<Record<string, () => unknown>> = {
  'No network': () => new ApiNetworkError('GET', '/v1/notes', new TypeError('Failed to fetch')),
  'Server busy': () => new ApiError(503, 'Service Unavailable'),
  'Signed out': () => new ApiError(401, 'Unauthorized'),
  'Too large': () => new ApiError(413, 'Payload Too Large'),
  Cancelled: () => abortError(),
  'A secret in the message': () => new Error('Upload refused: Authorization: Bearer abc.def.ghi'),
  'Something unknown': () => ({ odd: true }),
};

export default function FailuresPage() {
  const { items, dismiss, markAllRead, clear } = useNotificationsStore();
  return (
    <>
      <h2>Failures</h2>
      <p>The same failure twice makes one notification. With a desktop host, its log lines stand under “Host”.</p>
      <div className="buttons">
        {Object.entries(FAILURES).map(([name, fail]) => (
          <Button key={name} variant="outline" size="sm" onClick={() => reportError('workbench.failure', fail())}>
            {name}
          </Button>
        ))}
        <Button variant="outline" size="sm" onClick={refuseSession}>
          Session refused
        </Button>
      </div>
      <h3>Notifications and activity</h3>
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={markAllRead}>
          Mark all read
        </Button>
        <Button variant="outline" size="sm" onClick={clear}>
          Clear
        </Button>
      </div>
      <table>
        <tbody>
          {items.map(({ id, timestamp, tone, message, detail, read, channel, actionId }) => (
            <tr key={id}>
              <td>{new Date(timestamp).toLocaleTimeString()}</td>
              <td>{tone}</td>
              <td>{read ? message : <strong>{message}</strong>}</td>
              <td>{detail}</td>
              <td>{channel}</td>
              <td>
                <ActionButton actionId={actionId} />
                <Button variant="outline" size="sm" onClick={() => dismiss(id)}>
                  Dismiss
                </Button>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}

function refuseSession(): void {
  reportError('api.session', new ApiError(401, 'Unauthorized'), { source: 'network', actionId: 'sign-in-again' });
}
