/** A thread of `listen`. It is plain JavaScript, because Node 20 runs no TypeScript: Vite loads the rest. */
import { join } from 'node:path';
import { parentPort } from 'node:worker_threads';
import { runnerImport } from 'vite';

const load = async (name) => {
  const { module } = await runnerImport(join(import.meta.dirname, name), { configFile: false, logLevel: 'error' });
  return module;
};
/**
 * Loading starts with the thread and happens once; recordings that arrive sooner wait for it.
 */
const loading = Promise.all([load('decode.ts'), load('numbers.ts')]);

async function hear(recording) {
  const [{ soundIn }, { createEar }] = await loading;
  const channels = [];
  const ears = [];
  let seconds = 0;
  for await (const piece of soundIn(recording)) {
    for (const [index, samples] of piece.channels.entries()) {
      // An ear is made at a channel's first piece and kept for the later ones, so it hears the
      // channel as one stream.
      ears[index] ??= createEar(piece.rate);
      channels[index] ??= [];
      channels[index].push(...ears[index](samples));
    }
    seconds += (piece.channels[0]?.length ?? 0) / piece.rate;
  }
  return { seconds, channels };
}

parentPort?.on('message', async (recording) => {
  // A failure is answered too, as a plain object, because `listen` waits for a message and throws
  // from it.
  parentPort?.postMessage(await hear(recording).catch(({ message }) => ({ failure: message })));
});
