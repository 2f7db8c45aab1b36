/**
 * What the editor may offer for a note, by the format of the file behind it. Markdown can hold everything; other formats
 * hold less, and what they can't hold would be lost when the note is saved.
 */

export type EditorCapability =
  | 'heading'
  | 'bold'
  | 'italic'
  | 'underline'
  | 'strike'
  | 'subscript'
  | 'superscript'
  | 'transform-case'
  | 'text-color'
  | 'highlight'
  | 'font-family'
  | 'font-size'
  | 'alignment'
  | 'line-spacing'
  | 'bullet-list'
  | 'ordered-list'
  | 'task-list'
  | 'indent'
  | 'link'
  | 'inline-code'
  | 'blockquote'
  | 'spoiler'
  | 'insert-table'
  | 'insert-callout'
  | 'insert-toggle'
  | 'insert-image'
  | 'insert-wikilink'
  | 'insert-divider'
  | 'insert-attachment'
  | 'insert-speaker-turn'
  | 'insert-transcription';

export type EditingPolicy =
  | 'native-markdown'
  | 'ooxml-rich'
  | 'reconstructed-rich'
  | 'reconstructed-text'
  | 'source-text-only'
  | 'pdf-text-only'
  | 'plain-text';

export interface EditorCapabilities {
  /** False: everything is available, and `supports` isn't asked. */
  readonly constrained: boolean;
  readonly supports: ReadonlySet<EditorCapability>;
  readonly persistsVisualMetadata: boolean;
  readonly policy: EditingPolicy;
}

/** `format` is the file's extension without a dot, in any letter case; a note without one is a Markdown note. */
export function editorCapabilitiesForFormat(format?: string | null): EditorCapabilities {
  return format ? (CAPABILITIES.get(format.toLowerCase()) ?? UNKNOWN_FORMAT) : MARKDOWN;
}

export function capabilitySupports(
  { constrained, supports }: EditorCapabilities,
  capability: EditorCapability,
): boolean {
  return !constrained || supports.has(capability);
}

/** The editor shows such a note as text without formats. */
export function isTextOnlyFormat(format?: string | null): boolean {
  return TEXT_ONLY_POLICIES.has(editorCapabilitiesForFormat(format).policy);
}

/** Whether files of this format are plain text, in which no sign is Markdown. */
export function isPlainTextFormat(format?: string | null): boolean {
  return editorCapabilitiesForFormat(format).policy === 'plain-text';
}

/** `action` is the id of an item of the insert menu. One that isn't known here is for Markdown only. */
export function insertActionAllowed(capabilities: EditorCapabilities, action: string): boolean {
  const needed = INSERT_ACTION_CAPABILITY.get(action);
  if (needed === undefined) return !capabilities.constrained;
  return needed === null || capabilitySupports(capabilities, needed);
}

/** What the format must hold for an item of the insert menu; null where that is nothing. */
export const INSERT_ACTION_CAPABILITY: ReadonlyMap<string, EditorCapability | null> = new Map([
  ['heading', 'heading'],
  ['collapsibleHeading', 'heading'],
  ['bulletList', 'bullet-list'],
  ['taskList', 'task-list'],
  ['table', 'insert-table'],
  ['codeBlock', 'inline-code'],
  ['quote', 'blockquote'],
  ['callout', 'insert-callout'],
  ['toggle', 'insert-toggle'],
  ['image', 'insert-image'],
  ['drawing', 'insert-image'],
  ['wikilink', 'insert-wikilink'],
  ['spoiler', 'spoiler'],
  ['divider', 'insert-divider'],
  ['attachment', 'insert-attachment'],
  ['speakerTurn', 'insert-speaker-turn'],
  ['transcription', 'insert-transcription'],
  ['askAi', null],
  ['property', null],
]);

const TEXT_ONLY_POLICIES: ReadonlySet<EditingPolicy> = new Set([
  'plain-text',
  'source-text-only',
  'reconstructed-text',
  'pdf-text-only',
]);

const MARKDOWN: EditorCapabilities = {
  constrained: false,
  supports: new Set(),
  persistsVisualMetadata: true,
  policy: 'native-markdown',
};

const RICH_OFFICE: readonly EditorCapability[] = [
  'heading',
  'bold',
  'italic',
  'underline',
  'strike',
  'subscript',
  'superscript',
  'transform-case',
  'text-color',
  'highlight',
  'font-family',
  'font-size',
  'alignment',
  'line-spacing',
  'insert-transcription',
];

const RECONSTRUCTED_RICH: readonly EditorCapability[] = [
  'heading',
  'bold',
  'italic',
  'underline',
  'strike',
  'transform-case',
  'bullet-list',
  'ordered-list',
  'indent',
  'link',
  'inline-code',
  'insert-table',
];

const UNKNOWN_FORMAT = constrainedTo(['transform-case'], 'source-text-only');

const CAPABILITIES: ReadonlyMap<string, EditorCapabilities> = new Map([
  ...formats('md markdown', MARKDOWN),
  ...formats('textbundle textpack', { ...MARKDOWN, persistsVisualMetadata: false }),
  ...formats('docx docm dotx dotm', constrainedTo(RICH_OFFICE, 'ooxml-rich')),
  ...formats('odt ott fodt', constrainedTo(['transform-case', 'insert-transcription'], 'source-text-only')),
  ...formats('pages', constrainedTo(RECONSTRUCTED_RICH, 'reconstructed-rich')),
  ...formats('pdf', constrainedTo(['transform-case'], 'pdf-text-only')),
  ...formats('txt text log', constrainedTo(['transform-case'], 'plain-text')),
  ...formats('html htm mht mhtml doc dot wps wpt epub', UNKNOWN_FORMAT),
  ...formats(
    'adoc asciidoc rst org tex fountain rtf rtfd fb2',
    constrainedTo(['transform-case'], 'reconstructed-text'),
  ),
]);

function constrainedTo(supported: readonly EditorCapability[], policy: EditingPolicy): EditorCapabilities {
  return { constrained: true, supports: new Set(supported), persistsVisualMetadata: false, policy };
}

function formats(names: string, capabilities: EditorCapabilities): (readonly [string, EditorCapabilities])[] {
  return names.split(' ').map((name) => [name, capabilities]);
}
