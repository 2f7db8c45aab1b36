/** Texts for people, those of the guide among them. Its modules take theirs from here, so that they are there. */
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { guideTexts } from './guide-texts';

export { translateNow } from '@/workspace/translate';

addDictionaryParts({ guide: guideTexts });
