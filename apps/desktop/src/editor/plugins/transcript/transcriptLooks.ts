/** How transcripts look, for `transcriptView.ts`. */
import { transcriptionBlockView } from './section/transcriptionBlockView';
import { registerTranscriptLooks } from './transcriptView';
import { transcriptTurnView } from './turns/transcriptTurnView';

// Runs on import and passes on the view for each of the two node types, keyed by the type's name.
registerTranscriptLooks({ transcription_block: transcriptionBlockView, transcript_turn: transcriptTurnView });
