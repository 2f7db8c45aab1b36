/** What the played model knows to talk about. The workbench offers these. */
import type { Conversation } from '../conversation';
import { garden } from './garden';

export const CONVERSATIONS: readonly Conversation[] = [garden];
