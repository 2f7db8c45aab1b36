/** How transcripts look, for `transcriptView.ts`. */
import { transcriptionBlockView } from './section/transcription-block-view';
import { registerTranscriptLooks } from './transcript-view';
import { transcriptTurnView } from './turns/transcript-turn-view';

// Importing this module hands over both node views; until that has happened, drawing a section or
// a turn throws.
registerTranscriptLooks({ transcription_block: transcriptionBlockView, transcript_turn: transcriptTurnView });
