/** What a note says in a file of its own, where links inside the app lead nowhere. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry holds the English text, then the Spanish. The ends of the `export.entityRef`,
 * `export.refType` and `export.provenance` keys are partly put together at run time from an entity
 * type, a reference kind or a source type, so a search for the whole key may miss its use, and a
 * new kind needs an entry here. Both languages must keep the same placeholders: `{alt}` is the
 * picture's description, `{n}` its number counted from 1.
 */
export const exportTexts = {
  'export.entityRef.note': ['Note', 'Nota'],
  'export.entityRef.task': ['Task', 'Tarea'],
  'export.entityRef.lead': ['Card', 'Tarjeta'],
  'export.refType.note': ['Note', 'Nota'],
  'export.refType.folder': ['Folder', 'Carpeta'],
  'export.refType.task-project': ['Project', 'Proyecto'],
  'export.refType.flow': ['Flow', 'Flujo'],
  'export.refType.vault': ['Vault', 'Vault'],
  'export.refType.vault-folder': ['Folder', 'Carpeta'],
  'export.refType.graph-source': ['Graph', 'Grafo'],
  'export.refType.module-view': ['View', 'Vista'],
  'export.refType.bookmark': ['Bookmark', 'Marcador'],

  'export.provenance.transcription': ['Transcription', 'Transcripción'],
  'export.provenance.url': ['Link', 'Enlace'],
  'export.provenance.file': ['File', 'Archivo'],
  'export.provenance.sensitive': ['(sensitive source)', '(fuente sensible)'],

  'export.documentImageNotice': ['Image not included: {alt}', 'Imagen no incluida: {alt}'],
  'export.documentImageNotice.untitled': ['Image not included', 'Imagen no incluida'],
  'noteExport.imagesTooLarge': [
    'The images are too large together for one file.',
    'Las imágenes son demasiado grandes en conjunto para un solo archivo.',
  ],
  'noteExport.imageMissing': ['Image {n} can’t be read.', 'La imagen {n} no se puede leer.'],
} as const satisfies TextTable;
