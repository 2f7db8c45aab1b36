/** Texts for people, those of the screens that a window joins among them. Its modules take theirs from here, so that they are there. */
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { windowTexts } from './window-texts';

export { translateNow } from '@/workspace/translate';

addDictionaryParts({ window: windowTexts });
