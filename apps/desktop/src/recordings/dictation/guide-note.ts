/** Which note belongs to the guide, so that dictations into it are counted as its own. The guide tells. */
let isNoteOfGuide: (documentId: string) => boolean = () => false;

export function registerGuideNote(isGuideNote: (documentId: string) => boolean): void {
  isNoteOfGuide = isGuideNote;
}

export function dictationSurface(documentId: string | null): 'guide' | 'note' {
  return documentId !== null && isNoteOfGuide(documentId) ? 'guide' : 'note';
}
