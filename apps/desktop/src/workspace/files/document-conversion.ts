/** Turns a document into the text of a note: plain text here, everything else in the cloud. */
import { api } from '@/foundation/cloud/api/api';
import { importTxtFile, isTxtFile } from './txt-import/txt-import';

type ConversionOptions = Parameters<typeof api.documentJobs.convert>[1];

/** Estimates a conversion. Nothing is charged, and only a text that is too large for a note is stored. */
export async function estimateDocumentConversion(file: File, options?: ConversionOptions): Promise<unknown> {
  if (isTxtFile(file)) return importTxtFile(file, 'estimate');
  return api.documentJobs.convert({ mode: 'estimate', file, filename: file.name, rereadOldScan: true }, options);
}
