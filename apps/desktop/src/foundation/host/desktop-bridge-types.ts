/**
 * What the page's code expects of the desktop shell's host object. Every member may be missing, and what a call answers
 * comes from outside: it is `unknown` until its caller has checked it. A member of the plain kind `HostCall` gets its
 * exact arguments here with the first module that calls it.
 */
export interface DesktopBridge extends WindowsAndSettings, AudioCapture, Meetings, EditorServices, AssistantServices {
  /**
   * The group and its function can be missing separately, so a caller tests both steps:
   * `logs?.appendErrorLog?.(…)`.
   */
  readonly logs?: { readonly appendErrorLog?: (context: string, message: string, detail?: string) => unknown };
  readonly pushDiag?: (line: HostDiagnostic) => unknown;
  readonly countDictationDiagnostic?: (name: string, value: string) => unknown;
  readonly processAppendEvent?: HostCall;
  readonly analyticsDevice?: HostCall;

  /**
   * Two kinds of member are joined here: the names in `VaultCall` take free arguments and answer
   * `unknown`, while the two `on…` names take a listener and return the function that removes it.
   */
  readonly vault?: Calls<VaultCall> & Events<'onChanged' | 'onDocumentProgress'>;
  readonly documentLock?: Calls<'set'>;
  readonly media?: Calls<MediaCall> & Events<'onPrepareActivity'>;
  readonly localTranscription?: Calls<'status' | 'run' | 'cancelRun'> & Events<'onChanged'>;
  readonly transcriptionCheckpoint?: HostCall;
  readonly transcriptionCheckpointSave?: HostCall;
}

/**
 * These members lie directly on the host object, beside those of the other interfaces that
 * `DesktopBridge` extends. A name used in two of them must have the same type in both, or
 * `DesktopBridge` doesn't compile.
 */
interface WindowsAndSettings extends Events<'onHiddenToTray' | 'onWindowVisible'> {
  /**
   * The next three are values and not calls: they are read at once, without awaiting, and are
   * undefined where the shell lacks them.
   */
  readonly platform?: string;
  readonly edition?: string;
  readonly deepLinkScheme?: string;
  readonly recovery?: { readonly compatibleMode?: boolean };
  readonly backend?: Calls<'ensureReady'>;
  readonly backup?: Calls<'close'>;

  /**
   * All three colors are required together, unlike the settings calls below, whose fields may be
   * left out one by one.
   */
  readonly updateTitleBar?: (colors: { color: string; symbolColor: string; backgroundColor: string }) => unknown;
  readonly updateHotkeys?: (bindings: Readonly<Record<string, string>>) => unknown;
  readonly onHotkeysStatus?: HostEvent;
  readonly dictationKeyDefaults?: () => unknown;
  /**
   * The spelling of the fields belongs to the contract: underscores here, capitals inside the word
   * for the tray settings below. An object literal with the other spelling doesn't compile.
   */
  readonly updateSttSettings?: (changed: { hotkey_mode?: string; overlay_enabled?: boolean }) => unknown;
  readonly updateTraySettings?: (changed: { minimizeToTray?: boolean; showNotifications?: boolean }) => unknown;
  readonly showOverlay?: () => unknown;
  readonly hideOverlay?: () => unknown;
  readonly resetOverlayPosition?: () => unknown;
  readonly translator?: { readonly setOpacity?: (opacity: number) => unknown };
  readonly setUiStrings?: (texts: { locale: string; strings: Readonly<Record<string, string>> }) => unknown;

  readonly openExternal?: (address: string) => unknown;
  readonly notify?: (notice: HostNotice) => unknown;
  /**
   * Takes the `tag` values that were given to `notify`, several at a time.
   */
  readonly closeNotices?: (tags: readonly string[]) => unknown;
  /**
   * The answer may come as a promise, so `window-visibility.ts` awaits it. There only an exact
   * `false` means hidden; any other answer, and a failed call, count as visible.
   */
  readonly isWindowVisible?: () => unknown;
}

/**
 * Only names stand here. `Calls` makes an optional member of each, so a new name is enough for a
 * call to compile, and a name that isn't listed is refused at the caller. Nothing here tells which
 * arguments a call takes.
 */
type VaultCall =
  | 'attachFiles'
  | 'attachUploadAbort'
  | 'attachUploadBegin'
  | 'attachUploadChunk'
  | 'attachUploadCommit'
  | 'attachmentSourcePath'
  | 'catalogSave'
  | 'choose'
  | 'commitNoteCopy'
  | 'confirmReconnect'
  | 'copyNoteAcross'
  | 'create'
  | 'credentialStatus'
  | 'discardNoteCopy'
  | 'documentStats'
  | 'ensureId'
  | 'ensureSourceMarker'
  | 'forgetCredential'
  | 'frontmatters'
  | 'list'
  | 'move'
  | 'openAttachment'
  | 'previews'
  | 'probeSource'
  | 'read'
  | 'readAttachmentBytes'
  | 'readBytes'
  | 'readId'
  | 'rememberCredential'
  | 'rename'
  | 'replaceCredential'
  | 'replaceId'
  | 'restoreTrash'
  | 'reveal'
  | 'scanIds'
  | 'setMounted'
  | 'setPath'
  | 'trash'
  | 'write';

type MediaCall =
  | 'registerSource'
  | 'stageSource'
  | 'stageSourcePart'
  | 'bindSourceJob'
  | 'readSource'
  | 'prepareSource'
  | 'cancelSource'
  | 'completeSourceJob'
  | 'releaseSource'
  | 'localAudioUrl'
  | 'extractFile'
  | 'extractUrl'
  | 'cancelExtractUrl'
  | 'prepareMeeting'
  | 'meetingPlayback'
  | 'releaseMeetingPlayback'
  | 'meetingRange'
  | 'readRemoteFile'
  | 'readRemoteImage'
  | 'readRemoteImageChecked';

/**
 * The names passed to `Calls` become members of the host object itself, not of a group such as
 * `audioCapture` below.
 */
interface AudioCapture extends Calls<
  | 'chooseSystemAudioScope'
  | 'reportNoteDictationFinal'
  | 'listRecoveryRecordings'
  | 'readRecoveryRecording'
  | 'consolidateRecoveryRecording'
> {
  /** "denied" and "restricted" mean that the system's privacy setting blocks the microphone. */
  readonly microphoneAccessStatus?: () => unknown;
  readonly microphoneAccessPending?: () => unknown;

  /**
   * The session's id ties the three stream calls together: it travels inside each chunk, and is
   * the whole argument when the stream is finalized or discarded.
   */
  readonly streamDictationChunk?: (chunk: RecordedSound & { readonly sessionId: string }) => unknown;
  readonly finalizeDictationStream?: (sessionId: string) => unknown;
  readonly discardDictationStream?: (sessionId: string) => unknown;
  readonly saveDictationAudio?: (take: RecordedSound & { readonly processId: string }) => unknown;
  readonly saveTranscriptRecovery?: (take: { processId: string; fileName: string; text: string }) => unknown;

  /** Around every use of a microphone. `begin` gives the token that the others take. */
  readonly audioCapture?: {
    /**
     * As the answer is `unknown`, the compiler accepts anything as a token, even a promise that
     * nobody awaited. The caller has to await `begin` before it hands the result on.
     */
    readonly begin?: () => unknown;
    readonly end?: (token: unknown) => unknown;
    readonly cancel?: (token: unknown) => unknown;
    readonly recover?: (token: unknown) => unknown;
  };
  /**
   * Three parts make this group: calls with free arguments, one event, and two functions whose
   * exact arguments are already written down.
   */
  readonly linuxAudio?: Calls<'ensureSource' | 'prepareDuplex' | 'finishDuplex' | 'releaseSource'> &
    Events<'onSystemSourceLost'> & {
      readonly describeDefaultSource?: () => unknown;
      readonly routeMic?: (isInUse: boolean) => unknown;
    };
  readonly quitFlush?: { readonly saveCopy?: (copy: QuitCopy) => unknown };
}

interface RecordedSound {
  readonly mimeType: string;
  readonly bytes: Uint8Array;
}

/** What isn't saved yet when the app quits. */
interface QuitCopy {
  /**
   * Names the session that the bytes belong to, whatever their kind. The content is bytes for
   * "text" as well, so a string must be encoded first.
   */
  readonly sessionId: string;
  readonly kind: 'dictation' | 'text' | 'live';
  readonly bytes: Uint8Array;
  readonly offset?: number;
}

interface Meetings
  extends
    Calls<
      | 'beginRecoveryRecording'
      | 'streamLiveChunk'
      | 'finalizeLiveStream'
      | 'sendSubtitleText'
      | 'setMeetingKeepAwake'
      | 'requestCapturePrompt'
      | 'cancelCapturePrompt'
      | 'getCapturePowerState'
    >,
    Events<'onCapturePowerState'> {
  readonly meetingJournal?: Calls<'append' | 'read' | 'remove'>;
  readonly micOffer?: Calls<'markEligible'>;
  readonly screenCapture?: Calls<'captureCursorDisplay'>;
}

/**
 * The body is empty because every member comes from the two lists above it, ten calls and one
 * event, all directly on the host object.
 */
interface EditorServices
  extends
    Calls<
      | 'readClipboard'
      | 'readClipboardChange'
      | 'writeClipboard'
      | 'clipboardHistoryExcluded'
      | 'clipboardSourceApp'
      | 'replaceMisspelling'
      | 'addWordToDictionary'
      | 'drawing'
      | 'fetchLinkPreview'
      | 'fetchLinkPreviewImage'
    >,
    Events<'onSpellcheckContext'> {}

/**
 * The three names in `extends` lie on the host object itself; the other calls sit one step deeper,
 * in groups that may each be missing as a whole.
 */
interface AssistantServices extends Calls<'readAssistantAttachment' | 'renderDocument' | 'renderWorkbook'> {
  readonly assistantRuntimes?: Calls<'chat' | 'cancel'> & Events<'onProgress' | 'onSessionId'>;
  readonly assistantFiles?: Calls<'list' | 'read' | 'search' | 'requestAccess' | 'confirmOutbound'>;
  readonly assistantMcp?: Calls<'servers' | 'tools' | 'call'>;
  readonly assistantWeb?: Calls<'fetch' | 'cancel'>;
}

interface HostDiagnostic {
  readonly message: string;
  readonly detail?: string;
  readonly context: string;
  readonly tone: 'success' | 'info' | 'debug' | 'warning' | 'error';
  readonly actionId?: string;
}

/** A notification of the system; its tag closes it again. */
interface HostNotice {
  readonly title: string;
  readonly body: string;
  /**
   * With a single literal as its type, a notification for another purpose doesn't compile until
   * its action is added here.
   */
  readonly action: 'meeting';
  readonly tag: string;
  readonly urgent?: boolean;
}

/**
 * Accepts any number and kind of arguments, so the compiler can't catch a wrong one. The `unknown`
 * answer works the other way: it can't be used as a text or an object before it is checked.
 */
type HostCall = (...input: unknown[]) => unknown;
/** Takes a listener and returns the function that removes it. */
type HostEvent = (listener: (report: unknown) => void) => () => void;

/**
 * `Calls<'read' | 'write'>` becomes `{ readonly read?: HostCall; readonly write?: HostCall }`. The
 * question mark is what makes the compiler, under strict null checks, refuse a call that doesn't
 * test for the member first.
 */
type Calls<Name extends string> = { readonly [N in Name]?: HostCall };
/**
 * Built like `Calls`, but with listeners. Where the event is missing there is no function to
 * remove the listener either, so that result needs a test of its own, as in `stopListening?.()`.
 */
type Events<Name extends string> = { readonly [N in Name]?: HostEvent };

/**
 * Adds to the browser's own `Window` type and produces no code. It is allowed only in a module,
 * which the `export` above makes of this one.
 */
declare global {
  interface Window {
    /** Set by the shell; read through `getDesktopBridge` alone. */
    quenvarlis?: DesktopBridge;
  }
}
