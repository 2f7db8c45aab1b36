/** Serves the model that tells speech from other sound, and the program that runs it: 17 MB in all. */
import type { Plugin } from 'vite';
import { servedFiles } from './served-files.ts';

const RUNTIME = 'node_modules/onnxruntime-web/dist';
const FILES = new Map([
  // Its "legacy" sibling has other inputs.
  ['silero_vad.onnx', 'node_modules/@ricky0123/vad-web/dist/silero_vad_v5.onnx'],
  ['ort.wasm.bundle.min.mjs', `${RUNTIME}/ort.wasm.bundle.min.mjs`],
  ['ort-wasm-simd-threaded.wasm', `${RUNTIME}/ort-wasm-simd-threaded.wasm`],
]);

export const voiceModelFiles = (): Plugin => servedFiles('voice-model-files', 'vad', FILES);
