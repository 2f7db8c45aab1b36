/** The texts of the editor's bar and lists. Their components take them from here, so that they are there. */
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { menuTexts } from './menu-texts';

export { type Translate, useT } from '@/foundation/i18n/use-t';

addDictionaryParts({ menus: menuTexts });
