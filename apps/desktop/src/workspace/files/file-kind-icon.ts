/** The icon of an attached file, by its name or its MIME type. */
import type { IconName } from '@quenvarlis/design-tokens';

export interface FileKindIcon {
  readonly icon: IconName;
  /** Names the colour of the icon. */
  readonly tint: 'pdf' | 'doc' | 'sheet' | 'slide' | 'zip' | 'img' | 'file';
}

export function fileKindIcon(nameOrType: string): FileKindIcon {
  return RULES.find(([pattern]) => pattern.test(nameOrType))?.[1] ?? { icon: 'draft', tint: 'file' };
}

/** The first that matches counts. */
const RULES: readonly (readonly [RegExp, FileKindIcon])[] = [
  [/pdf/i, { icon: 'picture_as_pdf', tint: 'pdf' }],
  // The types of office files all speak of documents.
  [/spreadsheetml|opendocument\.spreadsheet/i, { icon: 'table_view', tint: 'sheet' }],
  [/presentationml|opendocument\.presentation/i, { icon: 'slideshow', tint: 'slide' }],
  [/\.(?:docx?|odt|rtf|pages)$|word|document/i, { icon: 'description', tint: 'doc' }],
  [/\.(?:xlsx?|ods|csv|numbers)$|sheet|excel/i, { icon: 'table_view', tint: 'sheet' }],
  [/\.(?:pptx?|odp|key)$|presentation|powerpoint/i, { icon: 'slideshow', tint: 'slide' }],
  [/\.(?:zip|rar|7z|tar|gz)$/i, { icon: 'folder_zip', tint: 'zip' }],
  [/\.(?:png|jpe?g|gif|webp|svg|bmp|avif)$|image/i, { icon: 'image', tint: 'img' }],
  [/\.(?:txt|md|markdown)$|text\//i, { icon: 'article', tint: 'doc' }],
];
