/** How large notes and files may be. All sizes are in bytes. */

/** What the record of a note in the cloud may measure, its text apart. */
export const NATIVE_NOTE_MAX_BYTES = 1_048_576;
/** Kept free in it for what the server adds. */
export const NATIVE_NOTE_HEADROOM_BYTES = 16_384;

/** The largest file that a note may carry as an attachment. For the screen that attaches one. */
export const NOTE_ATTACHMENT_MAX_BYTES = 104_857_600;

/** The largest file with sound that may be copied for transcription. */
export const MEDIA_COPY_MAX_BYTES = 5_000_000_000;
export const MEDIA_MAX_SECONDS = 36_000;
/** Media files are handed to the host and uploaded in parts of this size. */
export const MEDIA_PART_BYTES = 5_242_880;
