/** The ways in which a store's actions report what fails in them. By default the failure goes on to the caller. */
import { personFacingMessage } from './person-facing';
import { type ReportSink, reportError } from './report-error';

interface StoreErrorOptions {
  readonly source?: string;
  readonly sink?: ReportSink;
  /** The caller gets nothing in place of the failure. */
  readonly swallow?: boolean;
}

type Swallowing = StoreErrorOptions & { readonly swallow: true };
type Action<Result> = () => Result | Promise<Result>;

export function withStoreError<R>(context: string, action: Action<R>, options: Swallowing): Promise<R | undefined>;
export function withStoreError<R>(context: string, action: Action<R>, options?: StoreErrorOptions): Promise<R>;
export async function withStoreError<R>(
  context: string,
  action: Action<R>,
  { source, sink, swallow = false }: StoreErrorOptions = {},
): Promise<R | undefined> {
  try {
    return await action();
  } catch (failure) {
    reportError(context, failure, { source }, sink);
    if (!swallow) throw failure;
    return undefined;
  }
}

interface StoreActionOptions<Field extends string> {
  /** Whether the failure goes on to the caller, which otherwise gets nothing. */
  readonly rethrow?: boolean;
  /** Whether the store's error field follows: the message for people, and `null` after a success. */
  readonly setError?: boolean;
  readonly errorField?: Field;
  /** Failures that the caller deals with: they are neither reported nor shown. */
  readonly handled?: (failure: unknown) => boolean;
}

type Quiet<Field extends string> = StoreActionOptions<Field> & { readonly rethrow: false };
type SetError<Field extends string> = (changes: Record<Field, string | null>) => void;

export function runStoreAction<R, Field extends string = 'error'>(
  context: string,
  action: Action<R>,
  setState: SetError<Field>,
  options: Quiet<Field>,
): Promise<R | undefined>;
export function runStoreAction<R, Field extends string = 'error'>(
  context: string,
  action: Action<R>,
  setState: SetError<Field>,
  options?: StoreActionOptions<Field>,
): Promise<R>;
export async function runStoreAction<R, Field extends string = 'error'>(
  context: string,
  action: Action<R>,
  setState: SetError<Field>,
  options: StoreActionOptions<Field> = {},
): Promise<R | undefined> {
  const { rethrow = true, setError = true, errorField = 'error', handled } = options;
  const show = (message: string | null) => {
    if (setError) setState({ [errorField]: message } as Record<Field, string | null>);
  };
  try {
    const result = await action();
    show(null);
    return result;
  } catch (failure) {
    if (!handled?.(failure)) {
      reportError(context, failure);
      show(personFacingMessage(failure));
    }
    if (rethrow) throw failure;
    return undefined;
  }
}
