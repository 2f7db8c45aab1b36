/** One worker runs one piece of code, and is ended after it. */
import { loadBox, runInBox } from './box';
import type { CodeRun } from './run-request';

/** To the page. */
type CodeRunMessage =
  | { readonly type: 'started' }
  | { readonly type: 'done'; readonly result: unknown }
  | { readonly type: 'failed'; readonly message: string };

const tell = (message: CodeRunMessage) => postMessage(message);

addEventListener('message', ({ data }: MessageEvent<CodeRun & { readonly type: string }>) => {
  if (data.type !== 'run') return;
  const run = async () => {
    await loadBox();
    tell({ type: 'started' });
    tell({ type: 'done', result: await runInBox(data) });
  };
  run().catch((failure: unknown) => tell({ type: 'failed', message: String(failure) }));
});
