/** Asks the person for the password of a protected document, through whatever prompt the screen offers. */

export interface DocumentPasswordRequest {
  readonly documentId: string;
  readonly reason: 'required' | 'incorrect';
  /** What the file itself says of its password. */
  readonly hint: string | null;
  readonly formatLabel: string;
  readonly encryption: string | null;
  readonly hasStoredCredential: boolean;
}

export interface DocumentPassword {
  readonly password: string;
  /** Keep it for the next time. */
  readonly remember: boolean;
  /** Put it in the place of the one that is kept. */
  readonly replaceStored: boolean;
}

type Prompt = (request: DocumentPasswordRequest) => Promise<DocumentPassword | null>;

let prompt: Prompt | null = null;

/** Gives the function that takes the prompt away again. */
export function mountDocumentPasswordPrompt(ask: Prompt): () => void {
  prompt = ask;
  return () => {
    if (prompt === ask) prompt = null;
  };
}

/** Null when the person cancels, and where nothing can ask. */
export async function requestDocumentPassword(request: DocumentPasswordRequest): Promise<DocumentPassword | null> {
  return prompt ? prompt(request) : null;
}

/** Whether a document couldn't be read for want of its password. */
export function documentPasswordReason(failure: unknown): DocumentPasswordRequest['reason'] | null {
  const message = failure instanceof Error ? failure.message : String(failure);
  if (message.includes('document-password-incorrect')) return 'incorrect';
  return message.includes('document-password-required') ? 'required' : null;
}
