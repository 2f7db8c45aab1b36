/** Texts for people, those of the assistant among them. Its modules take theirs from here, so that they are there. */
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { ASSISTANT_TEXTS } from './assistant-texts';

export { currentUiLocale, t, translateNow } from '@/workspace/translate';

addDictionaryParts(ASSISTANT_TEXTS);
