/** Turns the answer of a refused request into an `ApiError`, whether the server or something on the way wrote it. */
import { readCaptureRefusal } from './capture-refusal';
import { ApiError } from './errors';
import { fieldsOf, parseJson } from './json';

export async function throwWithBody(response: Response): Promise<never> {
  const text = await response.text().catch(() => '');
  const body = parseJson(text);
  const { detail = null, error } = fieldsOf(body);
  const { code } = fieldsOf(error);
  const { headers, status } = response;
  throw new ApiError(
    status,
    body === undefined ? text : typeof detail === 'string' ? detail : JSON.stringify(detail ?? body),
    (typeof code === 'string' && code) || (headers.get('X-Quenvarlis-Error-Code') ?? ''),
    headers.get('X-Quenvarlis-Error-Stage') ?? undefined,
    body,
    readCaptureRefusal(headers, body),
  );
}
