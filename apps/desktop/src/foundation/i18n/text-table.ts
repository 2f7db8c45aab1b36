/**
 * The form in which a feature writes its texts for people: English and Spanish side by side, under a dotted key whose
 * first word names the feature. A plural form stands under its key, "#" and the plural category.
 */
export type TextTable = Readonly<Record<string, readonly [english: string, spanish: string]>>;
