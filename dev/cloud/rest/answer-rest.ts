/** Finds the route of a REST call, and lets only signed-in people through. */
import type { Cloud } from '../cloud';
import { bearerToken } from '../web-http';
import { assistant } from './assistant/assistant';
import { connectorTranscribe } from './connector-transcribe';
import { dictation } from './dictation';
import { documents } from './documents';
import { refuse, type RestFamily } from './family';
import { language } from './language';
import { ocr } from './ocr';
import { reader } from './reader';
import { speakers } from './speakers';
import { speech } from './speech';
import { transcribe } from './transcribe';
import { usage } from './usage';
import { webSearch } from './web-search';

/** A new family is a module beside this one, and its name here. */
const FAMILIES: readonly RestFamily[] = [
  assistant,
  connectorTranscribe,
  dictation,
  documents,
  language,
  ocr,
  reader,
  speakers,
  speech,
  transcribe,
  usage,
  webSearch,
];

/**
 * The table is built once, when the module loads. A key such as "POST /v1/assistant/chat" holds
 * the method and the path, split at the space between them.
 */
const ROUTES = FAMILIES.flatMap((family) =>
  Object.entries(family).map(([route, answer]) => {
    const [method = '', path = ''] = route.split(' ');
    // A part like ":id" becomes a named group that matches one segment: "/things/:id" turns into
    // "^/things/(?<id>[^/]+)$", which takes "/things/7" but not "/things/7/more".
    return { method, pattern: new RegExp(`^${path.replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`), answer };
  }),
);

/**
 * The order decides what a caller learns: an unknown path gets 404 and a wrong method 405, both
 * before the token is looked at. A family's answer runs only with an account.
 */
export async function answerRest(cloud: Cloud, request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  // The path is matched without the method, so that a known path with another method can be told
  // apart from an unknown one.
  const found = ROUTES.filter(({ pattern }) => pattern.test(pathname));
  if (found.length === 0) return Response.json({ detail: 'Not Found' }, { status: 404 });
  const route = found.find(({ method }) => method === request.method);
  if (!route) return Response.json({ detail: 'Method Not Allowed' }, { status: 405 });

  const account = await cloud.accounts.byToken(bearerToken(request));
  if (!account) return refuse(401, 'unauthenticated', 'Sign in first.');
  const named = Object.entries(route.pattern.exec(pathname)?.groups ?? {});
  // Values are decoded only after the match, so an encoded slash (%2F) stays inside its segment.
  const params = Object.fromEntries(named.map(([name, value]) => [name, decodeURIComponent(value)]));
  return route.answer({ request, params, account, cloud });
}
