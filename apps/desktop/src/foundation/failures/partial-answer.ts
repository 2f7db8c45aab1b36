/** An answer that failed after part of it had arrived: the part travels inside the failure. */
import { plainText } from './technical-text';

export class PartialAnswerError extends Error {
  constructor(
    cause: unknown,
    readonly partial: string,
  ) {
    super(plainText(cause), { cause });
    if (!(cause instanceof Error)) return;
    if (cause.name) this.name = cause.name;
    if (!cause.stack) return;
    this.stack = `${cause.stack}\n    ... length partial (${partial.length} chars) carried from here ...\n${this.stack}`;
  }
}

/** The part stands as the answer. */
export class KeptPartialAnswerError extends PartialAnswerError {
  readonly keptAnswer = true;
}

/** Wraps once only; without any text there is nothing to carry. */
export function withPartialAnswer(failure: unknown, partial: string): unknown {
  if (!partial.trim() || failure instanceof PartialAnswerError) return failure;
  return new PartialAnswerError(failure, partial);
}

export function keepPartialAnswer(failure: unknown, partial: string): unknown {
  if (!partial.trim()) return failure;
  const cause = failure instanceof PartialAnswerError ? (failure.cause ?? failure) : failure;
  return new KeptPartialAnswerError(cause, partial);
}
