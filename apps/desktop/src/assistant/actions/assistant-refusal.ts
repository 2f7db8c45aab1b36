import { translateNow } from '../translate';

/** Thrown by an action that can't do what it was asked: the person reads the message, and the model the reason. */
export class AssistantRefusal extends Error {
  override readonly name = 'AssistantRefusal';

  constructor(readonly reason: string) {
    super(translateNow('assistant.noteTranscription.refused'));
  }
}
