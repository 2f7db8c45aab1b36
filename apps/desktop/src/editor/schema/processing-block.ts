/** Stands where the result of a running process will land: a transcript, a converted document, a batch of recordings. */
import { liveBlock } from './live-block';

export const processingBlock = liveBlock('processing_block', {
  className: 'qv-processing-block',
  attributes: {
    processId: ['data-process-id', ''],
    kind: ['data-kind', 'convert'],
    label: ['data-label', ''],
  },
});
