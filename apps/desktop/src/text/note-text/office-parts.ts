/** Parts of an office file that have no place in its text, such as comments and page headers, as sections below it. */
export interface OfficePart {
  readonly kind: string;
  readonly author?: string;
  readonly text?: string;
  readonly imageDataUri?: string;
}

export function preservedOfficePartsMarkdown(parts: readonly OfficePart[]): string {
  return parts
    .filter(({ text, imageDataUri }) => text || imageDataUri)
    .map(({ kind, author, text = '', imageDataUri }) => {
      const label = LABELS.get(kind) ?? 'Contenido conservado';
      const heading = (author ? `${label}: ${author}` : label).replace(/[\r\n#[\]*_]/g, ' ');
      const image = imageDataUri ? `\n\n![${heading}](${imageDataUri})` : '';
      return `\n\n### ${heading}\n\n${text}${image}`;
    })
    .join('');
}

/** Notes that were imported before have these words, whatever language the app is in. */
const LABELS: ReadonlyMap<string, string> = new Map([
  ['comment', 'Comentario'],
  ['header', 'Encabezado'],
  ['footer', 'Pie de página'],
  ['drawing', 'Ilustración'],
]);
