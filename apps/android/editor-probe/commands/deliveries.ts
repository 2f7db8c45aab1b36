/** Commands by which the app writes into the note, takes its texts back, and asks where the person is before it does. */
import { sendAssistantContext, sendCaptureContext } from '../deliveries/contexts';
import { insertDelivery } from '../deliveries/insert';
import { retractDeliveries } from '../deliveries/retract';
import type { CommandTable } from './command-table';

export const deliveryCommands: CommandTable = {
  insert: insertDelivery,
  retract: ({ ids }, { view }) => retractDeliveries(view, Array.isArray(ids) ? ids.map(String) : []),
  captureContext: sendCaptureContext,
  assistantContext: sendAssistantContext,
};
