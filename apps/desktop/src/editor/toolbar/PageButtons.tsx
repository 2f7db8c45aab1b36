/** What the screen around a note offers in its bar. A button is there only for what the screen can do. */
import { useT } from '../menus/use-menu-texts';
import { SplitToggle } from './SplitToggle';
import { ToolbarButton } from './ToolbarButton';

export interface PageActions {
  readonly onTranscribe?: () => void;
  /** How many notes stand side by side. */
  readonly splitCount?: number;
  readonly onSetSplit?: (count: number) => void;
  /** Moves the note to the trash. */
  readonly onArchive?: () => void;
  readonly historyActive?: boolean;
  readonly onToggleHistory?: () => void;
  readonly onOpenAssistant?: () => void;
}

/** For the work with the note beside writing. */
export function WorkButtons({ onTranscribe, splitCount = 1, onSetSplit }: PageActions) {
  const t = useT();
  return (
    <>
      {onSetSplit && (
        <div className="qv-bar-group">
          <SplitToggle count={splitCount} onSet={onSetSplit} title={t('editor.tb.split')} />
        </div>
      )}
      {onTranscribe && (
        <div className="qv-bar-group">
          <ToolbarButton id="transcribe" title={t('editor.tb.transcribe')} leftIcon="graphic_eq" onClick={onTranscribe}>
            {t('editor.tb.transcribe')}
          </ToolbarButton>
        </div>
      )}
    </>
  );
}

/** For the note as a whole. */
export function NoteButtons({ onArchive, historyActive = false, onToggleHistory, onOpenAssistant }: PageActions) {
  const t = useT();
  if (!onArchive && !onToggleHistory && !onOpenAssistant) return null;
  return (
    <div className="qv-bar-group">
      {onArchive && (
        <ToolbarButton id="delete" title={t('entity.action.trash')} leftIcon="delete" onClick={onArchive} />
      )}
      {onToggleHistory && (
        <ToolbarButton
          id="history"
          title={t('editor.tb.history')}
          leftIcon="history"
          isOn={historyActive}
          onClick={onToggleHistory}
        />
      )}
      {onOpenAssistant && (
        <ToolbarButton id="ai" title={t('editor.tb.ai')} leftIcon="auto_awesome" onClick={onOpenAssistant} />
      )}
    </div>
  );
}
