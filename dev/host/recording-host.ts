/**
 * Stands in for the desktop shell's host object: it has every member, writes down each call and answers what it is told
 * to. Set `window.quenvarlis = host.bridge` before the modules under test load, because some look for it only then.
 */
import type { DesktopBridge } from '@/foundation/host/desktop-bridge';

/** "notify", or with its family "vault.rename". */
export type HostMember = {
  [Name in keyof DesktopBridge]-?: NonNullable<DesktopBridge[Name]> extends string | Callable
    ? Name
    : Name | `${Name}.${keyof NonNullable<DesktopBridge[Name]> & string}`;
}[keyof DesktopBridge];

type Callable = (...input: never[]) => unknown;

export interface RecordingHost {
  readonly bridge: DesktopBridge;
  readonly calls: { readonly member: HostMember; readonly input: readonly unknown[] }[];
  /** What a member is or answers. A function gets the call's input, and the call fails when it throws. */
  readonly answers: Map<HostMember, unknown>;
  /** Members, and whole families, that this shell lacks. */
  readonly missing: Set<HostMember>;
  /** Tells the listeners of an "on…" member. */
  report(member: HostMember, report: unknown): void;
}

export function recordingHost(): RecordingHost {
  const calls: RecordingHost['calls'] = [];
  const answers = new Map<HostMember, unknown>(VALUES);
  const missing = new Set<HostMember>();
  const listeners = new Map<HostMember, Set<Listener>>();

  const listen = (member: HostMember) => (listener: Listener) => {
    const all = listeners.get(member) ?? new Set();
    listeners.set(member, all.add(listener));
    return () => all.delete(listener);
  };
  const call =
    (member: HostMember) =>
    (...input: unknown[]) => {
      calls.push({ member, input });
      const answer = answers.get(member);
      const give = () => (typeof answer === 'function' ? answer(...input) : answer);
      return ANSWERED_AT_ONCE.has(member) ? give() : (async () => give())();
    };
  const family = (prefix: string): object =>
    new Proxy(
      {},
      {
        get(_, name) {
          // Whoever awaits or prints the object asks for these.
          if (typeof name === 'symbol' || name === 'then' || name === 'toJSON') return undefined;
          const member = `${prefix}${name}` as HostMember;
          if (missing.has(member)) return undefined;
          if (FAMILIES.has(member)) return family(`${member}.`);
          if (VALUES.has(member)) return answers.get(member);
          return /^on[A-Z]/.test(name) ? listen(member) : call(member);
        },
      },
    );

  return {
    bridge: family(''),
    calls,
    answers,
    missing,
    report: (member, report) => listeners.get(member)?.forEach((listener) => listener(report)),
  };
}

type Listener = (report: unknown) => void;

const VALUES: ReadonlyMap<HostMember, unknown> = new Map<HostMember, unknown>([
  ['platform', 'linux'],
  ['edition', 'dev'],
  ['deepLinkScheme', 'quenvarlis-dev'],
  ['recovery.compatibleMode', false],
]);

/** All others answer with a promise. */
const ANSWERED_AT_ONCE: ReadonlySet<HostMember> = new Set<HostMember>(['transcriptionCheckpoint']);

const FAMILIES: ReadonlySet<HostMember> = new Set<HostMember>([
  'assistantFiles',
  'assistantMcp',
  'assistantRuntimes',
  'assistantWeb',
  'audioCapture',
  'backend',
  'backup',
  'documentLock',
  'linuxAudio',
  'localTranscription',
  'logs',
  'media',
  'meetingJournal',
  'micOffer',
  'quitFlush',
  'recovery',
  'screenCapture',
  'translator',
  'vault',
]);
