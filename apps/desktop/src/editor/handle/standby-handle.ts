/** What hosts see in place of the handle until the editor is there. It never comes to life: ask for the handle again. */
import { DEFAULT_DOC_TEXT_PREFS } from '@host-shared/document-text';
import { EMPTY_PAYLOAD } from '@/text/clipboard/portable-clipboard';
import { DEFAULT_FORMAT_STATE } from '../document/selected-formats';
import type { EditorHandle } from './editor-handle';

export function createStandbyEditorHandle(): EditorHandle {
  const nothing = () => {};
  const noText = () => '';
  const no = () => false;
  const notYet = () => {
    throw new Error('Editor not yet initialized — use onEditorReady callback.');
  };
  return {
    get view(): never {
      throw new Error('editor view unavailable');
    },
    getBodyMarkdown: noText,
    getMarkdown: noText,
    getDocumentMarkdown: noText,
    getText: noText,
    getBodyContextStats: () => ({ chars: 0, empty: true }),
    getDocTextPrefs: () => ({ ...DEFAULT_DOC_TEXT_PREFS }),
    setDocTextPrefs: nothing,
    setBodyMarkdown: nothing,
    setMarkdown: nothing,
    setDocumentMarkdown: nothing,
    normalizeBodyMarkdown: noText,
    getBodyStructureKey: noText,
    getTextForBodyMarkdown: noText,

    isSelectionEmpty: () => true,
    getSelectedText: noText,
    getSelectedMarkdown: noText,
    getHtml: noText,
    getClipboardPayload: () => EMPTY_PAYLOAD,
    getBodyMarkdownWithCursorMarker: notYet,
    getBodyMarkdownWithSelectionMarkers: notYet,
    selectAll: nothing,
    deleteSelection: nothing,
    focus: nothing,

    insertMarkdown: nothing,
    insertMarkdownAt: nothing,
    insertMarkdownAtStart: nothing,
    insertMarkdownAtEnd: nothing,
    insertHtmlAtCursor: nothing,
    insertHtmlAt: nothing,

    undo: no,
    redo: no,

    getActiveFormats: () => DEFAULT_FORMAT_STATE,
    isActive: no,
    toggle: nothing,
    transformCase: nothing,
    setTextColor: nothing,
    setHighlight: nothing,
    setFontFamily: nothing,
    setFontSize: nothing,

    applyFormatPreset: no,
    clearFormatPreset: no,
    captureFormatPresetOperations: () => [],
    getFormatPresetCoverage: () => 'none',

    toggleBlock: nothing,
    indent: nothing,
    setAlign: nothing,
    setOrderedListStart: nothing,
    setHorizontalRule: nothing,
    insertCallout: nothing,
    insertToggle: nothing,
    insertAttachment: nothing,

    toggleLink: nothing,
    getLinkContext: () => null,
    setLink: nothing,

    insertTable: nothing,
    isInTable: no,
    getActiveTableRect: () => null,
    addTableRow: nothing,
    addTableColumn: nothing,
    deleteTableRow: nothing,
    deleteTableColumn: nothing,
    deleteTable: nothing,
    setTableAlign: nothing,
    getActiveCellPos: () => null,
    getActiveCellColumn: () => null,
    getSelectedCellRange: () => null,
    selectionCoversCell: no,
    getActiveCellTable: () => null,
    insertTableFormula: nothing,
    applyCellFormula: nothing,
    applyColumnFormula: no,
    insertTableSumRow: nothing,
    formatTableCells: nothing,
    autoFitTableColumns: nothing,
    setUniformTableColumns: nothing,
    setTableColumnWidth: nothing,
    reorderTable: no,
    canReorderTable: no,
  };
}
