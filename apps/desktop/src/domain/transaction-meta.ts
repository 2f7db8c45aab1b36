/** Marks on editor transactions that more than one feature reads. */

/**
 * Set by whoever brings content from outside the person's typing: a text given by the host, the rest of a long note that
 * is still opening. Such a change isn't journaled, and promises that the host already has it.
 */
export const EXTERNAL_SYNC_META = 'qv-external-sync';

/**
 * Set by whoever puts another note text in the place of the one on screen, to that text's head. Steps hold only a body, so
 * the journal sends the whole note instead.
 */
export const WHOLE_NOTE_META = 'qv-whole-note';

/**
 * Set by whoever puts another body in the place of the whole one because the app asks for it. Blocks without a text of their
 * own look for their places again, and what guards parts of the note lets it pass.
 */
export const PROCESSING_ANCHOR_REFRESH_META = 'qv-processing-anchor-refresh';

/** Set by whoever changes the note away from where the person reads. The change promises to leave the scroll offset alone. */
export const PRESERVE_SCROLL_META = 'qv-preserve-scroll';

/**
 * Set by whoever changes text that the person must see: a range of the changed document, or true for all that the change
 * touched. Folds that hide any of it open.
 */
export const REVEAL_FOLDED_CHANGE_META = 'qv-reveal-folded-change';

/**
 * Set by whoever decides whether a transcript is linked to its recording: an unlink, a deleted recording. The change promises
 * to be no edit of the text that the rule would have to judge.
 */
export const TRANSCRIPT_LINK_META = 'qv-transcript-link-rule';

/** Set by whoever puts a block into the note, or takes it out, that only stands for work under way. */
export const TRANSIENT_ANCHOR_META = 'qv-transient-editor-anchor';

/** Set beside it by whoever takes out the block of a process or a meeting, with its id. Without it the block comes back. */
export const PROCESSING_ANCHOR_MUTATION_META = 'qv-processing-anchor-mutation';

/**
 * Set by whoever puts a finished transcript into the note. The journal then tells through `transcriptPublicationOf` when
 * the host keeps it.
 */
export const TRANSCRIPT_REPLACEMENT_META = 'qv-transcript-replacement';

/** Set beside it: a function that tells whether the transcript is still wanted. Where it isn't, the change is refused. */
export const TRANSCRIPT_DELIVERY_GUARD_META = 'qv-transcript-delivery-guard';
