/** What sign-in throws when the backend behind it isn't set up. People read a translation of it. */
export const SIGN_IN_NOT_CONFIGURED = 'Authentication is not configured on the backend';
export const EMAIL_VERIFICATION_NOT_ENABLED = 'Email verification is not enabled on this deployment';
export const SIGN_IN_WITHOUT_PROFILE = 'Signed in, but the backend returned no user profile';
