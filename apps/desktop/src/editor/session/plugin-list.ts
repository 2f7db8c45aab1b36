/**
 * Every plugin of the note editor, in its one order: earlier plugins see keys and pastes first, and transforms of the
 * Markdown run as they stand here. This module alone knows them all. A comment keeps the place of what isn't built yet.
 */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import { gapCursorPlugin } from '@milkdown/kit/plugin/cursor';
import { history, historyKeymap } from '@milkdown/kit/plugin/history';
import {
  commonmark,
  createCodeBlockInputRule,
  emphasisStarInputRule,
  emphasisUnderscoreInputRule,
  hardbreakClearMarkPlugin,
  inlineNodesCursorPlugin,
  insertHrInputRule,
  insertImageInputRule,
  strongInputRule,
  syncHeadingIdPlugin,
  syncListOrderPlugin,
} from '@milkdown/kit/preset/commonmark';
import {
  gfm,
  keepTableAlignPlugin,
  strikethroughInputRule,
  tableEditingPlugin as frameworkTableEditingPlugin,
  tablePasteRule,
  wrapInTaskListInputRule,
} from '@milkdown/kit/preset/gfm';
import type { Plugin } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { followedPlacesPlugin } from '../document/followed-place';
import { blockDragSourcePlugin } from '../drag/blockDragSource';
import { markdownConventions } from '../markdown/syntax/conventions';
import { imageParagraphsTransform } from '../markdown/image-paragraphs';
import { markRunPass } from '../markdown/mark-runs';
import { sourceMarkdownPlugin } from '../markdown/source-markdown-plugin';
import { attachmentViewPlugin } from '../plugins/attachments/attachment-view';
import { ghostStatePlugin } from '../plugins/autocomplete/ghost-text-state';
import { calloutViewPlugin } from '../plugins/callout/callout-view';
import { largePastePlugin } from '../plugins/clipboard/large-paste';
import { codeBlockHighlightPlugin } from '../plugins/code/code-block-highlight';
import { codeBlockRule } from '../plugins/code/code-block-rule';
import { drawingAnchorPlugin } from '../plugins/drawing/drawing-anchor';
import { headingFoldPlugin } from '../plugins/fold/heading-fold';
import { formatCommandsPlugin } from '../plugins/formats/format-commands';
import { formatInputRules } from '../plugins/formats/format-input-rules';
import { formatStatePlugin } from '../plugins/formats/format-state';
import { spoilerRevealPlugin } from '../plugins/formats/spoiler-reveal';
import { imageBlockPlugin } from '../plugins/images/image-block';
import { imageViewPlugin } from '../plugins/images/image-view';
import { lazyBlocksPlugin } from '../plugins/lazy/lazy-blocks';
import { itemMarkerRule, quoteMarkerRule } from '../plugins/lists/item-marker-rule';
import { officeAnchorIntegrityPlugin, officePastePlugin } from '../plugins/office/office-anchor-integrity';
import { primaryPasteGuardPlugin } from '../plugins/primary-paste-guard';
import { caretControlsPlugin } from '../plugins/selection/caret-controls';
import { caretScrollPlugin } from '../plugins/selection/caret-scroll';
import { keptSelectionPlugin } from '../plugins/selection/kept-selection';
import { multiSelectionPlugin } from '../plugins/selection/multi-selection';
import { selectAllKeymapPlugin } from '../plugins/selection/select-all-keymap';
import { tableUpkeepPlugin } from '../plugins/tables/table-upkeep';
import { tableEditingPlugin } from '../plugins/tables/table-editing';
import { tableFormulaPlugin } from '../plugins/tables/table-formula';
import { tableRule } from '../plugins/tables/table-rule';
import { tableView } from '../plugins/tables/table-view';
import { slashMenuPlugin } from '../plugins/slash/slash-menu';
import { taskInputRule } from '../plugins/tasks/task-input-rule';
import { taskItemPlugin } from '../plugins/tasks/task-item';
import { toggleViewPlugin } from '../plugins/toggle/toggle-view';
import { trailingParagraphPlugin } from '../plugins/trailing/trailing-paragraph';
import { transcriptEditableTailPlugin } from '../plugins/trailing/transcript-editable-tail';
import { transcriptLinkRulePlugin } from '../plugins/transcript/transcript-link-rule';
import { transcriptViewPlugin } from '../plugins/transcript/transcript-view';
import { dividerRule } from '../plugins/typing/divider-rule';
import { withoutJoiningKeys } from '../plugins/typing/framework-keys';
import { pausedWordPlugin } from '../plugins/typing/paused-word';
import { tabKeyPlugin } from '../plugins/typing/tab-key';
import { typedRulesPlugin } from '../plugins/typing/typed-rules';
import { blockDirectionPlugin } from '../plugins/upkeep/block-direction';
import { markdownConventionMarksPlugin } from '../plugins/upkeep/convention-marks';
import { emptyNotePlaceholderPlugin } from '../plugins/upkeep/empty-note-placeholder';
import { hardbreakClearMarksPlugin } from '../plugins/upkeep/hardbreak-clear-marks';
import { headingIdsPlugin } from '../plugins/upkeep/heading-ids';
import { listOrderSyncPlugin } from '../plugins/upkeep/list-order-sync';
import { usageMomentsPlugin } from '../plugins/upkeep/usage-moments';
import { wikiLinkPlugin } from '../plugins/wiki/wiki-link';
import { alignedParagraphSchema, blockAlignTransform } from '../schema/block-layout';
import { calloutMarkdown } from '../schema/callout-block';
import { collapsibleHeadingSchema, headingCollapsedTransform } from '../schema/collapsible-heading';
import { noteHardbreakSchema } from '../schema/hardbreak';
import { imageInputRule, noteImageSchema } from '../schema/image-schema';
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
  underlineSchema,
} from '../schema/inline-html';
import { inlineHtmlTransform } from '../schema/inline-html-reader';
import { forceBracketLinks, linkEscapesTransform, withSafeLinkMark } from '../schema/links';
import { blankLinesInItems, noteListItemSchema, noteOrderedListSchema } from '../schema/lists';
import { escapedMarkdownConventionMark, markdownConventionMark } from '../schema/markdown-convention';
import { noteDocumentSchema } from '../schema/note-document';
import { officeAnchorSchemas, officeAnchorTransform } from '../schema/office-anchor';
import { cellBreaksTransform } from '../schema/office-table/cell-markdown';
import { officeTablesTransform } from '../schema/office-table/table-from-html';
import { storedBlockSchemas, storedHtmlReader } from '../schema/stored-html-blocks';
import {
  noteTableCellSchema,
  noteTableHeaderRowSchema,
  noteTableHeaderSchema,
  noteTableSchema,
} from '../schema/tables';
import { wikiLinkNode } from '../schema/wiki-link';
import { type LatePlugins, latePlugin } from './late-plugins';

/** What a plugin needs of the one editor that it serves. */
export interface PluginListOptions {
  /** Lists that open at the caret of a window. While one is open, arrows and Enter are for it before all others. */
  readonly caretLists?: readonly Plugin[];
  /** Hears what changed, to tell the host about it. */
  readonly changeEmitter?: Plugin;
  /** The plugins that only help to edit, where they are at hand. Else they come once the note is on screen. */
  readonly editing?: LatePlugins;
  /** Keeps notes to letters and lines whose files hold nothing else. */
  readonly textOnly?: Plugin;
  /** The find bar, where no app around the note brings its own. */
  readonly find?: Plugin;
  /** What a grammar check found, where the app around the note doesn't draw it itself. */
  readonly grammar?: Plugin;
  /** What the host shows and watches in the note, behind the editor's own behaviour. */
  readonly hostPlugins?: readonly Plugin[];
  /** Hands every edit to the host before it applies. No filter stands behind it. */
  readonly journalFilter?: Plugin;
  /** Catches what is typed before the note can be edited. */
  readonly lockedTyping?: Plugin;
  /** Reviews what an assistant proposes, where one can. */
  readonly review?: MilkdownPlugin;
  /** What only a window shows: work under way, dictated words, what an assistant does with a selection. */
  readonly windowOnly?: readonly MilkdownPlugin[];
}

export function notePlugins({
  caretLists = [],
  textOnly,
  changeEmitter,
  editing,
  find,
  grammar,
  hostPlugins = [],
  journalFilter,
  lockedTyping,
  review,
  windowOnly = [],
}: PluginListOptions): MilkdownPlugin[] {
  const late = (name: keyof LatePlugins) => editing?.[name] ?? latePlugin(name);
  const plugins = [
    ownPlugin(textOnly),
    // Their keys count only while a list or a suggestion is shown, and then before all others.
    caretLists.map((plugin) => $prose(() => plugin)),
    slashMenuPlugin,
    late('ghostTextPlugin'),
    ghostStatePlugin,
    without(
      commonmark,
      emphasisStarInputRule,
      emphasisUnderscoreInputRule,
      strongInputRule,
      insertHrInputRule,
      insertImageInputRule,
      createCodeBlockInputRule,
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
    without(
      gfm,
      keepTableAlignPlugin,
      strikethroughInputRule,
      frameworkTableEditingPlugin,
      tablePasteRule,
      wrapInTaskListInputRule,
    ),
    taskInputRule,
    itemMarkerRule,
    quoteMarkerRule,
    late('tablePastePlugin'),
    tableEditingPlugin,
    tableUpkeepPlugin,
    dividerRule,
    tableRule,
    codeBlockRule,

    // The Markdown of a note, read and written
    cellBreaksTransform,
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
    officeAnchorTransform,
    officeAnchorSchemas,
    // Behind the anchors, which it would take for comments.
    storedHtmlReader,
    late('columnResizePlugin'),
    calloutMarkdown,
    blockAlignTransform,
    headingCollapsedTransform,
    officeTablesTransform,
    noteHardbreakSchema,

    // Formats
    formatCommandsPlugin,
    formatInputRules,
    underlineSchema,
    subscriptSchema,
    superscriptSchema,
    spoilerSchema,
    spoilerRevealPlugin,
    textColorSchema,
    highlightSchema,
    fontFamilySchema,
    fontSizeSchema,

    // Blocks
    // Before all that Enter does beside them.
    late('blockControlsPlugin'),
    noteImageSchema,
    imageInputRule,
    imageViewPlugin,
    imageParagraphsTransform,
    imageBlockPlugin,
    late('besideImagePlugin'),
    drawingAnchorPlugin,
    noteTableSchema,
    noteTableHeaderRowSchema,
    noteTableHeaderSchema,
    noteTableCellSchema,
    tableView,
    alignedParagraphSchema,
    collapsibleHeadingSchema,
    headingFoldPlugin,
    lazyBlocksPlugin,
    noteOrderedListSchema,
    noteListItemSchema,
    late('emptyListItemPlugin'),

    without(history, ...historyKeymap),
    late('historyKeysPlugin'),
    ownPlugin(changeEmitter),
    usageMomentsPlugin,
    // Before the Markdown paste, which takes every paste.
    primaryPasteGuardPlugin,
    officePastePlugin,
    late('portableClipboardPlugin'),
    late('keptBlocksPlugin'),
    late('markdownPastePlugin'),
    followedPlacesPlugin,
    late('imageDropPlugin'),
    largePastePlugin,
    gapCursorPlugin,
    late('dropCursorPlugin'),
    trailingParagraphPlugin,
    revealSchema,
    storedBlockSchemas,
    officeAnchorIntegrityPlugin,
    transcriptViewPlugin,
    late('turnKeysPlugin'),
    transcriptLinkRulePlugin,
    transcriptEditableTailPlugin,
    calloutViewPlugin,
    toggleViewPlugin,
    attachmentViewPlugin,

    // Behaviour
    // Before all else that Tab does.
    windowOnly,
    ownPlugin(find),
    tableFormulaPlugin,
    late('codeBlockExitPlugin'),
    codeBlockHighlightPlugin,
    blockDirectionPlugin,
    selectAllKeymapPlugin,
    late('blockHandlePlugin'),
    late('deleteLineKeyPlugin'),
    blockDragSourcePlugin,
    multiSelectionPlugin,
    late('wheelWhileSelectingPlugin'),
    keptSelectionPlugin,
    review ? [review] : [],
    caretScrollPlugin,
    ownPlugin(grammar),
    late('linkKeymapPlugin'),
    late('correctedAddressPlugin'),
    late('typedAddressPlugin'),
    wikiLinkPlugin,
    late('toggleListKeymapPlugin'),
    taskItemPlugin,
    late('listKeymapPlugin'),
    late('headingFoldKeymapPlugin'),
    late('boxLinesPlugin'),
    withoutJoiningKeys,
    late('joinKeysPlugin'),
    late('screenKeyboardPlugin'),
    pausedWordPlugin,
    late('dividerKeysPlugin'),
    tabKeyPlugin,
    formatStatePlugin,
    emptyNotePlaceholderPlugin,
    caretControlsPlugin,
    late('composeOverNodesPlugin'),
    late('composeInLinkPlugin'),
    late('formatWhileComposingPlugin'),
    typedRulesPlugin,
    late('formatKeysPlugin'),

    hostPlugins.map((plugin) => $prose(() => plugin)),
    ownPlugin(lockedTyping),
    ownPlugin(journalFilter),
  ];
  return withSafeLinkMark(plugins.flat());
}

function ownPlugin(plugin: Plugin | undefined): MilkdownPlugin[] {
  return plugin ? [$prose(() => plugin)] : [];
}

function without(preset: readonly MilkdownPlugin[], ...left: readonly MilkdownPlugin[]): MilkdownPlugin[] {
  return preset.filter((plugin) => !left.includes(plugin));
}
