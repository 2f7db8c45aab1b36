/**
 * Every plugin of the note editor, in its one order: earlier plugins see keys and pastes first, and transforms of the
 * Markdown run as they stand here. This module alone knows them all. A comment keeps the place of what isn't built yet.
 */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import { clipboard } from '@milkdown/kit/plugin/clipboard';
import { gapCursorPlugin } from '@milkdown/kit/plugin/cursor';
import { history, historyKeymap } from '@milkdown/kit/plugin/history';
import {
  commonmark,
  emphasisStarInputRule,
  hardbreakClearMarkPlugin,
  inlineNodesCursorPlugin,
  strongInputRule,
  syncHeadingIdPlugin,
  syncListOrderPlugin,
} from '@milkdown/kit/preset/commonmark';
import { gfm, keepTableAlignPlugin, strikethroughInputRule, wrapInTaskListInputRule } from '@milkdown/kit/preset/gfm';
import type { Plugin } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { markRunPass } from './markdown/mark-runs';
import { sourceMarkdownPlugin } from './markdown/source-markdown-plugin';
import { caretControlsPlugin } from './plugins/caretControls';
import { composeOverNodesPlugin } from './plugins/composeOverNodes';
import { dropCursorPlugin } from './plugins/dropCursor';
import { emptyListItemPlugin } from './plugins/emptyListItem';
import { formatInputRules } from './plugins/formatInputRules';
import { formatWhileComposingPlugin } from './plugins/formatWhileComposing';
import { historyKeysPlugin } from './plugins/historyKeys';
import { imageView } from './plugins/image-resize/imageView';
import { linkKeymapPlugin } from './plugins/linkKeymap';
import { primaryPasteGuardPlugin } from './plugins/primaryPasteGuard';
import { tableView } from './plugins/tableView';
import { trailingParagraphPlugin } from './plugins/trailing/trailingParagraph';
import { transcriptEditableTailPlugin } from './plugins/trailing/transcriptEditableTail';
import { hardbreakClearMarksPlugin } from './plugins/upkeep/hardbreakClearMarks';
import { headingIdsPlugin } from './plugins/upkeep/headingIds';
import { listOrderSyncPlugin } from './plugins/upkeep/listOrderSync';
import { forceBracketLinks, linkEscapesTransform, withSafeLinkMark } from './schema/links';
import { blankLinesInItems, noteListItemSchema, noteOrderedListSchema } from './schema/lists';
import { markdownConventions } from './markdown/conventions';
import { escapedMarkdownConventionMark, markdownConventionMark } from './schema/markdownConvention';
import { markdownConventionMarksPlugin } from './plugins/conventionMarks';
import { wikiLinkNode } from './schema/wikiLink';
import { spoilerRevealPlugin } from './plugins/spoilerReveal';
import { alignedParagraphSchema, blockAlignTransform } from './schema/blockLayout';
import { collapsibleHeadingSchema, headingCollapsedTransform } from './schema/collapsibleHeading';
import {
  escapeTextWithAngle,
  fontFamilySchema,
  fontSizeSchema,
  hideBareInlineTags,
  highlightSchema,
  inlineHtmlWriter,
  revealSchema,
  spoilerSchema,
  subscriptSchema,
  superscriptSchema,
  textColorSchema,
  underlineKeymap,
  underlineSchema,
} from './schema/inlineHtml';
import { inlineHtmlTransform } from './schema/inlineHtmlReader';
import { noteHardbreakSchema } from './schema/hardbreak';
import { htmlCommentNode } from './schema/htmlComment';
import { noteDocumentSchema } from './schema/noteDocument';
import { storedHtmlBlocksTransform } from './schema/storedHtmlBlocks';
import { noteTableSchema } from './schema/tables';
import { transcriptionBlockSchema, transcriptionBodySchema, transcriptTurnSchema } from './schema/transcription';
import { calloutMarkdown } from './schema/calloutMarkdown';
import { calloutBlockSchema } from './schema/calloutBlock';
import { toggleBlockSchema } from './schema/toggleBlock';
import { calloutViewPlugin } from './plugins/callout/calloutView';
import { toggleViewPlugin } from './plugins/toggle/toggleView';
import { toggleListKeymapPlugin } from './plugins/toggle/toggleListKeymap';
import { headingFoldPlugin } from './plugins/fold/headingFold';
import { headingFoldKeymapPlugin } from './plugins/fold/headingFoldKeymap';
import { lazyBlocksPlugin } from './plugins/lazy/lazyBlocks';
import { caretScrollPlugin } from './plugins/upkeep/caretScroll';
import { usageMomentsPlugin } from './plugins/upkeep/usageMoments';
import { blockDirectionPlugin } from './plugins/upkeep/blockDirection';
import { selectAllKeymapPlugin } from './plugins/upkeep/selectAllKeymap';
import { emptyNotePlaceholderPlugin } from './plugins/upkeep/emptyNotePlaceholder';
import { listKeymapPlugin } from './plugins/lists/listKeymap';
import { taskItemPlugin } from './plugins/tasks/taskItem';
import { taskInputRule } from './plugins/tasks/taskInputRule';
import { codeBlockExitPlugin } from './plugins/code/codeBlockExit';
import { codeBlockHighlightPlugin } from './plugins/code/codeBlockHighlight';
import { blockHandlePlugin } from './plugins/blockHandle';
import { blockDragSourcePlugin } from './plugins/blocks/blockDragSource';
import { tableFormulaPlugin } from './plugins/tables/tableFormula';
import { columnResizePlugin } from './plugins/tables/columnResize';
import { tableAlignmentPlugin } from './plugins/tables/tableAlignment';
import { formatStatePlugin } from './plugins/formatState';
import { multiSelectionPlugin } from './plugins/multiSelection';
import { keptSelectionPlugin } from './plugins/keptSelection';

/** What a plugin needs of the one editor that it serves. */
export interface PluginListOptions {
  /** Hears what changed, to tell the host about it. */
  readonly changeEmitter?: Plugin;
  /** Hands every edit to the host before it applies. No filter stands behind it. */
  readonly journalFilter?: Plugin;
}

/**
 * Builds a new array on each call, while the imported plugins it lists are the same objects for
 * every editor; only the two options belong to one. Where the options stand matters.
 * `changeEmitter` comes behind the history keys and ahead of the paste guard and the clipboard.
 * `journalFilter` comes last because ProseMirror asks the transaction filters in plugin order and
 * stops at the first refusal: the host then hears only of edits that the others let through. A
 * filter placed behind it could still refuse an edit that the host had already been handed.
 */
export function notePlugins({ changeEmitter, journalFilter }: PluginListOptions): MilkdownPlugin[] {
  // The presets come first because in Milkdown a node or mark registered later replaces an earlier
  // one with the same id; a schema meant to replace a preset's must stay behind it. What is taken
  // out of a preset would otherwise work beside its successor: `taskInputRule` is the very object
  // that is removed from `gfm` as `wrapInTaskListInputRule`, so without the removal it would be
  // listed twice. `historyKeymap` is spread because it is a list itself, while `history` holds its
  // entries one by one, and `without` compares single entries.
  const plugins = [
    without(
      commonmark,
      emphasisStarInputRule,
      strongInputRule,
      hardbreakClearMarkPlugin,
      // Its timer breaks off a word that is composed between two chips. The view draws such a caret by itself.
      inlineNodesCursorPlugin,
      syncHeadingIdPlugin,
      syncListOrderPlugin,
    ),
    hardbreakClearMarksPlugin,
    headingIdsPlugin,
    listOrderSyncPlugin,
    noteDocumentSchema,
    without(gfm, keepTableAlignPlugin, strikethroughInputRule, wrapInTaskListInputRule),
    taskInputRule,
    tableAlignmentPlugin,

    // The Markdown of a note, read and written
    markdownConventions,
    linkEscapesTransform,
    forceBracketLinks,
    blankLinesInItems,
    wikiLinkNode,
    markdownConventionMark,
    escapedMarkdownConventionMark,
    markdownConventionMarksPlugin,
    inlineHtmlTransform,
    inlineHtmlWriter,
    escapeTextWithAngle,
    hideBareInlineTags,
    markRunPass,
    sourceMarkdownPlugin,
    storedHtmlBlocksTransform,
    columnResizePlugin,
    calloutMarkdown,
    blockAlignTransform,
    headingCollapsedTransform,
    noteHardbreakSchema,

    // Formats
    formatInputRules,
    underlineSchema,
    underlineKeymap,
    subscriptSchema,
    superscriptSchema,
    spoilerSchema,
    spoilerRevealPlugin,
    textColorSchema,
    highlightSchema,
    fontFamilySchema,
    fontSizeSchema,

    // Blocks
    imageView,
    noteTableSchema,
    tableView,
    alignedParagraphSchema,
    collapsibleHeadingSchema,
    headingFoldPlugin,
    lazyBlocksPlugin,
    noteOrderedListSchema,
    noteListItemSchema,
    emptyListItemPlugin,

    without(history, ...historyKeymap),
    historyKeysPlugin,
    ownPlugin(changeEmitter),
    usageMomentsPlugin,
    // Before the clipboard, which takes every paste.
    primaryPasteGuardPlugin,
    clipboard,
    gapCursorPlugin,
    dropCursorPlugin,
    trailingParagraphPlugin,
    revealSchema,
    transcriptionBlockSchema,
    transcriptionBodySchema,
    transcriptTurnSchema,
    transcriptEditableTailPlugin,
    calloutBlockSchema,
    calloutViewPlugin,
    htmlCommentNode,
    toggleBlockSchema,
    toggleViewPlugin,

    // Behaviour
    tableFormulaPlugin,
    codeBlockExitPlugin,
    codeBlockHighlightPlugin,
    blockDirectionPlugin,
    selectAllKeymapPlugin,
    blockHandlePlugin,
    blockDragSourcePlugin,
    multiSelectionPlugin,
    keptSelectionPlugin,
    caretScrollPlugin,
    linkKeymapPlugin,
    toggleListKeymapPlugin,
    taskItemPlugin,
    listKeymapPlugin,
    headingFoldKeymapPlugin,
    formatStatePlugin,
    emptyNotePlaceholderPlugin,
    caretControlsPlugin,
    composeOverNodesPlugin,
    formatWhileComposingPlugin,

    ownPlugin(journalFilter),
  ];
  // Entries are single plugins or lists of them, so they are flattened before `withSafeLinkMark`
  // gets them: `[a, [b, c], []]` becomes `[a, b, c]`. Only one level is opened, so a list inside a
  // list would stay nested. Flattening keeps the order, and a list's members take the place where
  // the list stood.
  return withSafeLinkMark(plugins.flat());
}

/**
 * Turns a bare ProseMirror plugin into a list that `notePlugins` can flatten in place. `$prose`
 * gets the caller's finished instance, not a recipe for a new one, so whatever that instance holds
 * on to stays with the caller. The two options must be different instances, because ProseMirror
 * throws when the same plugin key occurs twice in one state.
 */
function ownPlugin(plugin: Plugin | undefined): MilkdownPlugin[] {
  // An absent option becomes an empty list, not `undefined`, which `flat` would keep as an entry.
  // Without a `changeEmitter`, `usageMomentsPlugin` simply follows `historyKeysPlugin`, and
  // nothing else moves.
  return plugin ? [$prose(() => plugin)] : [];
}

/**
 * Gives a preset without the named members, in the preset's own order. Members are matched by
 * identity, so each must be the very object that the preset holds. One that the preset doesn't
 * hold is passed over silently: nothing is removed and nothing throws.
 */
function without(preset: readonly MilkdownPlugin[], ...left: readonly MilkdownPlugin[]): MilkdownPlugin[] {
  // `filter` makes a new array, which matters because the presets are shared module values:
  // cutting members out in place would change them for every other importer. With `[a, b, c]` and
  // `b` left out, the result is `[a, c]`.
  return preset.filter((plugin) => !left.includes(plugin));
}
