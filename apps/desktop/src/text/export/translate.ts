/** Texts for people, those of exported notes among them. Its modules take theirs from here, so that they are there. */
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { exportTexts } from './export-texts';

export { translateNow } from '@/foundation/i18n/translate';

addDictionaryParts({ export: exportTexts });
