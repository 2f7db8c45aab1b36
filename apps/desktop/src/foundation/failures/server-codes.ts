/**
 * The words by which the backend and the assistant name what went wrong, and the texts that people read for them. The
 * words come from outside: they are looked up in maps, and one that isn't there simply has no text. Whoever connects to
 * one of the two loads this module.
 */
import { type UnknownRecord, causeChain, fieldsOf, parseRecord } from '@/domain/unknown-value';
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { type TextParams, currentUiLocale, t } from '@/foundation/i18n/translate';
import { registerServerWords } from './person-facing';
import { serverCodeTexts } from './server-code-texts';
import { serverErrorTexts } from './server-error-texts';

addDictionaryParts({ serverCodes: serverCodeTexts });

/** Most codes are their text's key in capitals: "serverError.crmTagTooLong" is the text of CRM_TAG_TOO_LONG. */
export const SERVER_ERROR_KEYS: ReadonlyMap<string, TextKey> = new Map<string, TextKey>([
  ...(Object.keys(serverErrorTexts) as (keyof typeof serverErrorTexts)[]).map((key) => [codeOfKey(key), key] as const),
  ['CRM_FIELD_REQUIRED', 'crm.validation.requiredMissing'],
  ['CRM_VALUE_NOT_IN_CATALOG', 'crm.validation.notInCatalog'],
  ['CRM_STAGE_MISSING', 'crm.local.stageMissing'],
  ['CRM_TARGET_FLOW_MISSING', 'crm.local.targetFlowMissing'],
  ['CRM_FLOW_REQUIRED', 'crm.local.chooseFlow'],
  ['CRM_IMPORT_FLOW_REQUIRED', 'crm.local.importChooseFlow'],
  ['ASSISTANT_INSTRUCTIONS_TOO_LONG', 'assistant.instructions.error.tooLong'],
  ['ASSISTANT_INSTRUCTIONS_LIMIT', 'assistant.instructions.error.limit'],
  ['ASSISTANT_INSTRUCTIONS_TOTAL_LIMIT', 'assistant.instructions.error.totalLimit'],
  ['ASSISTANT_INSTRUCTIONS_KEY_INVALID', 'assistant.instructions.error.keyInvalid'],
  ['FLOW_FOLDER_LOCKED', 'lock.flowFolder'],
  ['FLOW_PROJECT_LOCKED', 'lock.flowProject'],
  ['FLOW_PROJECT_CARD_TASKS_ONLY', 'lock.flowCardTasksOnly'],
  ['FLOW_OWNS_ARCHIVE', 'lock.flowOwnsArchive'],
  ['FEEDBACK_IMAGE_TYPE', 'feedback.modal.imageTypes'],
  ['FEEDBACK_IMAGES_PER_REPORT', 'feedback.modal.imageLimit'],
  ['INVALID_WIDGET_ORDER', 'serverError.widgetOrderInvalid'],
  ['STALE_WIDGET_ORDER', 'serverError.widgetOrderStale'],
  ['AUTOMATION_URGENT_FIELD', 'crm.automation.error.urgentField'],
  ['AUTOMATION_CRITICAL_FIELD', 'crm.automation.error.criticalField'],
]);

function codeOfKey(key: string): string {
  return key
    .slice('serverError.'.length)
    .replace(/[A-Z]/g, (letter) => `_${letter}`)
    .toUpperCase();
}

/** The codes with which the assistant's write receipts and proposals begin a message. */
export const RECEIPT_ERROR_KEYS: ReadonlyMap<string, TextKey> = new Map<string, TextKey>([
  ['unknown_outcome', 'assistant.receipt.unknownOutcome'],
  ['copy_not_verified', 'assistant.receipt.copyNotVerified'],
  ['copy_from_earlier_attempt', 'assistant.receipt.copyFromEarlierAttempt'],
  ['create_rejected', 'assistant.receipt.createRejected'],
  ['originals_not_verified', 'assistant.receipt.originalsNotVerified'],
  ['source_not_loaded', 'assistant.receipt.sourceNotLoaded'],
  ['empty_sources', 'assistant.registry.combineAllEmpty'],
  ['vault_source', 'assistant.registry.combineVault'],
  ['too_few_sources', 'assistant.receipt.tooFewSources'],
  ['duplicate_source', 'assistant.receipt.duplicateSource'],
  ['title_required', 'assistant.receipt.titleRequired'],
  ['too_large', 'assistant.receipt.tooLarge'],
  ['summary_unreadable', 'meeting.autoSummary.unreadable'],
  ['stale_proposal', 'assistant.proposal.staleBody'],
]);

registerServerWords({
  ofReceipt: (technical, language) => receiptCodeMessage(serverCodeFromText(technical) ?? '', language),
  ofError: serverErrorMessage,
});

/** The text of the first payload with a code along the causes; a code that nobody knows ends the search. */
export function serverErrorMessage(failure: unknown, language: string): string | undefined {
  const payload = causeChain(failure)
    .map((link) => fieldsOf(fieldsOf(link)['data']))
    .find(({ code }) => typeof code === 'string' && code !== '');
  return payload && serverCodeMessage(String(payload['code']), payload['params'], language);
}

export function serverCodeMessage(code: string, params: unknown, language: string): string | undefined {
  const key = SERVER_ERROR_KEYS.get(code);
  return key && t(key, language, textParams(params));
}

/** The receipt code that a message starts with, or that it holds as JSON. */
export function serverCodeFromText(text: string): string | undefined {
  const start = /^(?:Error:\s+)?([a-z][a-z_]+):\s/.exec(text.trim())?.[1];
  if (start && RECEIPT_ERROR_KEYS.has(start)) return start;

  const record = parseRecord(text);
  const code = record?.['code'] ?? fieldsOf(record?.['data'])['code'];
  return typeof code === 'string' && RECEIPT_ERROR_KEYS.has(code) ? code : undefined;
}

export function receiptCodeMessage(code: string, language: string = currentUiLocale()): string | undefined {
  const key = RECEIPT_ERROR_KEYS.get(code);
  return key && t(key, language);
}

/**
 * Puts the server's words for each refused row in place of the last messages, which are about these rows in the same
 * order. A row that says nothing more keeps its message.
 */
export function withRowErrorMessages(messages: readonly string[], rowErrors: unknown, language: string): string[] {
  if (!Array.isArray(rowErrors) || rowErrors.length > messages.length) return [...messages];
  const first = messages.length - rowErrors.length;
  return messages.map(
    (message, index) => (index >= first && rowErrorMessage(fieldsOf(rowErrors[index - first]), language)) || message,
  );
}

function rowErrorMessage({ row, code, params, message }: UnknownRecord, language: string): string | undefined {
  const text = typeof code === 'string' ? serverCodeMessage(code, params, language) : message;
  if (typeof text !== 'string' || !text) return undefined;
  const name = (typeof row === 'string' && row.trim()) || t('crm.local.untitledCard', language);
  return `${name}: ${text}`;
}

/** Only texts and numbers can stand in a sentence; the placeholders of anything else stay. */
function textParams(params: unknown): TextParams {
  return Object.fromEntries(
    Object.entries(fieldsOf(params)).filter((entry): entry is [string, string | number] =>
      ['string', 'number'].includes(typeof entry[1]),
    ),
  );
}
