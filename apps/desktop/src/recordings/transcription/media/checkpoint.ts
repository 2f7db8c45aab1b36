/** How far a recording got, on the server or in the engine of this computer. It is stored with its job. */
import type { TranscriptSegment } from '@/text/transcript/turns';

export interface TranscriptionCheckpoint {
  /** Of the server's job; on this computer "local-" and a random id. */
  readonly jobId: string;
  readonly execution: 'cloud' | 'local';
  /** The server stands in for the engine of this computer, which the person would rather have. */
  readonly fallback?: boolean;
  readonly createdAt?: number;

  // On the server
  readonly originalParts?: number;
  readonly originalComplete?: boolean;
  /** Known once the server has cut the recording into pieces. */
  readonly totalChunks?: number;
  readonly audioUrl?: string | null;

  // On this computer
  readonly localSourceId?: string;
  readonly localLanguage?: string;
  /** How many pieces are done, with their texts in order. */
  readonly localCompleted?: number;
  readonly localText?: readonly string[];
  readonly localSegments?: readonly TranscriptSegment[];
}
