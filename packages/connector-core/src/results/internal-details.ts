/**
 * Keeps what only concerns the servers from those who read a tool's answer. They get a reference instead, under which the
 * log has the rest.
 */
import { redactActivityText } from '../activity-text';

const INTERNAL = new RegExp(
  [
    /https?:\/\//,
    /\.internal\b/,
    /bridge_?token|\buser_?id\b|\bbearer\s+\S/,
    /\b(?:object|validator):|ArgumentValidationError|\[Request ID:|\bconvex\b/,
    /openai|anthropic|openrouter|deepgram|soniox|groq|elevenlabs|assemblyai|gladia|speechmatics/,
    /google cloud|gemini|yt-?dlp|ffmpeg|postgres|stripe|traceback/,
    /\bat [\w.$<>]+ \([^()]*:\d+(?::\d+)?\)/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'i',
);
/** The name of a setting that holds a secret: SOUND_API_KEY. */
const SECRET_SETTING = /\b[A-Z][A-Z\d]*(?:_[A-Z\d]+)*_(?:KEY|TOKEN|SECRET|FILE|PASSWORD)\b/;

export function leaksInternalDetail(text: string): boolean {
  return INTERNAL.test(text) || SECRET_SETTING.test(text) || serverHosts().some((host) => text.includes(host));
}

/** Those of the build settings. Outside of a build there are none. */
function serverHosts(): string[] {
  const settings = import.meta.env ?? {};
  const names = ['API_URL', 'ACCOUNT_API_URL', 'BACKEND_URL', 'CONVEX_URL', 'BACKEND_HTTP_URL'];
  return names.flatMap((name) => URL.parse(String(settings[`VITE_${name}`]))?.hostname || []);
}

const LONGEST_DETAIL = 2_000;

export const REFUSED_WITHOUT_REASON =
  'Quenvarlis refused this request without saying why, and nothing was changed. Do not repeat the same call: the item may not exist anymore, may be in Trash or may belong to another place, so read the current state first (search or list again, or open the item), then tell the user what you found.';
const REJECTED_VALUE =
  "Quenvarlis rejected a value in this request, and nothing was changed. Check that each ID comes from the tool that lists that kind of item (a note ID for a note, a task ID for a task) and that each field matches the tool's description, then call again with the corrected values.";

/** The text to show in place of this one. */
export function redactConnectorError(text: string): string {
  const reason = text.includes('ArgumentValidationError') ? REJECTED_VALUE : REFUSED_WITHOUT_REASON;
  return `${reason} ${supportReference(text)}`;
}

/** Puts a server's text into the log, without its secrets, and says under which reference it is found there. */
export function supportReference(text: string): string {
  const bytes = Array.from(crypto.getRandomValues(new Uint8Array(6)));
  const ref = bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('');
  const detail = redactActivityText(text, LONGEST_DETAIL);
  console.error(JSON.stringify({ event: 'connector.error.redacted', ref, detail }));
  return `If it keeps failing, the person can share reference ${ref} with Quenvarlis support.`;
}
