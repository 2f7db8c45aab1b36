/**
 * What the words of a failure tell by themselves, once they are cleaned (`cleanText`): single blanks, no tags, no
 * wrappers. A refused request is described with its status in front, so a rule for a status looks for that number.
 */
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { EMAIL_VERIFICATION_NOT_ENABLED, SIGN_IN_NOT_CONFIGURED, SIGN_IN_WITHOUT_PROFILE } from './sign-in-messages';

interface WordingRule {
  readonly code: string;
  readonly key: TextKey;
  readonly words: readonly RegExp[];
}

/** In this order, the first that matches wins. The last one keeps from people what only engineers can read. */
export const WORDING_RULES: readonly WordingRule[] = [
  // The name of the file follows, with whatever words and numbers it has.
  { code: 'INVALID_FILE', key: 'main.media.noAudio', words: [/^transcribe\.notMedia:/] },
  {
    code: 'ASSISTANT_TRUSTED_DIR',
    key: 'errors.assistantTrustedDir',
    words: [/not inside a trusted directory/i, /skip-git-repo-check/i],
  },
  {
    code: 'ASSISTANT_TIMEOUT',
    key: 'errors.assistantTimeout',
    words: [/(?:assistant runtime|codex(?: exec)?|opencode(?: run)?) timed? ?out/i],
  },
  {
    code: 'ASSISTANT_STOP',
    key: 'errors.assistantStop',
    words: [
      /(?:could not|did not|timed out while) start the windows process-tree terminator/i,
      /(?:could not|did not|timed out while) (?:confirm that )?(?:stop|terminat(?:e|ing)|cancellation)/i,
      /windows could not terminate/i,
    ],
  },
  {
    code: 'ASSISTANT_CALL',
    key: 'errors.assistantCall',
    words: [/^The selected runtime (?:returned|mixed|requested|exceeded) /],
  },
  // A model mends these by itself. Told in the same words, all of them are one notification.
  {
    code: 'GENERIC',
    key: 'errors.assistantMistake',
    words: [
      /^Invalid input for \S+:/,
      /^Action not available to the assistant:/,
      /^run_registry_action needs actionId/,
    ],
  },
  { code: 'GENERIC', key: 'errors.assistantReadOnly', words: [/^Read-only access is on\./] },
  {
    code: 'ASSISTANT_AUTH',
    key: 'errors.assistantAuth',
    words: [
      /(?:authentication|authorization|sign[ -]?in|log[ -]?in) (?:is )?(?:required|failed|expired)/i,
      /not authenticated/i,
      /unauthorized/i,
    ],
  },
  // The sign-in library's names for an unknown address and a wrong password. Which of the two it was is nobody's business.
  { code: 'AUTH', key: 'auth.errCredentials', words: [/\bInvalid(?:AccountId|Secret)\b/] },
  { code: 'AUTH', key: 'auth.errExchange', words: [/^Desktop exchange failed \(\d+\)$/] },
  {
    code: 'GENERIC',
    key: 'settings.snapshots.issue.generic',
    words: [/^(?!.*(?:active|authoritative|camera) snapshot).*\bsnapshots?\b/i],
  },
  { code: 'GENERIC', key: 'vault.readOnly', words: [/^vault-read-only$/] },
  { code: 'GENERIC', key: 'errors.gone', words: [/^(?:document|note|folder|task) not found$/i] },
  { code: 'GENERIC', key: 'errors.folderMove', words: [/^Invalid folder move:/] },
  { code: 'GENERIC', key: 'errors.contextTooLong', words: [/^(?=.*\b422\b).*context_exhausted/i] },
  { code: 'UNAUTHORIZED', key: 'errors.unauthorized', words: [/\b401\b/] },
  { code: 'FORBIDDEN', key: 'errors.forbidden', words: [/\b403\b/, /\bforbidden\b/i] },
  { code: 'RATE_LIMIT', key: 'errors.rateLimit', words: [/\b429\b/, /rate ?limit/i] },
  {
    code: 'SERVER',
    key: 'errors.server',
    words: [
      /\b5\d\d\b/,
      /internal server error/i,
      // A hosted backend that was switched off.
      /deployments? (?:have been )?disabled/i,
      /exceeded (?:the )?(?:free )?plan limits/i,
    ],
  },
  {
    code: 'INVALID_FILE',
    key: 'errors.invalidFile',
    words: [
      /no text could be extracted/i,
      /unsupported (?:file|format|type|document)/i,
      /invalid (?:file|format|document|audio)/i,
      /(?:corrupt(?:ed)?|unreadable) (?:file|document)/i,
      /empty (?:file|document|audio)/i,
      /file type not supported/i,
      /\bdocument-[a-z\d-]+-(?:corrupt|invalid)(?::|$)/i,
    ],
  },
  { code: 'TIMEOUT', key: 'errors.timeout', words: [/\btimed? ?out\b/i, /\b(?:ETIMEDOUT|TimeoutError)\b/i] },
  {
    code: 'GENERIC',
    key: 'errors.genericRetry',
    words: [
      /\{ ?"|^\d{3}: |(?:https?|status) ?\d{3}\b|http_status/i,
      /API error|internal error|remote method|assistant-runtimes|payment required/i,
      /failed to fetch|network request failed|ERR_[A-Z_]+|ECONN/i,
      /TypeError|ReferenceError|cannot read propert|(?:undefined|null) is not an object|can't access property/i,
      /\bat [\w.$<>]+ ?\(|\.[cm]?[jt]sx?:\d+/i,
      /\b(?:open\s?ai|anthropic|gemini|deepseek|mistral|deepgram|assembly\s?ai|groq|openrouter|elevenlabs)\b/i,
      /\b(?:soniox|stripe|convex)\b/i,
    ],
  },
];

/** Messages of the sign-in service and of the host's repair of a local setup, word for word. */
const KNOWN_MESSAGE_KEYS: ReadonlyMap<string, TextKey> = new Map<string, TextKey>([
  ['Invalid or expired code', 'auth.errCodeExpired'],
  ['Sign-in code expired', 'auth.errCodeExpiredOnly'],
  ['Sign-in code already used', 'auth.errCodeUsed'],
  ['Sign-in code replaced', 'auth.errCodeReplaced'],
  ['Sign-in link not requested', 'auth.errLinkNotRequested'],
  ['Missing code', 'auth.errCodeInvalid'],
  ['Invalid JSON body', 'auth.errCodeInvalid'],
  ['Failed to issue tokens', 'auth.errExchange'],
  ['Desktop exchange returned no tokens', 'auth.errExchange'],
  ['Desktop sign-in failed', 'auth.errExchange'],
  ['Invalid verification link', 'auth.errVerificationLink'],
  [SIGN_IN_NOT_CONFIGURED, 'auth.errBackendConfig'],
  ['Email verification is not configured', 'auth.errVerificationConfig'],
  [EMAIL_VERIFICATION_NOT_ENABLED, 'auth.errVerificationDeploy'],
  [SIGN_IN_WITHOUT_PROFILE, 'auth.errBackendConfig'],
  ['Finish the current repair before starting another.', 'settings.snapshots.error.busy'],
  ['There is no recoverable local setup to protect.', 'settings.snapshots.error.emptyState'],
  [
    'Local setup could not be copied because a folder tree is unsafe or too large.',
    'settings.snapshots.error.captureWalk',
  ],
  ['The repair could not be completed.', 'settings.snapshots.error.repairFailed'],
  [
    'The previous repair could not be fully undone. You can try repairing again.',
    'settings.snapshots.issue.rollbackIncomplete',
  ],
  ['Choose a destination outside Quenvarlis user data.', 'settings.snapshots.error.destinationInsideUserData'],
  ['This recovery copy could not be verified.', 'settings.snapshots.issue.verificationFailed'],
  [
    'The previous recovery key could not be read. Import the portable key to use those recovery copies.',
    'settings.snapshots.issue.keyring',
  ],
  ['Local setup is damaged.', 'settings.snapshots.issue.corruptWorkspace'],
  ['A verified repair is waiting to finish applying local setup.', 'settings.snapshots.issue.pendingRenderer'],
  ['An interrupted repair was undone before startup.', 'settings.snapshots.issue.rolledBack'],
  ['Snapshot schema is newer than this app supports.', 'settings.snapshots.issue.schema'],
  ['Snapshot was created by a newer Quenvarlis version.', 'settings.snapshots.issue.version'],
  ['Manifest signature is invalid.', 'settings.snapshots.issue.signature'],
  ['Recovery key required.', 'settings.snapshots.issue.recoveryKey'],
]);

export function knownMessageKey(words: string): TextKey | undefined {
  return KNOWN_MESSAGE_KEYS.get(words);
}

/** Media checks raise these texts already translated, perhaps into a language that was chosen before. */
export const MEDIA_MESSAGE_KEYS = [
  'main.media.emptyFile',
  'main.media.durationUnknown',
  'main.media.invalidDuration',
  'main.media.tooLong',
  'main.media.noAudio',
  'main.media.copyTooLarge',
  'main.media.stalled',
  'main.media.prepareFailed',
  'main.media.unreadable',
  'main.media.originalChanged',
  'main.media.noSpace',
  'main.media.noProcessor',
] as const satisfies readonly TextKey[];
