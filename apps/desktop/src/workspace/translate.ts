/** Texts for people, those of the workspace among them. Modules of the workspace take theirs from here, so that they are there. */
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { WORKSPACE_TEXTS } from './workspace-texts';

export { currentUiLocale, t, type TextParams, translateAnyKey, translateNow } from '@/foundation/i18n/translate';

addDictionaryParts(WORKSPACE_TEXTS);
