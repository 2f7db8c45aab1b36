/** How the pages are built on which editors are measured: as for people, not as for developers. */
import type { InlineConfig } from 'vite';
import { ocrLanguages } from '../../scripts/ocr-languages';
import { voiceModelFiles } from '../../scripts/voice-model-files';

export function measuredBuild(root: string, outDir: string): InlineConfig {
  // React ships its slow half otherwise.
  process.env['NODE_ENV'] = 'production';
  return {
    configFile: false,
    root,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    plugins: [ocrLanguages(), voiceModelFiles()],
    build: { outDir, emptyOutDir: true, target: 'es2023', chunkSizeWarningLimit: Infinity },
  };
}
