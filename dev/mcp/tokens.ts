/** Who may come in: each token stands for one account, and for what its person lets the program do. */
import { randomUUID } from 'node:crypto';

export interface Grant {
  /** A token of the account, valid now. */
  readonly accountToken: () => Promise<string>;
  /** Those of the catalog. */
  readonly scopes: readonly string[];
  isRevoked: boolean;
}

export interface Tokens {
  grant(accountToken: Grant['accountToken'], scopes: Grant['scopes']): string;
  /** Calls that run already end as they would have. */
  revoke(token: string): void;
  /** Undefined for a token that never was one. */
  find(token: string): Grant | undefined;
}

export function createTokens(): Tokens {
  const grants = new Map<string, Grant>();
  return {
    grant(accountToken, scopes) {
      const token = `qv_${randomUUID()}`;
      grants.set(token, { accountToken, scopes, isRevoked: false });
      return token;
    },
    revoke(token) {
      const grant = grants.get(token);
      if (grant) grant.isRevoked = true;
    },
    find: (token) => grants.get(token),
  };
}
