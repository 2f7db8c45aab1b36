/** Every table of texts of this floor, each under the name of its feature. */
import { activityTexts } from './activity/activity-texts';
import { screenTexts } from './screen/screen-texts';
import { openNoteTexts } from './tools/open-note-texts';
import { actionTexts } from './actions/action-texts';
import { handlerTexts } from './actions/handlers/handler-texts';
import { approvalTexts } from './approval/approval-texts';
import { conversationTexts } from './conversation/conversation-texts';
import { turnTexts } from './turn/turn-texts';
import { attachmentTexts } from './attachments/attachment-texts';

export const ASSISTANT_TEXTS = {
  activity: activityTexts,
  screen: screenTexts,
  openNote: openNoteTexts,
  action: actionTexts,
  handler: handlerTexts,
  approval: approvalTexts,
  turn: turnTexts,
  conversation: conversationTexts,
  attachment: attachmentTexts,
};
