/** The rich-text editor of one note, as a component. The session does the work; the phone's page opens one without this. */
import type { EditorView } from '@milkdown/kit/prose/view';
import {
  type CSSProperties,
  lazy,
  type Ref,
  Suspense,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { editorCapabilitiesForFormat, isPlainTextFormat } from '@host-shared/document-editor-capabilities';
import { isVaultId } from '@host-shared/vault-ids';
import { useT } from '@/foundation/i18n/use-t';
import { registerDocumentsFlushHook } from '@/foundation/storage/documents-flush';
import { useBackgroundProcessingStore } from '@/recordings/inline-processing/background-store';
import { rewriteTexts } from '../document/control-texts';
import { setNoteFormat } from '../document/note-format';
import { type EditorHandle, getHandleView } from '../handle/editor-handle';
import { createStandbyEditorHandle } from '../handle/standby-handle';
import { plainFile } from '../markdown/plain-lines';
import { BlockHandleMenu } from '../menus/BlockHandleMenu';
import { EditorContext } from '../menus/editor-context';
import { ImageDialogs } from '../menus/ImageDialogs';
import { SlashMenu } from '../menus/SlashMenu';
import { inlineAiAnchorPlugin } from '../plugins/ai/inline-ai-anchor';
import {
  type ImproveSelectionHandler,
  registerImproveSelectionHandler,
  selectionImprovePlugin,
} from '../plugins/ai/selection-improve';
import { setTextAssetResolver } from '../plugins/attachments/download-attachment';
import { setBlockHandleEnabled } from '../plugins/blocks/block-handle';
import { dictationRevealPlugin } from '../plugins/dictation/dictation-reveal';
import { wordSearchPlugin } from '../plugins/find/word-search';
import { followLinkKeyPlugin } from '../plugins/formats/follow-link-key';
import { setLinkOpener } from '../plugins/formats/link-keymap';
import { linkPreviewPlugin } from '../plugins/formats/link-preview';
import { grammarMarksPlugin } from '../plugins/grammar/grammar-marks';
import {
  type ImageDisplayResolver,
  setImageDisplayResolver,
  setVaultImageResolver,
} from '../plugins/images/image-services';
import { meetingRecordingViewPlugin } from '../plugins/meeting/meeting-recording-view';
import { processingViewPlugin } from '../plugins/processing/processing-view';
import { noteReadingPlugin } from '../plugins/reading/note-reading';
import { assistantDiffPlugin } from '../plugins/review/view/assistant-diff';
import { setTaskToggleEnabled } from '../plugins/tasks/task-access';
import '../plugins/transcript/section/meeting/meeting-panels';
import '../plugins/transcript/workspace-quality';
import { registerTypingHome } from '../plugins/typing/kept-typing';
import { keepTypingInNewNote } from '../plugins/typing/typing-home';
import { setWikiSuggestEnabled, wikiSuggestPlugin } from '../plugins/wiki/wiki-link-suggest';
import { useWikiSuggest } from '../plugins/wiki/wiki-suggest-state';
import { InlineToolbar } from '../toolbar/InlineToolbar';
import type { PageActions } from '../toolbar/PageButtons';
import * as editing from './editing';
import { type NoteSession, type NoteSessionProps, openNoteSession, type PluginList } from './note-session';
import { notePlugins } from './plugin-list';
import { noteFormatFor, textOnlyPlugin } from './text-only';
// Behind `editor.css`, which comes with the session.
import '../window.css';

export interface NoteEditorProps extends Omit<NoteSessionProps, 'plainFile'>, PageActions {
  readonly ref?: Ref<EditorHandle>;
  /** Shown while the note is empty. */
  readonly placeholder?: string;
  /** The format of the file behind the note, as its extension says it; without one it is Markdown. */
  readonly documentFormat?: string;
  /** Takes letters and lines only, whatever the file could hold. */
  readonly textOnly?: boolean;
  readonly hideToolbar?: boolean;
  /** "lite" has the most common formats alone. */
  readonly toolbarVariant?: 'full' | 'lite';
  /** Sets the lines closer. */
  readonly compact?: boolean;
  /** Where the page loads a picture from, when that isn't the address in the note. */
  readonly imageDisplayResolver?: ImageDisplayResolver;
  /** Takes a selected passage to rewrite it. Without it the key for that keeps its usual meaning. */
  readonly onImproveSelection?: ImproveSelectionHandler;
}

registerTypingHome(keepTypingInNewNote);
setTextAssetResolver(async (file) => {
  const { resolveTextAssetUrl } = await import('@/workspace/files/txt-import/txt-import');
  return resolveTextAssetUrl(file);
});

/** Outside the common list, so that the phone doesn't load what it never shows. */
const windowPlugins: PluginList = (own) =>
  notePlugins({
    ...own,
    editing: editing.editingPlugins,
    textOnly: textOnlyPlugin(),
    find: wordSearchPlugin(),
    grammar: grammarMarksPlugin(),
    caretLists: [wikiSuggestPlugin()],
    hostPlugins: [linkPreviewPlugin(), ...own.hostPlugins],
    review: assistantDiffPlugin,
    windowOnly: [
      processingViewPlugin,
      meetingRecordingViewPlugin,
      dictationRevealPlugin,
      inlineAiAnchorPlugin,
      selectionImprovePlugin,
      noteReadingPlugin,
      followLinkKeyPlugin,
    ].flat(),
  });

const WikiSuggestPopup = lazy(async () => ({
  default: (await import('../menus/WikiSuggestPopup')).WikiSuggestPopup,
}));

export function NoteEditor({
  ref,
  placeholder = '',
  documentFormat,
  textOnly = false,
  hideToolbar = false,
  toolbarVariant,
  compact = false,
  imageDisplayResolver,
  onImproveSelection,
  ...props
}: NoteEditorProps) {
  const root = useRef<HTMLDivElement>(null);
  const session = useRef<NoteSession | null>(null);
  const latest = useRef<NoteSessionProps>(props);
  const [handle, setHandle] = useState<EditorHandle>(createStandbyEditorHandle);
  useImperativeHandle(ref, () => handle, [handle]);
  const format = useMemo(() => noteFormatFor(documentFormat, textOnly), [documentFormat, textOnly]);

  useLayoutEffect(() => {
    latest.current = {
      ...props,
      plainFile: isPlainTextFormat(documentFormat) ? plainFile : undefined,
      onEditorReady: (ready) => {
        // Before the first key.
        setNoteFormat(ready.view, format);
        setHandle(ready);
        props.onEditorReady?.(ready);
      },
      onNoteOpen: (opened) => {
        bringBackProcesses(opened, props.documentId);
        props.onNoteOpen?.(opened);
      },
    };
  });
  useLayoutEffect(() => session.current?.update());
  // In one turn with what React has drawn: else the browser paints the page without its note first.
  useLayoutEffect(() => {
    if (!root.current) return;
    session.current ??= openNoteSession(
      root.current,
      () => latest.current,
      windowPlugins,
      () => editing,
    );
  }, []);
  useEffect(() => {
    const opened = session.current;
    if (!opened) return undefined;
    const stopFlushing = registerDocumentsFlushHook(opened.tellChange, 'at-once');
    return () => {
      stopFlushing();
      opened.close();
      session.current = null;
    };
  }, []);

  const view = getHandleView(handle);
  const editor = useMemo(() => ({ handle, view, format }), [handle, view, format]);
  useEffect(() => {
    if (!view) return;
    setNoteFormat(view, format);
    setTaskToggleEnabled(view, format.supports('task-list'));
    setBlockHandleEnabled(view, !editorCapabilitiesForFormat(documentFormat).constrained);
    setWikiSuggestEnabled(view, format.supports('insert-wikilink'));
  }, [view, format, documentFormat]);
  useEffect(() => {
    if (view) setImageDisplayResolver(view, imageDisplayResolver ?? null);
  }, [view, imageDisplayResolver]);
  const { documentId } = props;
  useEffect(() => (view ? followVaultLinks(view, documentId) : undefined), [view, documentId]);
  useEffect(
    () =>
      view && onImproveSelection ? registerImproveSelectionHandler(view, onImproveSelection, documentId) : undefined,
    [view, onImproveSelection, documentId],
  );

  const isLinking = useWikiSuggest((list) => view !== null && list.view === view);
  const t = useT();
  useEffect(() => {
    if (root.current) rewriteTexts(root.current);
  }, [t]);

  const style: CSSProperties & { '--qv-editor-placeholder': string } = {
    '--qv-editor-placeholder': JSON.stringify(placeholder),
  };
  return (
    <EditorContext value={editor}>
      {!hideToolbar && <InlineToolbar {...props} variant={toolbarVariant} />}
      <div data-qv-compact={compact || undefined} style={style} ref={root} />
      {view && <BlockHandleMenu hostRef={root} />}
      {view && !format.isTextOnly && <SlashMenu documentFormat={documentFormat} />}
      {view && <ImageDialogs view={view} readOnly={props.readOnly === true} />}
      <Suspense>{view && isLinking && <WikiSuggestPopup view={view} />}</Suspense>
    </EditorContext>
  );
}

/** Shows running work again for which the note still waits. */
function bringBackProcesses(view: EditorView, noteId: string | undefined): void {
  if (!noteId || useBackgroundProcessingStore.getState().entries.size === 0) return;
  void import('@/recordings/inline-processing/placement').then(({ restoreOwnedProcessingBlocks }) =>
    restoreOwnedProcessingBlocks(view, noteId),
  );
}

/** The pictures and files of a vault note lie beside it, and its links lead there. Gives what ends it. */
function followVaultLinks(view: EditorView, noteId = ''): (() => void) | undefined {
  if (!isVaultId(noteId)) return undefined;
  let hasEnded = false;
  void import('@/workspace/vault/vault-attachments').then(({ vaultAttachmentUrlResolver, openVaultAttachmentLink }) => {
    if (hasEnded) return;
    setVaultImageResolver(view, vaultAttachmentUrlResolver(noteId));
    setLinkOpener(view, (href) => openVaultAttachmentLink(href, noteId));
  });
  return () => {
    hasEnded = true;
    setVaultImageResolver(view, null);
    setLinkOpener(view, null);
  };
}
