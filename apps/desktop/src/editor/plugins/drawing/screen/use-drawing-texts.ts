/** The texts of components of the drawing screen. They take theirs from here, so that those of drawings are there. */
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { drawingTexts } from './drawing-texts';

export { type Translate, useT } from '@/foundation/i18n/use-t';

addDictionaryParts({ drawing: drawingTexts });
