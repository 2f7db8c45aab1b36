/** Texts for people, those of recordings and of work in a note among them. Who shows any takes them from here, so that they are there. */
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { RECORDING_TEXTS } from './recording-texts';

export { translateNow } from '@/workspace/translate';

addDictionaryParts(RECORDING_TEXTS);
