/**
 * The meeting that is recorded now, as screens see it:
 *
 *   none ── a start passes its gate ──> starting ── it records ──> recording
 *     ^                                    │                         │ somebody claims its end
 *     ├────────── it fails ────────────────┘                       closing ── a step fails ──> recording, and can be ended again
 *     │                                                              │
 *     ├── nothing was said, or the rescue brings its text ───────────┤
 *     └── the person has seen it ── summary <── its text is in the note
 *
 * Its words are in the live store. What is kept of it for the case of a crash goes with its end, unless that says otherwise.
 */
import { create } from 'zustand';
import type { MEETING_APP_NAMES } from '@/domain/meeting-links';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { type CaptureRun, currentCaptureRun } from '@/recordings/live/live-run';
import type { MeetingType } from '@/workspace/notes/notes-actions';
import { rememberMeetingSummary } from './meeting-transcript';
import { clearMeetingRecoveryIfIdentity } from './recovery/meeting-recovery';
import type { MeetingTarget } from './recovery/snapshot';

/** A place on the screen. */
interface Coords {
  readonly left: number;
  readonly top: number;
}

export interface MeetingJoinLink {
  readonly app: keyof typeof MEETING_APP_NAMES;
  readonly url: string;
}

/** How far the end of a meeting has come in its open note. After an error it can be ended once more. */
export interface InsertionProgress {
  readonly stage: 'stopping' | 'inserting' | 'error';
  /** The text outlives a crash. */
  readonly transcriptSaved: boolean;
  /** It is in the note on the screen. */
  readonly inserted: boolean;
}

const NO_SUMMARY = {
  summaryOpen: false,
  summaryTranscript: '',
  summaryArtifact: null as unknown,
  summaryDurationMs: null as number | null,
  summaryBlockId: null as string | null,
  summaryRun: null,
};

/** What goes with the meeting, whether its summary shows or not. */
const NOT_RUNNING = {
  active: false,
  /** Never true together with `maximized`. */
  minimized: false,
  maximized: false,
  recordingId: null as string | null,
  /** Where its block was put. */
  anchorPos: null as number | null,
  /** When somebody last asked to see it. */
  revealRequestedAt: null as number | null,
  joinLink: null as MeetingJoinLink | null,
  /** Its recording, once it records. */
  captureRun: null as CaptureRun | null,
  insertionProgress: null as InsertionProgress | null,
  /** Somebody has claimed its end. */
  finalizing: false,
};

const NO_MEETING = {
  ...NOT_RUNNING,
  type: null as MeetingType | null,
  /** Null until it records. */
  startedAt: null as number | null,
  /** The note, task or card. */
  ownerDocumentId: null as string | null,
  /** What shows it: the same, unless somebody says otherwise. */
  ownerPanelId: null as string | null,
  targetType: 'document' as MeetingTarget,
};

const INITIAL = {
  ...NO_MEETING,
  ...NO_SUMMARY,
  typeMenuOpen: false,
  typeMenuCoords: null as Coords | null,
  /** By the labels of the speakers: the names that the person gave them. */
  renames: new Map() as ReadonlyMap<string, string>,
  translationEnabled: false,
  /** Empty for that of the settings. */
  translationTargetLanguage: '',
  translationSourceLanguage: 'auto',
};

export type MeetingState = Readonly<typeof INITIAL>;

type BegunMeeting = Pick<
  MeetingState,
  'type' | 'recordingId' | 'targetType' | 'ownerDocumentId' | 'ownerPanelId' | 'anchorPos' | 'joinLink'
>;

interface EndOptions {
  /** Its text isn't in the note yet. */
  readonly keepRecovery?: boolean;
}

interface SummaryOptions extends EndOptions {
  readonly artifact?: unknown;
  readonly durationMs?: number | null;
  readonly blockId?: string | null;
}

type MeetingStore = MeetingState & ReturnType<typeof meetingActions>;

export const useMeetingStore = create<MeetingStore>()((set, get) => ({ ...INITIAL, ...meetingActions(set, get) }));

function meetingActions(set: (change: Partial<MeetingState>) => void, get: () => MeetingState) {
  const forgetRecovery = ({ keepRecovery = false }: EndOptions) => {
    const { recordingId } = get();
    if (!keepRecovery) clearMeetingRecoveryIfIdentity(recordingId, meetingOwner(get()));
  };
  return {
    openTypeMenu: (typeMenuCoords: Coords) => set({ typeMenuOpen: true, typeMenuCoords }),
    closeTypeMenu: () => set({ typeMenuOpen: false }),
    setMinimized: (minimized: boolean) => set({ minimized, ...(minimized && { maximized: false }) }),
    setMaximized: (maximized: boolean) => set({ maximized, ...(maximized && { minimized: false }) }),
    /** A blank name changes nothing. */
    renameSpeaker(id: string, name: string) {
      if (name.trim()) set({ renames: new Map(get().renames).set(id, name.trim()) });
    },
    setRecordingId: (recordingId: string | null) => set({ recordingId }),

    setTranslationEnabled: (translationEnabled: boolean) => set({ translationEnabled }),
    setTranslationTargetLanguage(code: string) {
      useSettingsStore.getState().setTranslateTo(code);
      set({ translationTargetLanguage: code });
    },
    setTranslationSourceLanguage: (code: string) => set({ translationSourceLanguage: code }),

    /** For the start alone. */
    beginMeeting: (begun: BegunMeeting) =>
      set({ ...NO_MEETING, ...NO_SUMMARY, ...begun, active: true, typeMenuOpen: false, renames: new Map() }),

    /** For whoever ends the meeting: one at a time may. */
    claimFinalization(): boolean {
      const { active, finalizing } = get();
      if (!active || finalizing) return false;
      set({ finalizing: true });
      return true;
    },
    releaseFinalization: () => set({ finalizing: false }),

    /** For a meeting whose text is in the note. */
    openSummary(transcript: string, options: SummaryOptions = {}) {
      const { artifact = null, durationMs = null, blockId = null } = options;
      const { targetType, ownerDocumentId } = get();
      forgetRecovery(options);
      rememberMeetingSummary(targetType, ownerDocumentId, transcript, { durationMs, blockId });
      set({
        ...NOT_RUNNING,
        ...NO_SUMMARY,
        summaryOpen: true,
        summaryTranscript: transcript,
        summaryArtifact: artifact,
        summaryDurationMs: durationMs,
        summaryBlockId: blockId,
      });
    },
    closeSummary: () => set({ ...NO_SUMMARY, ownerDocumentId: null, ownerPanelId: null }),
    endMeeting(options: EndOptions = {}) {
      forgetRecovery(options);
      set(NO_MEETING);
    },
  };
}

/** The account whose meeting it is. */
export function meetingOwner({ captureRun }: MeetingState): string | null {
  return (captureRun ?? currentCaptureRun())?.accountOwner ?? null;
}

/** The start that is under way. */
export const useMeetingStartStore = create<{
  /** "previous" waits for the end of another meeting, "previous-recording" for that of a recording. */
  readonly waiting: 'starting' | 'previous' | 'previous-recording' | null;
  /** What whoever started it calls themselves. */
  readonly askedFrom: string | null;
}>()(() => ({ waiting: null, askedFrom: null }));
