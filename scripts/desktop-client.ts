/**
 * What a bundle of the workspace client needs beside its modules: the voice model, the language data for reading pictures, the
 * whiteboard's fonts, and React's plugin. The workbench, the tests and a desktop name it in their `plugins`; Vite finds the workers by
 * itself, and the aliases with `resolve.tsconfigPaths`.
 */
import react from '@vitejs/plugin-react';
import type { PluginOption } from 'vite';
import { ocrLanguages } from './ocr-languages.ts';
import { voiceModelFiles } from './voice-model-files.ts';
import { whiteboard } from './whiteboard.ts';

export const desktopClient = (): PluginOption[] => [react(), ocrLanguages(), voiceModelFiles(), whiteboard()];
