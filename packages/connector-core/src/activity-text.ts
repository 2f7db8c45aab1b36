/**
 * Makes any text safe and short enough for a line of activity, a stored label or a log: of an address stays the place, of a path
 * the file's name, and of a login nothing.
 */

/** Longer texts are read only so far: what is shown is a fraction of it. */
const MOST_READ = 20_000;

/** Null and all else that isn't text gives the empty text. */
export function redactActivityText(text: unknown, maximum: number): string {
  if (typeof text !== 'string') return '';
  const safe = wholeWords(text)
    .replace(/(?<=:\/\/)[^\s/?#]*@/g, '')
    .replace(/https?:\/\/[^\s<>"'`]+/gi, (url) => safeUrlForLog(url) ?? '');
  return clipActivityText(hideLogins(withoutFolders(withoutFolders(safe, WINDOWS), UNIX)), maximum);
}

export function clipActivityText(text: unknown, maximum: number): string {
  if (typeof text !== 'string') return '';
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length <= maximum ? line : `${line.slice(0, Math.max(1, maximum - 1)).trimEnd()}…`;
}

/** The place that an address leads to, without what could grant access to it. Nothing for other than web addresses. */
export function safeUrlForLog(value: unknown): string | undefined {
  const url = typeof value === 'string' ? URL.parse(value.trim()) : null;
  if (!url || !/^https?:$/.test(url.protocol)) return undefined;
  const path = url.pathname.split('/').map((segment) => (isLikeToken(segment) ? '…' : segment));
  return (url.origin + path.join('/')).slice(0, 200);
}

function isLikeToken(segment: string): boolean {
  return /^[\w.~+=%-]{24,}$/.test(segment) && /\d/.test(segment) && /[a-z]/i.test(segment);
}

/** A word that is cut in two could no longer be known for what it is. */
function wholeWords(text: string): string {
  return text.length <= MOST_READ ? text : text.slice(0, MOST_READ).replace(/\S+$/, '');
}

const LOGIN_KEYS =
  /(?:(?:access|refresh)[_-]?token|api[_-]?key|token|secret|password|passwd|signature|sig|authorization)/.source;
const LOGIN = new RegExp(
  `(?<![\\w-])(${LOGIN_KEYS}["']?\\s*[=:]\\s*)(?:"[^"]*"?|'[^']*'?|(?:(?:Basic|Bearer)\\s+)?[^\\s&,;]+)`,
  'gi',
);

function hideLogins(text: string): string {
  return text.replace(/\b(Bearer)\s+[\w.~+/-]+=*/gi, '$1 …').replace(LOGIN, '$1…');
}

// Paths

const LONGEST_PATH = 1_000;

interface PathStyle {
  /** Where a path begins, up to its first folder or file. */
  readonly start: RegExp;
  /** What no name in it holds. */
  readonly end: RegExp;
  /** What follows the start without blanks, where no file is found behind names with blanks. */
  readonly plain: RegExp;
}

const WINDOWS: PathStyle = {
  start: /(?<![\w\\/])(?:[a-z]:|\\\\[^\s\\/]+)[\\/]/gi,
  end: /["'<>|:*?\r\n]/,
  plain: /[^\s"'<>|:*?]*/y,
};
const UNIX: PathStyle = {
  start: /(?<![\w.:/\\~-])(?:~|\/[^\s\\/"'<>()[\]]+)\//g,
  end: /["'<>()[\]\r\n]/,
  plain: /[^\s"'<>()[\]]*/y,
};

/** Leaves the last name of each path. */
function withoutFolders(text: string, style: PathStyle): string {
  let shown = '';
  let at = 0;
  for (const { index, 0: start } of text.matchAll(style.start)) {
    if (index < at) continue;
    const from = index + start.length;
    const end = endOfFile(text, from, style) ?? from + (matchAt(style.plain, text, from)?.length ?? 0);
    const name = text.slice(index, end).split(/[\\/]/).findLast(Boolean) ?? '';
    shown += text.slice(at, index) + name;
    at = end;
  }
  return shown + text.slice(at);
}

/** Where the path ends whose folders may have blanks in their names, if it leads to a file. */
function endOfFile(text: string, from: number, { end }: PathStyle): number | undefined {
  const path = text.slice(from, from + LONGEST_PATH).split(end, 1)[0] ?? '';
  const names = path.split(/[\\/]/);
  const file = names.findIndex((name) => /^$|\s$|\.\w{1,5}\s/.test(name));
  const folders = names.slice(0, file < 0 ? -1 : file);
  let at = from + folders.reduce((length, name) => length + name.length + 1, 0);
  for (;;) {
    // Right behind the start, what follows a blank is more likely the next word.
    const name = matchAt(at > from ? /[^\\/]*?\.\w{1,8}(?!\.?\w)/y : /[^\s\\/]*\.\w{1,8}(?!\.?\w)/y, text, at);
    if (name !== undefined && at + name.length <= from + path.length) return at + name.length;
    const folder = folders.pop();
    if (folder === undefined) return undefined;
    at -= folder.length + 1;
  }
}

function matchAt(pattern: RegExp, text: string, at: number): string | undefined {
  pattern.lastIndex = at;
  return pattern.exec(text)?.[0];
}
