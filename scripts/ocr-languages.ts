/** Serves the language data with which pictures are read. */
import type { Plugin } from 'vite';
import { servedFiles } from './served-files.ts';

const FILES = new Map(
  ['eng', 'spa'].map((language) => {
    const name = `${language}.traineddata.gz`;
    return [name, `node_modules/@tesseract.js-data/${language}/4.0.0_best_int/${name}`];
  }),
);

export const ocrLanguages = (): Plugin => servedFiles('ocr-languages', 'ocr-languages', FILES);
