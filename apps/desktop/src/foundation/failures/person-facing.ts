/**
 * Turns anything that was thrown into words for a person, in their language, with the technical line kept apart for
 * logs. The rules stand in order and the first that matches wins: what the server says in codes counts for more than a
 * status, and a status for more than the wording.
 */
import { type ApiError, ApiNetworkError } from '@quenvarlis/api-client';
import { causeChain, fieldsOf } from '@/domain/unknown-value';
import { BackendUnavailableError } from '@/foundation/cloud/backend/inactivity-fetch';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { currentUiLocale, t } from '@/foundation/i18n/translate';
import { isCancellation, isCancellationText } from './abort';
import {
  apiDetail,
  apiErrorOf,
  cleanText,
  describeError,
  plainText,
  redactSecrets,
  redactTechnical,
} from './technical-text';
import { MEDIA_MESSAGE_KEYS, WORDING_RULES, knownMessageKey } from './wording';

/** For code whose message is already fit to show: it reaches the person unchanged. */
export class PersonFacingError extends Error {
  override readonly name: string = 'PersonFacingError';

  constructor(
    message: string,
    readonly code = 'GENERIC',
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

export interface PersonFacingFailure {
  readonly code: string;
  readonly message: string;
  readonly technical: string;
  readonly cancelled: boolean;
  /** Names an action that the notification can offer. */
  readonly actionId?: string;
}

export function toPersonFacingError(failure: unknown, language: string = currentUiLocale()): PersonFacingFailure {
  if (failure instanceof PersonFacingError) {
    return { code: failure.code, message: failure.message, technical: failure.message, cancelled: false };
  }
  const technical = describeError(failure);
  const verdict = byKind(failure, technical, language) ?? byWording(failure, technical, language);
  return { ...verdict, technical, cancelled: verdict.code === 'CANCELLED' };
}

export function personFacingMessage(failure: unknown, language?: string): string {
  return toPersonFacingError(failure, language).message;
}

/** What the backend and the assistant say in codes, in words for people. */
interface ServerWords {
  ofReceipt(technical: string, language: string): string | undefined;
  ofError(failure: unknown, language: string): string | undefined;
}

let serverWords: ServerWords | undefined;

/** For `server-codes.ts`, which is there as soon as anything can hear from one of the two. */
export function registerServerWords(words: ServerWords): void {
  serverWords = words;
}

interface Verdict {
  readonly code: string;
  readonly message: string;
}

function byKind(failure: unknown, technical: string, language: string): Verdict | undefined {
  const say = (code: string, key: TextKey): Verdict => ({ code, message: t(key, language) });
  const refused = apiErrorOf(failure);

  if (technical.includes('assistant_no_progress:')) return say('GENERIC', 'errors.assistantNoProgress');
  const quota = audioQuotaMessage(failure, refused);
  if (quota) return { code: 'AUDIO_QUOTA', message: quota };
  if (isCancellation(failure)) return say('CANCELLED', 'errors.cancelled');

  const receipt = serverWords?.ofReceipt(technical, language);
  if (receipt) return { code: 'GENERIC', message: receipt };
  switch (refused?.code ?? '') {
    case 'assistant_request_rejected':
      return say('GENERIC', 'errors.assistantRequestRejected');
    case 'assistant_unavailable':
    case 'ASSISTANT_UPSTREAM_ACCOUNT':
      return say('SERVER', 'errors.assistantUnavailable');
    case 'ASSISTANT_TASK_WAIT_TIMEOUT':
      return say('GENERIC', 'assistant.cost.waitTimeout');
  }
  const serverText = serverWords?.ofError(failure, language);
  if (serverText) return { code: 'GENERIC', message: serverText };

  if (isNetworkFailure(failure)) return say('NETWORK', 'errors.network');
  if (refused && isInPersonsLanguage(refused.body) && apiDetail(refused)) {
    return { code: codeOfStatus(refused.status), message: apiDetail(refused) };
  }
  return undefined;
}

function byWording(failure: unknown, technical: string, language: string): Verdict {
  const say = (code: string, key: TextKey): Verdict => ({ code, message: t(key, language) });
  const words = cleanText(technical);

  const media = MEDIA_MESSAGE_KEYS.find((key) => [language, 'en', 'es'].some((locale) => t(key, locale) === words));
  if (media) return say('INVALID_FILE', media);
  if (isCancellationText(words)) return say('CANCELLED', 'errors.cancelled');
  const known = knownMessageKey(words);
  if (known) return say('AUTH', known);

  const rule = WORDING_RULES.find((candidate) => candidate.words.some((pattern) => pattern.test(words)));
  if (rule) return say(rule.code, rule.key);
  // Whatever stands before the backend answers in words of its own, or in none.
  if (failure instanceof BackendUnavailableError) return say('SERVER', 'errors.server');
  if (words.length > LONGEST_PLAIN_SENTENCE || apiErrorOf(failure)) return say('GENERIC', 'errors.genericRetry');
  return { code: 'GENERIC', message: redactSecrets(words) };
}

const LONGEST_PLAIN_SENTENCE = 140;

/** The server names the used-up allowance itself, in words fit to show. */
function audioQuotaMessage(failure: unknown, refused: ApiError | undefined): string | undefined {
  if (refused?.code.toUpperCase() === 'AUDIO_QUOTA_REACHED') return apiDetail(refused);
  return typeof failure === 'string' ? /^(.*\S)\s+\(AUDIO_QUOTA(?::.*)?\)$/s.exec(failure)?.[1]?.trim() : undefined;
}

function isInPersonsLanguage(body: unknown): boolean {
  return typeof fieldsOf(fieldsOf(body)['error'])['locale'] === 'string';
}

function codeOfStatus(status: number): string {
  if (status === 401) return 'UNAUTHORIZED';
  if (status === 403) return 'FORBIDDEN';
  if (status === 429) return 'RATE_LIMIT';
  return status >= 500 ? 'SERVER' : 'GENERIC';
}

/** Whether no answer came, by the client's own error or the words of a browser or a host. */
export function isNetworkFailure(failure: unknown): boolean {
  const text = plainText(failure);
  return hasNetworkError(failure) || NO_ANSWER.some((words) => words.test(text));
}

const NO_ANSWER = [
  /Failed to fetch|Network request failed/i,
  /NetworkError when attempting to fetch/i,
  /^network error$/i,
  /^Load failed$/,
  /ERR_CONNECTION|ECONNREFUSED/i,
  // A page came in place of JSON, such as the login of a hotel.
  /Un(?:expected|recognized) token '?</,
];

function hasNetworkError(failure: unknown): boolean {
  return causeChain(failure).some((link) => link instanceof ApiNetworkError);
}

/** Whether the same request may well succeed a little later. A server that names a reason has decided. */
export function isTransientFailure(failure: unknown): boolean {
  if (isCancellation(failure)) return false;
  if (hasNetworkError(failure)) return true;
  const refused = apiErrorOf(failure);
  if (!refused) return false;
  if (refused.status === 409) return refused.code === 'PROVIDER_OPERATION_PENDING';
  return isBusyAnswer(refused);
}

/** The server, or what stands before it, could not answer just now. */
export function isBusyAnswer({ status, code }: ApiError): boolean {
  return [408, 502, 503, 504].includes(status) && code === '';
}

/** One line for an error list or a process log: what the person reads, and in brackets the code and the technical side. */
export function errorSummaryLine(failure: unknown, message?: string, code?: string): string {
  const classified = toPersonFacingError(failure);
  const headline = (message || classified.message).trim();
  const detail = shorten(redactTechnical(cleanText(classified.technical)).replace(PROVIDERS, 'service'));
  const shown = detail && detail !== headline ? `: ${detail}` : '';
  return `${headline} (${code || classified.code}${shown})`;
}

const PROVIDERS =
  /\b(?:open\s?ai|chatgpt|deepgram|assembly\s?ai|groq|openrouter|anthropic|claude|gemini|elevenlabs|soniox|stripe|convex)\b/gi;

function shorten(text: string): string {
  return text.length > 280 ? `${text.slice(0, 280)}…` : text;
}
