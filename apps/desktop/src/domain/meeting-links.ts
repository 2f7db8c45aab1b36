/**
 * Tells what a link to Zoom, Google Meet, Microsoft Teams or Webex leads to: a call that people join, or the recording of one. Mail
 * programs and search pages wrap links in addresses of their own.
 */

export const MEETING_APP_NAMES = {
  teams: 'Microsoft Teams',
  meet: 'Google Meet',
  zoom: 'Zoom',
  webex: 'Webex',
} as const;

/** "incomplete" doesn't say which meeting is meant; "stored" is a video that a meeting left in the organisation's files. */
type MeetingLinkKind = 'call' | 'incomplete' | 'recording' | 'stored';

export interface MeetingLink {
  readonly app: keyof typeof MEETING_APP_NAMES;
  readonly kind: MeetingLinkKind;
}

/** Null for every other link, and for what is none. */
export function parseMeetingLink(text: string): MeetingLink | null {
  const url = webLink(text);
  const target = url && (webLink(wrappedLink(url)) ?? url);
  const rule = target && RULES.find(({ domains }) => domains.some((domain) => belongsTo(target, domain)));
  const kind = rule && rule.kindOf(target, target.pathname.toLowerCase());
  return kind ? { app: rule.app, kind } : null;
}

function webLink(text: string): URL | null {
  const link = text.trim();
  const absolute = /^[a-z][a-z\d+.-]*:\/\//i.test(link) ? link : `https://${link}`;
  const url = link !== '' && URL.canParse(absolute) ? new URL(absolute) : null;
  return url && /^https?:$/.test(url.protocol) ? url : null;
}

function wrappedLink(url: URL): string {
  if (belongsTo(url, 'safelinks.protection.outlook.com')) return queryValue(url, 'url');
  const isSearchPage = /^(?:www\.)?google\.com$/.test(hostOf(url)) && url.pathname === '/url';
  return isSearchPage ? queryValue(url, 'q') || queryValue(url, 'url') : '';
}

function belongsTo(url: URL, domain: string): boolean {
  return `.${hostOf(url)}`.endsWith(`.${domain}`);
}

function hostOf({ hostname }: URL): string {
  return hostname.replace(/\.$/, '');
}

/** The first that isn't empty, however its name is written. */
function queryValue({ searchParams }: URL, name: string): string {
  const values = [...searchParams].filter(([each, value]) => each.toLowerCase() === name && value !== '');
  return values[0]?.[1] ?? '';
}

interface Rule {
  readonly app: MeetingLink['app'];
  readonly domains: readonly string[];
  /** Gets the path in small letters. */
  readonly kindOf: (url: URL, path: string) => MeetingLinkKind | null;
}

const RULES: readonly Rule[] = [
  { app: 'zoom', domains: ['zoom.us', 'zoom.com', 'zoomgov.com'], kindOf: zoomLinkKind },
  { app: 'meet', domains: ['meet.google.com'], kindOf: meetLinkKind },
  { app: 'meet', domains: ['g.co'], kindOf: (_, path) => (/^\/meet\/./.test(path) ? 'call' : null) },
  {
    app: 'teams',
    domains: ['teams.microsoft.com', 'teams.live.com', 'teams.microsoft.us', 'teams.cloud.microsoft'],
    kindOf: teamsLinkKind,
  },
  { app: 'webex', domains: ['webex.com'], kindOf: webexLinkKind },
  {
    app: 'teams',
    domains: ['web.microsoftstream.com'],
    kindOf: (_, path) => (/^\/video\/./.test(path) ? 'stored' : null),
  },
  {
    app: 'teams',
    domains: ['sharepoint.com'],
    kindOf: (_, path) => (/\/:v:\/|\/_layouts\/15\/stream\.aspx$/.test(path) ? 'stored' : null),
  },
];

/** As a whole part of the path. */
const MEETING_NUMBER = /(?:^|\/)\d{8,12}(?:\/|$)/;

function zoomLinkKind(url: URL, path: string): MeetingLinkKind | null {
  if (/^\/rec\/(?:share|play)\/./.test(path)) return 'recording';
  const [, page, rest = ''] = /^\/(j|w|s|wc|my|join|meeting|webinar\/register)(?:\/(.*))?$/.exec(path) ?? [];
  if (page === undefined) return null;
  const namesMeeting = /^(?:my|meeting|webinar\/register)$/.test(page)
    ? /[^/]/.test(rest)
    : MEETING_NUMBER.test(page === 'join' ? queryValue(url, 'confno') : rest);
  return namesMeeting ? 'call' : 'incomplete';
}

function meetLinkKind(_: URL, path: string): MeetingLinkKind {
  const [page, code] = path.split('/').filter((part) => part !== '');
  const isIncomplete = page === undefined || page === 'landing' || (page === 'lookup' && code === undefined);
  return isIncomplete ? 'incomplete' : 'call';
}

function teamsLinkKind({ pathname, search, hash }: URL, path: string): MeetingLinkKind {
  const text = decoded(pathname + search + hash).toLowerCase();
  if (text.includes('meetup-join')) {
    return /meetup-join\/[^/?#&]*(?:@|%40)thread\./.test(text) ? 'call' : 'incomplete';
  }
  const [isMeeting, id = ''] = /^\/meet(?:\/([^/]*).*)?$/.exec(path) ?? [];
  if (isMeeting !== undefined) return /^\d{0,8}$/.test(id) ? 'incomplete' : 'call';
  const isStartPage = /^\/(?:v2\/?)?$/.test(path) && hash.length < 2;
  return isStartPage ? 'incomplete' : 'call';
}

function webexLinkKind(url: URL, path: string): MeetingLinkKind | null {
  if (/\/recordingservice\/|\/webappng\/sites\/[^/]+\/recording\//.test(path)) return 'recording';
  if (/\/(?:lsr|ldr)\.php$/.test(path)) return queryValue(url, 'rcid') ? 'recording' : null;
  const [isRoom, room = ''] = /^\/(?:meet|join)(?:\/(.*))?$/.exec(path) ?? [];
  if (isRoom !== undefined) return room ? 'call' : 'incomplete';
  if (path.endsWith('/j.php')) return queryValue(url, 'mtid') ? 'call' : 'incomplete';
  return /\/wbxmjs\/joinservice|\/webappng\/sites\/[^/]+\/meeting/.test(path) ? 'call' : null;
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
