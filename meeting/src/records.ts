/**
 * Every record that crosses the native port, as JSON: what the page tells the app (key `k`) and what the app asks of
 * the page (key `c`). The app reads these names, so they never change; a field that is `undefined` is left out.
 */
export type PageRecord =
  | SoundRecord
  | MicrophoneRecord
  | SettingsRecord
  | VideoRecord
  | CameraRecord
  | UiRecord
  | EntryRecord
  | AnswerRecord;

/** 1 yes, 0 no, -1 the page or the engine does not say. */
export type Tri = -1 | 0 | 1;
export type Flag = 0 | 1;

/** "rem" is what the meeting plays, "mic" the person's own microphone. */
export type Source = 'rem' | 'mic';

type SoundRecord =
  | {
      readonly k: 'pcm';
      readonly s: Source;
      /** The tap: the same sound can arrive under several. */
      readonly p: number;
      /** 16-bit little-endian mono samples at 16,000 Hz, in base64. */
      readonly b: string;
      readonly loud: boolean;
    }
  | { readonly k: 'lvl'; readonly s: Source; readonly db: number }
  | { readonly k: 'pista'; readonly s: Source }
  | { readonly k: 'pcs'; readonly e: RTCPeerConnectionState; readonly i: number };

/** Every two seconds: what became of the microphone on its way to the others. */
interface MicrophoneRecord {
  readonly k: 'est';
  readonly live: number;
  readonly en: number;
  /** Enabled, but muted by their source. */
  readonly sil: number;
  readonly snd: number;
  readonly td: string;
  /** Senders of audio without a track, and with one that the page made itself. */
  readonly nul: number;
  readonly oth: number;
  readonly tx: Tri;
  readonly btn: Tri;
  readonly mb: string;
  readonly ml: string;
  readonly ob: Flag;
  readonly spk: Tri;
}

/** Once per microphone track: what the engine applies, and what the page had asked for. */
export interface SettingsRecord {
  readonly k: 'mic';
  readonly n: number;
  readonly sr?: number;
  readonly ch?: number;
  readonly ec?: Flag;
  readonly ns?: Flag;
  readonly agc?: Flag;
  readonly ctx?: number;
  readonly cec?: string;
  readonly cns?: string;
  readonly cagc?: string;
  readonly cch?: string;
  readonly csr?: string;
}

type CameraRecord =
  | {
      readonly k: 'cam';
      readonly why: 'start' | 'change' | 'capped';
      readonly w: number;
      readonly h: number;
      readonly fps: number;
      readonly fm: string;
      readonly rm: string;
      readonly cw: string;
      readonly ch: string;
      readonly car: string;
      readonly crm: string;
      readonly ori: string;
    }
  | {
      readonly k: 'cam';
      readonly why: 'cap-refused';
      readonly w: number;
      readonly h: number;
      readonly fps: number;
      readonly ql: string;
    };

export interface VideoLayer {
  readonly r: string;
  readonly w: number;
  readonly h: number;
  readonly fps: number;
  readonly ms: number;
  readonly c: string;
  readonly e: string;
}

export interface VideoRecord {
  readonly k: 'vid';
  readonly l: readonly VideoLayer[];
  readonly n: number;
  readonly src: string;
  /** What is received: layers, frame rate, milliseconds per frame, largest size, frames dropped. */
  readonly rn: number;
  readonly rf: number;
  readonly rms: number;
  readonly rw: number;
  readonly rh: number;
  readonly rd: number;
  readonly pb: string;
  readonly pi: Flag;
}

/** What the page shows. It holds the meeting's passcode and address, so no log may keep it. */
export interface UiRecord {
  readonly k: 'ui';
  readonly mu: Tri;
  readonly cam: Tri;
  readonly un: number;
  readonly host: Flag;
  readonly adm: string;
  readonly pan: 'CHAT' | 'PARTICIPANTS' | '';
  readonly ctl: readonly string[];
  readonly aud: Flag;
  readonly rec: Flag;
  readonly num: string;
  readonly pwd: string;
  readonly web: Flag;
  readonly ent: Flag;
  readonly jb: string;
  readonly stp: 'name' | 'guest' | '';
  readonly vis: Flag;
  readonly hm: Flag;
  readonly why: 'kick' | 'time' | '';
  readonly href: string;
  readonly ob: Flag;
  readonly cnx?: 1;
  readonly jn?: 1;
}

/** Where the person was when the entry page said something. */
export type EntryState = 'carga' | 'entrada' | 'solicitud' | 'espera' | 'dentro';

type EntryRecord =
  | {
      readonly k: 'pant';
      readonly c: string;
      readonly st: EntryState;
      readonly ms: number;
      readonly jms: number;
      readonly cam: Flag;
      readonly g?: 1;
    }
  | AskedRecord
  | { readonly k: 'chrome'; readonly v: string }
  | {
      readonly k: 'pass';
      readonly n: number;
      readonly avg: number;
      readonly max: number;
      readonly slow: number;
      readonly els: number;
      readonly calm: Flag;
    };

/** How the person asked to join, so that the app can repeat exactly that. */
export interface AskedRecord {
  readonly k: 'asked';
  readonly g: Flag;
  readonly n: string;
  readonly mu: Tri;
  readonly cam: Tri;
}

export type JoinRefusal = 'name' | 'button' | 'state' | 'media';
export type NameRefusal = 'guest' | 'field' | 'filled' | 'empty';

type AnswerRecord =
  | { readonly k: 'tap'; readonly b: string; readonly ok: boolean; readonly mb?: string }
  | { readonly k: 'join'; readonly ok: boolean; readonly why: JoinRefusal | '' }
  | { readonly k: 'name'; readonly ok: boolean; readonly why: NameRefusal | '' }
  | { readonly k: 'draft'; readonly ok: boolean }
  | {
      readonly k: 'unmute';
      readonly r: 'on' | 'off' | 'none' | 'cancelled';
      readonly was: Tri;
      readonly now: Tri;
      readonly taps: number;
      readonly mb?: string;
      readonly late?: 1;
    }
  | { readonly k: 'hang' }
  | { readonly k: 'mictouch' }
  | { readonly k: 'share' };

export type AppCommand =
  | { readonly c: 'retap' }
  | { readonly c: 'css'; readonly v?: string }
  | { readonly c: 'tap'; readonly b: string }
  | { readonly c: 'unmute' }
  | { readonly c: 'react'; readonly v: string }
  | { readonly c: 'bar'; readonly v: boolean }
  | { readonly c: 'raiseHand' }
  | { readonly c: 'panel'; readonly b?: 'CHAT' | 'PARTICIPANTS' }
  | { readonly c: 'draft'; readonly v?: string }
  | { readonly c: 'name'; readonly v?: string }
  | { readonly c: 'join'; readonly mu?: Flag; readonly cam?: Flag }
  | { readonly c: 'heat'; readonly fps?: number; readonly w?: number; readonly h?: number };
