/** The language of the page's texts. */
export const uiLanguage = navigator.language.startsWith('en') ? 'en' : 'es';
