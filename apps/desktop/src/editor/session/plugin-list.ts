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
import { blockDragSourcePlugin } from '../drag/blockDragSource';
import { markdownConventions } from '../markdown/conventions';
import { imageParagraphsTransform } from '../markdown/image-paragraphs';
import { markRunPass } from '../markdown/mark-runs';
import { sourceMarkdownPlugin } from '../markdown/source-markdown-plugin';
import { formatKeysPlugin } from '../handle/format-keys';
import { attachmentViewPlugin } from '../plugins/attachments/attachmentView';
import { ghostTextPlugin } from '../plugins/autocomplete/ghostText';
import { blockHandlePlugin } from '../plugins/blocks/blockHandle';
import { calloutViewPlugin } from '../plugins/callout/calloutView';
import { keptBlocksPlugin } from '../plugins/clipboard/keptBlocks';
import { largePastePlugin } from '../plugins/clipboard/largePaste';
import { markdownPastePlugin } from '../plugins/clipboard/markdownPaste';
import { portableClipboardPlugin } from '../plugins/clipboard/portableClipboard';
import { codeBlockExitPlugin } from '../plugins/code/codeBlockExit';
import { codeBlockHighlightPlugin } from '../plugins/code/codeBlockHighlight';
import { codeBlockRule } from '../plugins/code/codeBlockRule';
import { drawingAnchorPlugin } from '../plugins/drawing/drawingAnchor';
import { dropCursorPlugin } from '../plugins/dropCursor';
import { headingFoldPlugin } from '../plugins/fold/headingFold';
import { headingFoldKeymapPlugin } from '../plugins/fold/headingFoldKeymap';
import { formatCommandsPlugin } from '../plugins/formats/formatCommands';
import { formatInputRules } from '../plugins/formats/formatInputRules';
import { formatStatePlugin } from '../plugins/formats/formatState';
import { formatWhileComposingPlugin } from '../plugins/formats/formatWhileComposing';
import { linkKeymapPlugin } from '../plugins/formats/linkKeymap';
import { spoilerRevealPlugin } from '../plugins/formats/spoilerReveal';
import { historyKeysPlugin } from '../plugins/historyKeys';
import { besideImagePlugin } from '../plugins/images/besideImage';
import { imageBlockPlugin } from '../plugins/images/imageBlock';
import { imageViewPlugin } from '../plugins/images/imageView';
import { imageDropPlugin } from '../plugins/images/imageDrop';
import { lazyBlocksPlugin } from '../plugins/lazy/lazyBlocks';
import { emptyListItemPlugin } from '../plugins/lists/emptyListItem';
import { itemMarkerRule } from '../plugins/lists/itemMarkerRule';
import { listKeymapPlugin } from '../plugins/lists/listKeymap';
import { officeAnchorIntegrityPlugin, officePastePlugin } from '../plugins/office/officeAnchorIntegrity';
import { primaryPasteGuardPlugin } from '../plugins/primaryPasteGuard';
import { caretControlsPlugin } from '../plugins/selection/caretControls';
import { caretScrollPlugin } from '../plugins/selection/caretScroll';
import { composeOverNodesPlugin } from '../plugins/selection/composeOverNodes';
import { keptSelectionPlugin } from '../plugins/selection/keptSelection';
import { multiSelectionPlugin } from '../plugins/selection/multiSelection';
import { selectAllKeymapPlugin } from '../plugins/selection/selectAllKeymap';
import { columnResizePlugin } from '../plugins/tables/columnResize';
import { tableUpkeepPlugin } from '../plugins/tables/tableUpkeep';
import { tableEditingPlugin } from '../plugins/tables/tableEditing';
import { tableFormulaPlugin } from '../plugins/tables/tableFormula';
import { tablePastePlugin } from '../plugins/tables/tablePaste';
import { tableView } from '../plugins/tables/tableView';
import { slashMenuPlugin } from '../plugins/slash/slashMenu';
import { taskInputRule } from '../plugins/tasks/taskInputRule';
import { taskItemPlugin } from '../plugins/tasks/taskItem';
import { toggleListKeymapPlugin } from '../plugins/toggle/toggleListKeymap';
import { toggleViewPlugin } from '../plugins/toggle/toggleView';
import { trailingParagraphPlugin } from '../plugins/trailing/trailingParagraph';
import { transcriptEditableTailPlugin } from '../plugins/trailing/transcriptEditableTail';
import { transcriptLinkRulePlugin } from '../plugins/transcript/transcriptLinkRule';
import { transcriptViewPlugin } from '../plugins/transcript/transcriptView';
import { boxLinesPlugin } from '../plugins/typing/boxLines';
import { dividerKeysPlugin } from '../plugins/typing/dividerKeys';
import { dividerRule } from '../plugins/typing/dividerRule';
import { joinKeysPlugin } from '../plugins/typing/joinKeys';
import { pausedWordPlugin } from '../plugins/typing/pausedWord';
import { screenKeyboardPlugin } from '../plugins/typing/screenKeyboard';
import { tabKeyPlugin } from '../plugins/typing/tabKey';
import { typedRulesPlugin } from '../plugins/typing/typedRules';
import { blockDirectionPlugin } from '../plugins/upkeep/blockDirection';
import { markdownConventionMarksPlugin } from '../plugins/upkeep/conventionMarks';
import { emptyNotePlaceholderPlugin } from '../plugins/upkeep/emptyNotePlaceholder';
import { hardbreakClearMarksPlugin } from '../plugins/upkeep/hardbreakClearMarks';
import { headingIdsPlugin } from '../plugins/upkeep/headingIds';
import { listOrderSyncPlugin } from '../plugins/upkeep/listOrderSync';
import { usageMomentsPlugin } from '../plugins/upkeep/usageMoments';
import { wikiLinkPlugin } from '../plugins/wiki/wikiLink';
import { alignedParagraphSchema, blockAlignTransform } from '../schema/blockLayout';
import { calloutMarkdown } from '../schema/calloutBlock';
import { collapsibleHeadingSchema, headingCollapsedTransform } from '../schema/collapsibleHeading';
import { noteHardbreakSchema } from '../schema/hardbreak';
import { imageInputRule, noteImageSchema } from '../schema/imageSchema';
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
} from '../schema/inlineHtml';
import { inlineHtmlTransform } from '../schema/inlineHtmlReader';
import { forceBracketLinks, linkEscapesTransform, withSafeLinkMark } from '../schema/links';
import { blankLinesInItems, noteListItemSchema, noteOrderedListSchema } from '../schema/lists';
import { escapedMarkdownConventionMark, markdownConventionMark } from '../schema/markdownConvention';
import { noteDocumentSchema } from '../schema/noteDocument';
import { officeAnchorSchemas, officeAnchorTransform } from '../schema/officeAnchor';
import { cellBreaksTransform } from '../schema/office-table/cellMarkdown';
import { officeTablesTransform } from '../schema/office-table/tableFromHtml';
import { storedBlockSchemas, storedHtmlReader } from '../schema/storedHtmlBlocks';
import {
  noteTableCellSchema,
  noteTableHeaderRowSchema,
  noteTableHeaderSchema,
  noteTableSchema,
} from '../schema/tables';
import { wikiLinkNode } from '../schema/wikiLink';

/** What a plugin needs of the one editor that it serves. */
export interface PluginListOptions {
  /** Lists that open at the caret of a window. While one is open, arrows and Enter are for it before all others. */
  readonly caretLists?: readonly Plugin[];
  /** Hears what changed, to tell the host about it. */
  readonly changeEmitter?: Plugin;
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
  find,
  grammar,
  hostPlugins = [],
  journalFilter,
  lockedTyping,
  review,
  windowOnly = [],
}: PluginListOptions): MilkdownPlugin[] {
  const plugins = [
    ownPlugin(textOnly),
    // Their keys count only while a list or a suggestion is shown, and then before all others.
    caretLists.map((plugin) => $prose(() => plugin)),
    slashMenuPlugin,
    ghostTextPlugin,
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
    tablePastePlugin,
    tableEditingPlugin,
    tableUpkeepPlugin,
    dividerRule,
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
    columnResizePlugin,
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
    noteImageSchema,
    imageInputRule,
    imageViewPlugin,
    imageParagraphsTransform,
    imageBlockPlugin,
    besideImagePlugin,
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
    emptyListItemPlugin,

    without(history, ...historyKeymap),
    historyKeysPlugin,
    ownPlugin(changeEmitter),
    usageMomentsPlugin,
    // Before the Markdown paste, which takes every paste.
    primaryPasteGuardPlugin,
    officePastePlugin,
    portableClipboardPlugin,
    keptBlocksPlugin,
    markdownPastePlugin,
    imageDropPlugin,
    largePastePlugin,
    gapCursorPlugin,
    dropCursorPlugin,
    trailingParagraphPlugin,
    revealSchema,
    storedBlockSchemas,
    officeAnchorIntegrityPlugin,
    transcriptViewPlugin,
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
    codeBlockExitPlugin,
    codeBlockHighlightPlugin,
    blockDirectionPlugin,
    selectAllKeymapPlugin,
    blockHandlePlugin,
    blockDragSourcePlugin,
    multiSelectionPlugin,
    keptSelectionPlugin,
    review ? [review] : [],
    caretScrollPlugin,
    ownPlugin(grammar),
    linkKeymapPlugin,
    wikiLinkPlugin,
    toggleListKeymapPlugin,
    taskItemPlugin,
    listKeymapPlugin,
    headingFoldKeymapPlugin,
    boxLinesPlugin,
    joinKeysPlugin,
    screenKeyboardPlugin,
    pausedWordPlugin,
    dividerKeysPlugin,
    tabKeyPlugin,
    formatStatePlugin,
    emptyNotePlaceholderPlugin,
    caretControlsPlugin,
    composeOverNodesPlugin,
    formatWhileComposingPlugin,
    typedRulesPlugin,
    formatKeysPlugin,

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
